/*
 * Three tests share one gateway and one page, `daniel`, and each goes on from where the one before
 * it stopped, so they can't be reordered or run alone. The second ends with the settings open
 * because the third begins by pressing a language in them. Further pages play the other side:
 * another person who sees the changes, or a second device of the same account.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { logIn, type Program, startProgram } from '../program'

// Daniel keeps his account in order, on a narrow window.

const PHONE = '9122222222'

let program: Program
let daniel: Page

beforeAll(async () => {
  program = await startProgram()
  daniel = await program.open({ viewport: { width: 400, height: 760 } })
  await logIn(daniel, PHONE)
})
// Runs even when the start has failed, and then there is no program to close.
afterAll(() => program?.close())

/**
 * Waits for the dialog, so that callers can press what is in it at once.
 */
const openSettings = async (page: Page) => {
  await page.keyboard.press('Control+s')
  await page.getByTestId('settings-modal').waitFor()
}
const agree = (page: Page) => page.getByTestId('confirm-modal-confirm-button').click()

/** A picture that the browser itself has drawn. */
const drawPicture = async (page: Page) => {
  // Only plain values come back from the page, so the picture travels as a data address; what
  // follows its comma is the PNG in base64.
  const address = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 600, height: 300 })
    const context = canvas.getContext('2d')!
    context.fillStyle = '#2a7'
    context.fillRect(0, 0, 600, 300)
    return canvas.toDataURL()
  })
  return { name: 'me.png', mimeType: 'image/png', buffer: Buffer.from(address.split(',')[1]!, 'base64') }
}

test('others see a changed name and picture', async () => {
  const sara = await program.open()
  await logIn(sara, '9121111111')
  await openSettings(daniel)
  await daniel.getByTestId('settings-editInfo-button').click()
  await daniel.getByTestId('profile-surname').fill('Novotny')
  await daniel.keyboard.press('Enter')
  await agree(daniel)
  // Only the surname was filled in, so the first name must have been kept. Sara's page isn't
  // reloaded: the change has to reach her while she looks.
  await sara.getByText('Daniel Novotny').first().waitFor()

  await daniel.getByTestId('avatar-file').setInputFiles(await drawPicture(daniel))
  await daniel.getByTestId('cropper').press('+')
  await daniel.getByTestId('edit-avatar').getByTestId('submit-button').click()
  await daniel.getByTestId('edit-avatar').waitFor({ state: 'detached' })
  const picture = daniel.getByTestId('editable-avatar').locator('img')
  // `naturalWidth` is the width of the picture itself, not of the box it is shown in, and `decode`
  // waits until it is loaded. A small preview stays below the bound.
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.decode().then(() => image.naturalWidth))).toBeGreaterThan(250)
  await sara.context().close()
})

test('without a connection people are told what waits for one, and what is not done at all', async () => {
  const notice = (text: string) => daniel.getByRole('status').filter({ hasText: text }).first().waitFor()
  // Closes what the test before has left open.
  await daniel.keyboard.press('Escape')
  await daniel.getByTestId('recent-item').first().click()
  await daniel.getByTestId('dialog-title').click()
  await daniel.getByTestId('dialog-info-modal').waitFor()
  // Stopped only now, since the chat and its details had to be opened first.
  await program.stopGateway()
  await daniel.getByTestId('block-user').click()
  // The notice says that there is no connection: blocking is refused, not put off.
  await notice('اتصال برقرار نیست')
  await daniel.getByTestId('edit-contact').click()
  await daniel.getByTestId('contact-name').fill('Sara')
  await daniel.getByTestId('submit-button').click()
  await daniel.getByTestId('contact-edit').waitFor({ state: 'detached' })
  // This one says that it was kept: the new name waits for the connection.
  await notice('نگه داشته شد')
  // The page is loaded anew while the gateway is still down. The waiting name must therefore
  // outlive the page that took it, and be sent by the next one.
  await daniel.goto(program.url)
  await program.startGateway()
  // The new first name stands before the surname, which the form was not asked to change.
  await daniel.getByText('Sara احمدی').first().waitFor()
  await openSettings(daniel)
})

test('another language holds on every device, and signing out leaves nothing behind', async () => {
  const phone = await program.open()
  await logIn(phone, PHONE)
  // Needs the settings that the test before has left open.
  await daniel.getByTestId('language-en').click()
  await agree(daniel)
  // A page in use stays as it is; its next start is in the new language.
  await expect.poll(() => phone.evaluate(() => localStorage.getItem('next_language'))).toBe('en')
  // Only after the poll has seen the language stored; a reload before that could still come up in
  // the old one.
  await phone.reload()
  await Promise.all([daniel, phone].map((page) => page.getByPlaceholder('Search').first().waitFor()))

  const unsent = 'Nobody else should read this'
  // Leaves a draft on the phone that is never sent, as something that signing out has to remove.
  // It is used twice, because each way of signing out is tried with a draft of its own.
  const write = async () => {
    await phone.getByTestId('recent-item').first().click()
    await phone.getByTestId('compose-field').fill(unsent)
  }
  // Names alone say nothing of anybody.
  const kept = () => phone.evaluate(() => JSON.stringify({ ...localStorage, 'lasting-names': '' }))
  await write()
  await openSettings(daniel)
  await daniel.getByText('Active sessions').click()
  // First way: the phone's session is ended from the other device.
  await daniel.getByRole('button', { name: 'End session' }).click()
  // The confirmation has to warn that something on that device is still unsent.
  await daniel.getByTestId('confirm-modal').getByText('not been sent').waitFor()
  await daniel.getByTestId('confirm-modal-confirm-button').click()
  // Nobody touches the phone here: it has to find its own way back to the login.
  await phone.getByTestId('phone-number').waitFor()
  await phone.getByText('This device was signed out.').waitFor()
  await expect.poll(kept).not.toContain(unsent)

  // Second way: the same draft, but the phone signs itself out.
  await logIn(phone, PHONE)
  await write()
  await openSettings(phone)
  await phone.getByTestId('settings-sign-out').click()
  await agree(phone)
  await phone.getByTestId('phone-number').waitFor()
  // A page that hears only then that its login has ended notes nobody's number: 0.
  await expect.poll(kept).not.toMatch(/"(kv|list)_|uid":"[^0]|Nobody else/)
  // The notice is for those who were signed out from elsewhere, not for someone who has just
  // pressed the button. The login is already on the screen, so one look is enough.
  expect(await phone.getByText('This device was signed out.').count()).toBe(0)

  // What is chosen before the login holds for the account, too.
  await phone.getByTestId('login-language').click()
  await phone.getByTestId('language-fa').click()
  // The button shows the name of the language in use; waiting for it makes sure that the choice
  // has taken effect before the login.
  await phone.getByTestId('login-language').filter({ hasText: 'فارسی' }).waitFor()
  await logIn(phone, PHONE)
  // Daniel's page is the account's other device, so the choice must have gone through the account
  // to get there.
  await expect.poll(() => daniel.evaluate(() => localStorage.getItem('next_language'))).toBe('fa')
  await phone.reload()
  await phone.getByPlaceholder('جستجو').first().waitFor()
  expect(program.complaints).toEqual([])
})
