/*
 * Presses into fields of several dialogs in a real browser, types at once, and compares what each
 * field then holds with a table of expected values, in Persian and in English. One started program
 * serves all the tests, each opens its own page from it, and each ends by expecting the program's
 * list of complaints to be empty. The cases of a dialog run in order while it stays open, so a
 * case may build on what the one before left in the field. Another test checks that the search
 * takes keys typed directly after its shortcut.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { logIn, type Program, startProgram } from '../program'

// Hasty hands: they press somewhere in a field, type at once, and go on. Only a browser knows where the caret is then.

let program: Program

beforeAll(async () => {
  program = await startProgram()
})
// The hook also runs when the start has failed; `program` is then still unset, hence the `?.`.
afterAll(() => program?.close())

/**
 * The type serves three times: as part of the button's test id, as the name of the new group, and
 * as the kind of dialog the caller goes on to open.
 */
async function openGroup(page: Page, type: string) {
  await page.getByTestId('create-group-button').click()
  await page.getByTestId(`group-type-${type}`).click()
  await page.getByTestId('createGroup-groupName').fill(type)
  await page.keyboard.press('Enter')
  await page.getByTestId('create-group-confirm-button').click()
}

/** How far from the side where one begins to read; a share of the field where it is below 1. */
type Place = number

const MIDDLE = 0.5

/**
 * `before` has three meanings: null keeps what the field holds, an empty string clears it, and
 * other text replaces it. Without `en`, both languages expect `fa`.
 */
type Case = [field: string, before: string | null, place: Place, typed: string, fa: string, en?: string]

/**
 * Order matters within a list of cases. In the ledger the date stands at 1405/08/27 when "12" is
 * typed with `before` null, and 1405/08/12 is expected: only the day changes, while year and month
 * come from the case before. Amounts show where the caret should land: 7 pressed into the middle
 * of 5000 gives 50007, at the end, and 25 typed into 0 replaces the zero.
 */
const DIALOGS: [name: string, open: (page: Page) => Promise<void>, cases: Case[]][] = [
  [
    'an entry of a ledger',
    async (page) => {
      await openGroup(page, 'finance')
      await page.getByTestId('finance-add-OUT').click()
    },
    [
      ['transaction-amount', '5000', MIDDLE, '7', '50007'],
      ['transaction-amount', '0', MIDDLE, '25', '25'],
      ['transaction-amount', '', MIDDLE, '12.500.000', '12500000'],
      ['transaction-date', null, 16, '25/08/1405', '1405/08/25', '16/11/2026'],
      ['transaction-date', null, 40, '2026-11-17', '1405/08/26', '17/11/2026'],
      ['transaction-date', null, 70, '18112026', '1405/08/27', '18/11/2026'],
      ['transaction-date', null, MIDDLE, '12', '1405/08/12', '12/11/2026'],
    ],
  ],
  [
    'a task',
    async (page) => {
      await openGroup(page, 'project')
      await page.getByTestId('addItemButton').click()
      await page.getByTestId('addTaskToList').first().click()
    },
    [
      ['task-due-date', null, 16, '25/08/1405', '1405/08/25', '16/11/2026'],
      ['task-due-date', '', MIDDLE, '14050826', '1405/08/26', '17/11/2026'],
      ['task-due-date', '', MIDDLE, '25', '25'],
    ],
  ],
  [
    'a meeting',
    async (page) => {
      await openGroup(page, 'meeting')
      await page.getByTestId('new-meeting-button').click()
    },
    [
      ['meeting-date', null, 16, '25/08/1405 9:30', '09:30 1405/08/25', '16/11/2026 09:30'],
      ['meeting-date', null, 115, '10:15', '10:15 1405/08/25', '16/11/2026 10:15'],
      ['meeting-date', '', MIDDLE, '26/08/1405', '00:00 1405/08/26', '17/11/2026 00:00'],
      ['meeting-link-field', 'https://meet.example/ab', 0.9, 'cd', 'https://meet.example/abcd'],
    ],
  ],
  [
    'an exam',
    async (page) => {
      await openGroup(page, 'exam')
      await page.getByTestId('exam-add-question').click()
      await page.getByTestId('exam-question-add-or-update-title-input').press('Escape')
      await page.getByTestId('exam-settings-misc').click()
    },
    [['exam-misc-settings-submission-limit', null, MIDDLE, '1', '1']],
  ],
]

/**
 * Mirrors the place for right-to-left pages. In a field 200 wide, place 16 presses at 184 in
 * Persian and at 16 in English, while 0.5 presses at 100 in both. A place of exactly 1 already
 * counts as pixels.
 */
const pressAt = async (field: Locator, place: Place, isRtl: boolean) => {
  const { width } = (await field.boundingBox())!
  const x = place < 1 ? width * place : place
  await field.click({ position: { x: isRtl ? width - x : x, y: 20 } })
}

test.each(['fa', 'en'])('in "%s" all that is typed after a press arrives where it was meant', async (language) => {
  const isRtl = language === 'fa'
  const page = await program.open()
  // The storage belongs to the page's origin, so the page must be open first; the reload then
  // starts it with the language already set.
  await page.evaluate((name) => localStorage.setItem('prefs_language', name), language)
  await page.reload()
  await logIn(page, isRtl ? '9121111111' : '9122222222')
  const found: string[] = []
  const wanted: string[] = []
  for (const [name, open, cases] of DIALOGS) {
    await open(page)
    for (const [id, before, place, typed, fa, en = fa] of cases) {
      const field = page.getByTestId(id)
      // As by hand: each key finds what the one before has marked.
      if (before !== null) for (const key of ['Control+a', 'Delete']) await field.press(key)
      // An empty `before` needs no filling, because the keys above have emptied the field.
      if (before) await field.fill(before)
      // Takes the focus away, so that the press is what brings the caret into the field.
      await field.blur()
      await pressAt(field, place, isRtl)
      await page.keyboard.type(typed)
      await field.blur()
      // Brings both languages to one spelling. The low four bits of a Persian digit are its value,
      // so U+06F7 & 15 is 7, and "۵۰٬۰۰۷" becomes "50007". The callback runs inside the page and
      // can use nothing from this scope.
      const is = await field.evaluate((input: HTMLInputElement) =>
        input.value
          .normalize('NFKC')
          .replace(/[۰-۹]/g, (digit) => String(digit.charCodeAt(0) & 15))
          .replace(/[٬,]/g, '')
          .replace(/ +/g, ' '),
      )
      // The same prefix goes into both lists, so a difference in the final comparison names its
      // case, and one run shows all of them.
      const what = `${name}, ${id}, "${typed}" at ${place}: `
      found.push(what + is)
      wanted.push(what + (isRtl ? fa : en))
    }
    // What was typed is a change, half a date too.
    await page.getByTestId(cases.at(-1)![0]).press('Escape')
    await page.getByTestId('confirm-modal-confirm-button').click()
    // The next entry creates its group from the page behind, which a dialog still open would
    // cover.
    await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  }
  expect(found).toEqual(wanted)
  expect(program.complaints).toEqual([])
})

test('Ctrl+F leads to the search from where the list is hidden, and what is typed at once arrives there', async () => {
  const page = await program.open({ viewport: { width: 860, height: 760 } })
  await logIn(page, '9121111111')
  const open = [() => page.getByTestId('recent-item').first().click(), () => page.getByTestId('tabs-workSpace').click()]
  for (const [index, leave] of open.entries()) {
    await leave()
    // Were the field still in view, the shortcut would prove nothing.
    await page.getByTestId('search-input').waitFor({ state: 'hidden' })
    await page.keyboard.press('Control+f')
    // Nothing is awaited between the shortcut and the typing except the key presses themselves.
    // The index makes the texts differ, so "plan 0" left from the first round cannot satisfy the
    // second.
    await page.keyboard.type(`plan ${index}`)
    await expect.poll(() => page.getByTestId('search-input').inputValue()).toBe(`plan ${index}`)
    await page.getByTestId('search-input').press('Escape')
  }
  expect(program.complaints).toEqual([])
})
