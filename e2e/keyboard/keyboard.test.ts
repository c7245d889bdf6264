/*
 * Plays a user who works with the keyboard in a real browser, and reads document.activeElement to
 * learn where the focus has gone. One started program and one logged-in page serve the whole run,
 * so a test begins at the screen and window size that the one before it left. Moves of the focus
 * are polled, since the page may need a moment after a key.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { logIn, type Program, startProgram } from '../program'

// Whoever has no mouse, or doesn't see where it is.

let program: Program
let sara: Page

beforeAll(async () => {
  program = await startProgram({ seed: true })
  sara = await program.open()
  await logIn(sara, '9121111111')
})
// When the start fails, program is still undefined, and the optional call keeps a second error
// from covering the first.
afterAll(() => program?.close())

test('Enter on "next" leads into the next page of a form, and a second one sends nothing', async () => {
  await sara.getByTestId('recent-item').filter({ hasText: 'درخواست مرخصی' }).click()
  await sara.getByTestId('field-f2').press('Enter')
  await sara.getByRole('option', { name: 'مرخصی روزانه' }).press('Enter')
  // Sent key by key, unlike fill, which would set the value without pressing anything.
  await sara.getByTestId('field-f3').pressSequentially('14051020')
  await sara.getByTestId('field-f4').fill('2')
  await sara.getByTestId('form-next').press('Enter')
  // Its first question asks for people.
  await expect.poll(() => sara.evaluate(() => document.activeElement?.getAttribute('data-testid'))).toBe('field-f6')
  await sara.keyboard.press('Enter')
  await sara.getByTestId('userSelection-search').waitFor()
  await sara.keyboard.press('Escape')
  // count() doesn't wait, so it is asked only after the search field has shown what the second
  // Enter did.
  expect(await sara.getByTestId('form-success').count()).toBe(0)
})

test('the arrows go through messages, of which the day, the kind and the words are said', async () => {
  await sara.getByTestId('recent-item').filter({ hasText: 'نگار صدر' }).click()
  const said = () => sara.evaluate(() => document.activeElement?.getAttribute('aria-label') ?? '')
  await sara.getByTestId('message-list').focus()
  // One press for each pattern. Only the fourth wants three words before the name, as a day would
  // be said.
  for (const expected of [/^شما، /, /^نگار صدر، عکس، طرح دو: شب، /, /^نگار صدر، عکس، /, /^\S+ \S+ \S+، نگار صدر، سه طرح/]) {
    await sara.keyboard.press('ArrowUp')
    await expect.poll(said).toMatch(expected)
  }
  // A quote leads to what was quoted, and the arrows go on from there.
  await sara.getByTestId('quote').last().press('Enter')
  await expect.poll(said).toMatch(/^نگار صدر، عکس، طرح یک/)
  await sara.keyboard.press('ArrowDown')
  await expect.poll(said).toMatch(/^نگار صدر، عکس، طرح دو/)
})

test('whoever opens a section of a forum and leaves it again is told where he is', async () => {
  const focused = () => sara.evaluate(() => document.activeElement?.textContent)
  await sara.getByTestId('recent-item').filter({ hasText: 'پرسش و پاسخ فنی' }).click()
  await sara.getByTestId('forumItemView').filter({ hasText: 'Materials' }).press('Enter')
  await expect.poll(focused).toBe('Materials')
  // The control right before the heading leads out of the section, so one step back and Enter are
  // enough.
  await sara.keyboard.press('Shift+Tab')
  await sara.keyboard.press('Enter')
  await expect.poll(focused).toContain('پرسش و پاسخ فنی')
  // Where there is no room for both, the way back leads into the list.
  await sara.setViewportSize({ width: 640, height: 800 })
  await sara.getByTestId('back').press('Enter')
  await expect.poll(() => sara.evaluate(() => document.activeElement?.getAttribute('role'))).toBe('listbox')
  expect(program.complaints).toEqual([])
})

test('arrow keys go through the tabs of a task, and what is typed there is a comment', async () => {
  const focused = () => sara.evaluate(() => document.activeElement?.textContent)
  // The test before has left the window 640 pixels wide.
  await sara.setViewportSize({ width: 1280, height: 800 })
  await sara.getByTestId('recent-item').filter({ hasText: 'نمایشگاه پاییز' }).click()
  await sara.getByTestId('project-task-پوستر اصلی').click()
  // The tabs run from right to left, so the left arrow leads onward and the right one back.
  await sara.getByTestId('task-modal').getByRole('tab').first().press('ArrowLeft')
  await expect.poll(focused).toBe('نظرات')
  await sara.keyboard.press('ArrowLeft')
  await expect.poll(focused).toBe('فعالیت‌ها')
  await sara.keyboard.press('ArrowRight')
  await expect.poll(focused).toBe('نظرات')
  // No field was clicked: the focus is still on the tab, and the letters have to reach the comment
  // from there.
  await sara.keyboard.type('On thick paper')
  await sara.keyboard.press('Enter')
  await sara.getByTestId('thread').getByTestId('bubble').filter({ hasText: 'On thick paper' }).waitFor()
  expect(program.complaints).toEqual([])
})
