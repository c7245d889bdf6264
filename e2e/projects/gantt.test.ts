/*
 * Starts one seeded program with two signed-in pages, then checks a project's export and its plan
 * over time. The export test has to run first, because it needs Daniel's page not to have opened
 * the project, and the second test opens it there. In that second test Sara's page watches while
 * Daniel's page edits, so a change travels from one to the other.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { logIn, type Program, startProgram } from '../program'

let program: Program
let sara: Page
let daniel: Page

beforeAll(async () => {
  program = await startProgram({ seed: true })
  sara = await program.open()
  daniel = await program.open()
  await Promise.all([logIn(sara, '9121111111'), logIn(daniel, '9122222222')])
})
// If the start fails, program is still undefined here, and the optional call keeps that first
// error in view.
afterAll(() => program?.close())

const project = (page: Page) => page.getByTestId('recent-item').filter({ hasText: 'نمایشگاه پاییز' }).first()
/**
 * This reads what is there at once without waiting, so its callers poll it.
 */
const rows = () => sara.locator('[data-testid^="gantt-row-"]').allInnerTexts()

test('all tasks of a project that was never opened come as a file', async () => {
  await project(daniel).click({ button: 'right' })
  await daniel.getByRole('menuitem').filter({ hasText: 'اطلاعات' }).click()
  // The wait begins before the click and is awaited later, so a quick download can't slip by.
  const download = daniel.waitForEvent('download')
  // Nobody presses once more while the tasks are still on their way.
  const answerAll = program.holdAnswers()
  await daniel.getByTestId('project-export-csv').click()
  await daniel.getByText('فایل در حال آماده‌سازی است').waitFor()
  answerAll()
  const file = await download
  const lines = readFileSync(await file.path(), 'utf8').split('\n')
  expect(lines).toHaveLength(6)
  expect(lines.join()).toContain('"Model of the reading terrace, 1:50"')
  // This page is used again by the next test, so both layers are closed.
  for (let dialogs = 0; dialogs < 2; dialogs++) await daniel.keyboard.press('Escape')
})

test('a plan over time follows what a colleague changes, and keeps what was chosen to be seen', async () => {
  await project(sara).click()
  await sara.getByRole('button', { name: 'نمودار گانت' }).click()
  await sara.getByTestId('gantt-bar-چیدمان غرفه').hover()
  await sara.getByRole('tooltip').getByText('۳۳٫۳۳٪').waitFor()
  await expect.poll(rows).toHaveLength(5)

  await sara.getByTestId('gantt-filter').click()
  // Without exact, longer texts that contain this word would match too. The choice takes the rows
  // from five to four.
  await sara.getByText('انجام‌شده', { exact: true }).click()
  await sara.keyboard.press('Escape')
  await expect.poll(rows).toHaveLength(4)

  await project(daniel).click()
  await daniel.getByTestId('project-task-Model of the reading terrace, 1:50').click()
  await daniel.getByTestId('taskModalTitleField').fill('Model, 1:20')
  await daniel.getByTestId('saveTaskModal').click()
  await sara.getByTestId('gantt-bar-Model, 1:20').waitFor()
  // Still four: the colleague's change has come in without undoing the filter.
  await expect.poll(rows).toHaveLength(4)

  // The day at the edge stays there through coarser columns, which all fit into the view.
  const place = () => sara.getByTestId('gantt').evaluate((chart) => chart.scrollLeft)
  // The offset is compared only after both changes of mode, not between them.
  const before = await place()
  for (const mode of ['سال', 'هفته']) {
    await sara.getByTestId('gantt-mode').click()
    await sara
      .getByRole('menuitem', { name: mode })
      .or(sara.getByRole('menuitemradio', { name: mode }))
      .click()
  }
  await expect.poll(place).toBe(before)

  await sara.getByTestId('gantt-row-Model, 1:20').press('Enter')
  await expect.poll(() => sara.getByTestId('taskModalTitleField').inputValue()).toBe('Model, 1:20')
  await sara.keyboard.press('Escape')
  expect(program.complaints).toEqual([])
})
