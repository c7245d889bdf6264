/*
 * Taps sooner than lists and menus settle, and checks that what was meant is what was hit. People
 * are chosen on two shared pages, one for each language, and the indices given to choose are
 * compared with those found pressed afterwards. The tests of menus sign in on pages of their own,
 * and wait for each menu to be gone before the next tap, so that one left over can't pass for a
 * new one.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { logIn, type Program, startProgram, tapEntry } from '../program'

// A thumb that is quicker than the eye: it goes on to where things stood, and meets menus while the keyboard is still going.

let program: Program
let sara: Page
let daniel: Page

const PORTRAIT = { width: 360, height: 700 }

beforeAll(async () => {
  // Takes the place of the small seed that startProgram would use; index 7 below needs at least
  // eight recipients.
  program = await startProgram({ seed: true })
  const open = () => program.open({ viewport: PORTRAIT, hasTouch: true, isMobile: true })
  ;[sara, daniel] = await Promise.all([open(), open()])
  // Stored before the reload and the login, since logIn reads the same key to decide whether it
  // must choose the country first.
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
    // This passes through pressCalmly in program.ts, which aims at whatever lies at the point when
    // the tap begins, and follows that until the rows rest. If the list has moved by then, the
    // wrong person is chosen, and the indices show it.
    await page.touchscreen.tap(x, y)
    await page.waitForTimeout(pause)
  }
  // Counted in the list as it stands after the taps, so choosing must not reorder it.
  return people.evaluateAll((all) => all.flatMap((person, index) => (person.ariaPressed === 'true' ? [index] : [])))
}

test.each([
  ['Persian', () => sara, 150],
  ['English', () => daniel, 350],
] as const)('whoever chooses several people quickly gets those, in %s', async (_, pageOf, pause) => {
  // The table is built before beforeAll has opened the pages, so it holds functions that are
  // called only here.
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
  await tapEntry(page, 'message-forward')
  expect(await choose(page.getByTestId('recipient'), [1, 2, 4, 6, 7], pause)).toEqual([1, 2, 4, 6, 7])
  await page.getByTestId('recipients-send').tap()
  await page.getByTestId('recipients-send').waitFor({ state: 'detached' })

  await page.getByTestId('dialog-title').tap()
  await page.getByTestId('groupInfo-addMember').tap()
  // Resolved anew at each use: a person who became disabled when chosen would drop out and shift
  // the indices after him.
  const offered = page.getByTestId('inviteUserModal-contact').and(page.locator(':enabled'))
  expect(await choose(offered, [0, 1, 2], pause)).toEqual([0, 1, 2])
})

test('menus come at the first tap, also while the keyboard of the screen goes', async () => {
  // By default program.open asks for reduced motion; here the menus have to move, or the pauses
  // below would meet none on its way.
  const page = await program.open({ viewport: PORTRAIT, hasTouch: true, isMobile: true, reducedMotion: 'no-preference' })
  await logIn(page, '9121111111')
  await page.locator('[data-testid=recent-item][data-key^=u]').filter({ hasText: 'Daniel' }).first().tap()
  const field = page.getByTestId('compose-field')
  await field.fill('Hello')
  await page.getByTestId('send-button').tap()
  const entry = page.getByRole('menuitem').last()
  const isInSight = async () => {
    const { y, height } = (await entry.count()) === 0 ? { y: 0, height: 0 } : (await entry.boundingBox())!
    // Without an entry, 0 > 350 is false. An entry 48 high at 640 ends at 688 and counts; at 300,
    // where a screen of 350 could have put it, it doesn't.
    return y > PORTRAIT.height / 2 && y + height <= PORTRAIT.height
  }
  // As the sheet sets out, on its way, and at its place.
  for (const button of [
    page.getByTestId('bubble').filter({ hasText: 'Hello' }),
    page.getByTestId('speed-dial'),
    page.getByTestId('dialog-more'),
  ])
    for (const pause of [0, 100, 500]) {
      await field.tap()
      await page.setViewportSize({ ...PORTRAIT, height: 350 })
      await button.tap()
      await page.waitForTimeout(pause)
      await page.setViewportSize(PORTRAIT)
      await expect.poll(isInSight).toBe(true)
      await page.keyboard.press('Escape')
      await entry.waitFor({ state: 'detached' })
    }
  await page.context().close()
})

test('a short message in a group opens its menu wherever it is tapped', async () => {
  const page = await program.open({ viewport: PORTRAIT, hasTouch: true, isMobile: true })
  await logIn(page, '9122222222')
  await page.getByTestId('recent-item').filter({ hasText: 'ناهار پنجشنبه' }).first().tap()
  const bubble = page
    .getByTestId('bubble')
    .filter({ has: page.locator('button:disabled') })
    .last()
  const { width, height } = (await bubble.boundingBox())!
  const reply = page.getByTestId('message-reply')
  // Measured from the bubble's own upper corner, so it has to be more than 36 high. Six heights at
  // two widths make twelve taps.
  for (const y of [4, 12, 20, 28, 36, height - 4])
    for (const x of [16, width / 2]) {
      await bubble.tap({ position: { x, y } })
      await reply.waitFor()
      await page.keyboard.press('Escape')
      await reply.waitFor({ state: 'detached' })
    }
  await page.context().close()
})
