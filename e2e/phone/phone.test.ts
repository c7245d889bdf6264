/*
 * Imitates an on-screen keyboard on one phone-sized page: compose sends words through the
 * browser's debugging protocol, and a lower viewport takes away the room that the keyboard would.
 * The first test signs in, and the later ones go on from where the page was left, such as the
 * conversation that the second opens and the third steps back from. A changed viewport therefore
 * has to be restored before the next test begins.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { drawn, logIn, type Program, startProgram } from '../program'

// What only a phone has: a finger, a keyboard that covers half of the screen, and words that it composes.

let program: Program
let phone: Page

const PORTRAIT = { width: 360, height: 700 }
const WITH_KEYBOARD = { width: 360, height: 350 }

beforeAll(async () => {
  program = await startProgram()
  phone = await program.open({ viewport: PORTRAIT, hasTouch: true, isMobile: true })
})
afterAll(() => program?.close())

/** Types as on-screen keyboards do: the word is written anew with each letter until it is taken. */
async function compose(page: Page, text: string): Promise<void> {
  const client = await page.context().newCDPSession(page)
  // Each step replaces the whole word so far: for 345 the field gets 3, then 34, then 345, and
  // insertText puts the finished word in its place.
  for (let end = 1; end <= text.length; end++)
    await client.send('Input.imeSetComposition', { text: text.slice(0, end), selectionStart: end, selectionEnd: end })
  await client.send('Input.insertText', { text })
  await client.detach()
}

test('composed digits stand in a field once, though it shows them in its own way', async () => {
  const number = phone.getByTestId('phone-number')
  await number.tap()
  await compose(phone, '0912')
  // This word starts in a field that already shows the first one in Persian digits. Seven digits
  // must result, none of them doubled.
  await compose(phone, '345')
  expect(await number.inputValue()).toBe('۰۹۱۲۳۴۵')
  await logIn(phone, '+98 912 111 1111')
})

test('Enter begins a new line, since the keyboard has no other key for it', async () => {
  await phone.locator('[data-testid=recent-item][data-key^=u]').first().tap()
  const field = phone.getByTestId('compose-field')
  await field.tap()
  await compose(phone, 'سلام')
  await phone.keyboard.press('Enter')
  await compose(phone, 'خوبی؟')
  // Had Enter sent the message, only the second word would be left here.
  expect(await field.inputValue()).toBe('سلام\nخوبی؟')
  await phone.getByTestId('send-button').tap()
  await phone.getByTestId('bubble').filter({ hasText: 'خوبی؟' }).waitFor()
})

test('Back takes back one step: the emoji, the conversation, what was searched for', async () => {
  // The call returns before the page has moved, so each use is followed by something that waits.
  const back = () => phone.evaluate(() => history.back())
  await phone.getByTestId('emoji-button').tap()
  await phone.locator('.EmojiPicker-main').waitFor()
  await back()
  await phone.locator('.EmojiPicker-main').waitFor({ state: 'detached' })
  expect(phone.url()).toMatch(/\/im\/u/)
  await back()
  const search = phone.getByTestId('search-input')
  await search.tap()
  await compose(phone, 'سارا')
  await back()
  await expect.poll(() => search.inputValue()).toBe('')
  expect(phone.url()).toMatch(/#\/im$/)

  // Whatever tabs one has looked at, home is one step away.
  const go = async (tab: string, address: RegExp) => {
    await phone.getByTestId(tab).tap()
    await phone.waitForURL(address)
  }
  await go('tabs-workSpace', /workspace$/)
  await go('tabs-home', /#\/im$/)
  await go('tabs-workSpace', /workspace$/)
  await go('tabs-showcase', /showcase$/)
  // The last two presses were workspace and showcase, yet one step must reach home and not
  // workspace.
  await back()
  await phone.waitForURL(/#\/im$/)

  // A dialog of several pages goes back to its first one.
  await phone.getByTestId('drawerButton').tap()
  await phone.getByTestId('settings').tap()
  await phone.getByTestId('settings-notifications').tap()
  await phone.getByTestId('back-button').waitFor()
  await back()
  await phone.getByTestId('settings-notifications').waitFor()
  await back()
  await phone.getByTestId('settings-notifications').waitFor({ state: 'detached' })
})

test('the keyboard covers neither the field that one writes in nor the button that saves', async () => {
  await phone.getByTestId('drawerButton').tap()
  await phone.getByTestId('settings').tap()
  await phone.getByTestId('settings-editInfo-button').tap()
  // What a field finds wrong as it is left must not hold up the one that was pressed.
  await phone.getByTestId('profile-name').fill('')
  await phone.getByTestId('profile-surname').tap()
  await phone.keyboard.type('X')
  expect(await phone.getByTestId('profile-surname').inputValue()).toContain('X')
  for (const name of ['profile-bio', 'profile-nick', 'profile-name']) {
    await phone.getByTestId(name).tap()
    await phone.setViewportSize(WITH_KEYBOARD)
    const inSight = () =>
      phone.getByTestId(name).evaluate((field) => {
        const { left, top, height } = field.getBoundingClientRect()
        // Outside the viewport this finds nothing, and under another element it finds that one.
        // With a height of 350, a field whose middle lies at 400 is therefore not in sight.
        return document.elementFromPoint(left + 20, top + height / 2) === field
      })
    await expect.poll(inSight).toBe(true)
    expect(await phone.getByTestId('submit-button').isVisible()).toBe(true)
    await phone.setViewportSize(PORTRAIT)
  }

  // Whoever reads on and puts the keyboard away stays where he is.
  const top = () => phone.getByTestId('profile-name').evaluate((field) => field.getBoundingClientRect().top)
  await phone.setViewportSize(WITH_KEYBOARD)
  await drawn(phone)
  await phone.getByTestId('profile-bio').evaluate((field) => field.scrollIntoView({ block: 'end' }))
  // Makes sure that the field with the focus has left the screen at its upper edge; otherwise the
  // same check after the resize would prove nothing.
  expect(await top()).toBeLessThan(0)
  // From 350 to 370: a resize that must not fetch the focused field back.
  await phone.setViewportSize({ ...WITH_KEYBOARD, height: WITH_KEYBOARD.height + 20 })
  await drawn(phone)
  expect(await top()).toBeLessThan(0)
  await phone.setViewportSize(PORTRAIT)
  expect(program.complaints).toEqual([])
})

test('with large letters no page is wider than the screen', async () => {
  await phone.addInitScript(() => {
    new MutationObserver(() => document.documentElement?.style.setProperty('font-size', '24px')).observe(document, { childList: true })
  })
  for (const page of ['#/im', '#/im/workspace', '#/im/showcase']) {
    await phone.goto(program.url + page)
    // Going to an address that differs only after the # loads no new document, so without this the
    // init script wouldn't run.
    await phone.reload()
    await phone.getByTestId('tabs-home').waitFor()
    const sizes = () => [getComputedStyle(document.documentElement).fontSize, document.scrollingElement!.scrollWidth]
    // The font size proves that the large letters took hold; a width above 360 means that
    // something sticks out.
    expect([page, ...(await phone.evaluate(sizes))]).toEqual([page, '24px', PORTRAIT.width])
  }
})
