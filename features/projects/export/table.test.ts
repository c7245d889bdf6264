/*
 * Checks the rows that toLines makes for a text file and toBlocks for a workbook. The group's ext
 * names the special fields and describes the custom ones as JSON, and a task's values refer to the
 * latter by tag. Users and language are mocked and the English texts set beforehand, so that names
 * and headers are known.
 */
import { expect, test, vi } from 'vitest'
import type { JsGroup } from '../../../api'
import { setTexts } from '../../../app/texts'
import en from '../../../app/texts/en.json'
import type { CompiledTask } from '../model'
import { toBlocks, toLines } from './table'

// The two names differ, so that an expected "Person 1" proves which of them is written.
vi.mock('../../../api', () => ({ Api: { getUser: (uid: number) => ({ completeName: 'Danny Neverpays', ownName: `Person ${uid}` }) } }))
vi.mock('../../../app/texts/language', async (original) => ({ ...(await original<object>()), getLanguage: () => 'en', isRtl: () => false }))
setTexts(en, 'en')

const columns = [
  { tag: 'a', type: 1, title: 'What' },
  { tag: 'b', type: 8, title: 'When?' },
  { tag: 'c', type: 14, title: 'Photo' },
  { tag: 'd', type: 18, title: 'From' },
]
/**
 * Turns { a: 'Chair' } into [{ tag: 'a', value: 'Chair' }], the form of custom fields as well as
 * of the cells in a table field.
 */
const row = (cells: object) => Object.entries(cells).map(([tag, value]) => ({ tag, value }))
/**
 * The time is in minutes: 570 is 9 × 60 + 30 and is expected as 09:30. The photo is expected to be
 * left out, and the second row shows only the cell it has.
 */
const needs = JSON.stringify([row({ a: 'Chair', b: '570', c: '5686879776441118292', d: '[1, 2]' }), row({ a: 'Lamp' })])
const ext = {
  'meta-special-fields': 'checklist,taskNum',
  'meta-custom-fields': JSON.stringify([
    { type: 0, title: 'Headline' },
    { type: 1, title: 'Room', tag: 'f1' },
    { type: 11, title: 'Urgent', tag: 'f2' },
    { type: 20, title: 'Needs', tag: 'f3', schema: JSON.stringify(columns) },
  ]),
}
/**
 * The date is written without a zone and so read as local time, which lets 10:00:00 be expected
 * wherever the test runs.
 */
const task = (fields: Partial<CompiledTask>) =>
  ({
    rid: '1',
    title: 'Desks',
    status: 'DOING',
    date: new Date('2026-05-01T10:00').getTime(),
    tags: [],
    memberIds: [],
    ...fields,
  }) as CompiledTask

/**
 * Two of three are checked, hence the progress of 66.67.
 */
const items = [
  { title: 'Measure', checked: true },
  { title: 'Order, pay', checked: false },
  { title: 'Carry', checked: true },
]
const desks = task({
  status: 'DONE',
  isAccepted: true,
  number: 7,
  memberIds: [1, 2],
  checklist: JSON.stringify(items),
  customFields: JSON.stringify(row({ f1: 'East', f2: 'بله', f3: needs })),
})

test('one line a task in a text file', async () => {
  // The task has no listId, and its list is then expected as Temporary.
  const [headers, line] = await toLines([desks], { ext } as unknown as JsGroup)
  expect(Object.fromEntries(headers!.map((header, index) => [header, line![index]]))).toEqual({
    ...{
      Row: 1,
      List: 'Temporary',
      Status: 'accepted',
      Task: 'Desks',
      Description: '',
      'Creation Date': '2026-05-01 10:00:00',
      'Task Number': 7,
    },
    ...{ 'Checklist Progress': '66.67', Checklist: 'Measure ✓ | Order, pay ✕ | Carry ✓' },
    ...{ Assignee: 'Person 1 | Person 2', Labels: '', Room: 'East' },
    ...{ Urgent: 'yes', Needs: 'What: Chair, When? 09:30, From: Person 1, Person 2\nWhat: Lamp' },
  })
})

test('amounts can be added up; codes that begin with a zero stay as they are', async () => {
  const ext = {
    'meta-special-fields': 'budget,weight',
    'meta-custom-fields': JSON.stringify(['f1', 'f2'].map((tag) => ({ type: 3, title: tag, tag }))),
  }
  // Both fields have the same type, so the text alone makes the difference: as a number 0042 would
  // become 42.
  const customFields = JSON.stringify([
    { tag: 'f1', value: '12.50' },
    { tag: 'f2', value: '0042' },
  ])
  const [headers, line] = await toLines([task({ budget: '2500000', weight: 3, customFields })], { ext } as unknown as JsGroup)
  const cell = (name: string) => line![headers!.indexOf(name)]
  expect(['Budget', 'Weight', 'f1', 'f2'].map(cell)).toEqual([2_500_000, 3, 12.5, '0042'])
})

test('a workbook has a row for each entry of the longest list, and all else reaches over them', async () => {
  // The first task takes three rows, as its checklist is longer than its two members, and the
  // second takes one: five with the headers.
  const rows = await toBlocks([desks, task({})], { ext } as unknown as JsGroup)
  const column = (name: string) => rows.map((row) => row[rows[0]!.indexOf(name)])
  // A row covered from above still holds null in that place, so that all rows are equally long; an
  // empty string is a cell of its own.
  expect(new Set(rows.map(({ length }) => length)).size).toBe(1)
  expect(column('Task')).toEqual(['Task', { value: 'Desks', rows: 3 }, null, null, { value: 'Desks', rows: 1 }])
  expect(column('Assignee')).toEqual(['Assignee', 'Person 1', 'Person 2', '', ''])
  expect(column('unchecked')).toEqual(['unchecked', '', '✕', '', ''])
  expect(column('Room')).toEqual(['Room', { value: 'East', rows: 3 }, null, null, { value: '', rows: 1 }])
})
