import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { logIn, type Program, startProgram } from '../program'

// A thumb that is quicker than the eye: it goes on to where things stood, and meets menus while the keyboard is still going.

let program: Program
let sara: Page
let daniel: Page

const PORTRAIT = { width: 360, height: 700 }

beforeAll(async () => {
  program = await startProgram({ seed: true })
  const open = () => program.open({ viewport: PORTRAIT, hasTouch: true, isMobile: true })
  ;[sara, daniel] = await Promise.all([open(), open()])
  await daniel.evaluate(() => localStorage.setItem('prefs_language', 'en'))
  await daniel.reload()
  await Promise.all([logIn(sara, '9121111111'), logIn(daniel, '9122222222')])
})
afterAll(() => program?.close())

/** Taps on some of the people, each where it stood before the first tap. Gives the places in the list that were meant, and those chosen. */
async function choose(people: Locator, meant: number[], pause: number) {
  const page = people.page()
  await people.nth(Math.max(...meant)).waitFor()
  const places = () =>
    Promise.all(
      meant.map(async (index) => {
        const { x, y, width, height } = (await people.nth(index).boundingBox())!
        return [x + width / 2, y + height / 2] as const
      }),
    )
  // The dialog slides in.
  await people
    .first()
    .evaluate((person) => Promise.all(document.getAnimations().map(({ finished }) => finished)).then(() => person.isConnected))
  for (const [x, y] of await places()) {
    await page.touchscreen.tap(x, y)
    await page.waitForTimeout(pause)
  }
  return people.evaluateAll((all) => all.flatMap((person, index) => (person.ariaPressed === 'true' ? [index] : [])))
}

test.each([
  ['Persian', () => sara, 150],
  ['English', () => daniel, 350],
] as const)('whoever chooses several people quickly gets those, in %s', async (_, pageOf, pause) => {
  const page = pageOf()
  await page.getByTestId('create-group-button').tap()
  await page.getByTestId('group-type-group').tap()
  await page.getByTestId('createGroup-groupName').fill('Roof')
  await page.keyboard.press('Enter')
  expect(await choose(page.getByTestId('createGroup-contact'), [0, 1, 3, 5], pause)).toEqual([0, 1, 3, 5])
  await page.getByTestId('create-group-confirm-button').tap()

  await page.getByTestId('compose-field').fill('Tuesday?')
  await page.getByTestId('send-button').tap()
  await page.getByTestId('bubble').filter({ hasText: 'Tuesday?' }).tap()
  await page.getByTestId('message-forward').tap()
  expect(await choose(page.getByTestId('recipient'), [1, 2, 4, 6, 7], pause)).toEqual([1, 2, 4, 6, 7])
  await page.getByTestId('recipients-send').tap()
  await page.getByTestId('recipients-send').waitFor({ state: 'detached' })

  await page.getByTestId('dialog-title').tap()
  await page.getByTestId('groupInfo-addMember').tap()
  const offered = page.getByTestId('inviteUserModal-contact').and(page.locator(':enabled'))
  expect(await choose(offered, [0, 1, 2], pause)).toEqual([0, 1, 2])
})
