// @vitest-environment jsdom

import { strFromU8, unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import { LANGUAGE_KEY } from '../../../app/texts'
import { dateCell, momentCells } from './cells'
import { toXlsx } from './spreadsheet'

test('a workbook tells its title and when it was made, and names the part that does', async () => {
  // A workbook is a zip archive, so its parts can be unpacked and read as text.
  const files = unzipSync(new Uint8Array(await (await toXlsx([['Name'], ['Sara']], 'Tasks', 'Project export')).arrayBuffer()))
  const read = (name: string) => strFromU8(files[name]!)
  // The dot doesn't match line breaks, so title and creation time must stand on one line, in this
  // order.
  expect(read('docProps/core.xml')).toMatch(/<dc:title>Project export<\/dc:title>.*W3CDTF">20\d\d-/)
  expect(read('_rels/.rels')).toContain('Target="docProps/core.xml"')
  expect(read('[Content_Types].xml')).toContain('PartName="/docProps/core.xml"')
})

// Persian expects the Jalali calendar and its own digits: 5 July 2026 is 14 Tir 1405.
test.each([
  ['en', '2026-07-05 09:30'],
  ['ar', '2026-07-05 09:30'],
  ['tr', '2026-07-05 09:30'],
  ['fa', '۱۴۰۵/۰۴/۱۴ ۰۹:۳۰'],
])('a date in a cell begins with its year: %s', (language, text) => {
  localStorage.setItem(LANGUAGE_KEY, language)
  const time = new Date(2026, 6, 5, 9, 30).getTime()
  expect(dateCell(time, ' HH:mm')).toBe(text)
  // The weekday is skipped, as its name depends on the language.
  const [date, , clock] = momentCells(time)
  expect(`${date} ${clock}`).toBe(text)
})
