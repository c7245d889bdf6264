/*
 * Checks what itemChanges reports for pairs of items, from plain fields to answers in fields a
 * group has added. Each pair goes through the helper below, which stores and reads both sides as
 * real messages are, and the rows compare the resulting list, order included.
 */
import { expect, test } from 'vitest'
import { itemChanges, readItem } from './item-changes'

/**
 * The tag links this field to the cells in _custom_fields. Its type leads into the file branch of
 * answerChanges, which is why the photo row expects 'names' and not 'text'.
 */
const own = [{ tag: 'f1', type: 14, title: 'After' }]
const changes = (before: object, after: object, dataType = 'task') => {
  // Going through JSON text makes readItem part of what is tested.
  const [old, now] = [before, after].map((data) => readItem(JSON.stringify({ dataType, data })))
  // The text id of the label is removed so that rows state just kind and values.
  return itemChanges(old!, now!.data, own).map(({ nameId: _, ...change }) => change)
}

// An empty list means that nothing is to be told. For the weight, 0 reads as '0' and the missing
// one as null; they differ, but both are zero as numbers, so no change is reported.
test.each([
  ['a status', { _status: 'DOING' }, { _status: 'DONE' }, [{ kind: 'status', before: 'DOING', after: 'DONE' }]],
  ['a status of a later program', { _status: 'DOING' }, { _status: 'DREAMING' }, []],
  ['a text that was emptied', { _description: 'long' }, { _description: '' }, [{ kind: 'text', before: 'long', after: null }]],
  ['a date where there was none', {}, { _due_date: 1700000000000 }, [{ kind: 'date', before: null, after: 1700000000000 }]],
  ['nobody instead of nobody', {}, { member_user_ids: [] }, []],
  ['people listed in another form', { member_user_ids: [3, 4] }, { member_user_ids: { 0: 3, 1: 4 } }, []],
  ['people', { member_user_ids: [3] }, { member_user_ids: [3, 4] }, [{ kind: 'people', before: [3], after: [3, 4] }]],
  [
    'a check list',
    { _checklist: '{}' },
    { _checklist: '{"0":{"title":"paint","checked":true}}' },
    [{ kind: 'checks', before: null, after: [{ title: 'paint', isChecked: true }] }],
  ],
  [
    'an acceptance',
    { _status: 'DONE' },
    { _status: 'DONE', admin_accepted: true },
    [{ kind: 'status', before: 'DONE', after: 'ACCEPTED' }],
  ],
  ['a sum', { _budget: 11000000 }, { _budget: '17000000' }, [{ kind: 'number', before: '11000000', after: '17000000' }]],
  ['nothing in place of zero', { _weight: 0, _title: 'a' }, { _title: 'a' }, []],
  [
    'a photo that was exchanged',
    { _custom_fields: '[{"tag":"f1","value":"[\\"12\\"]"}]' },
    { _custom_fields: '[{"tag":"f1","value":"[\\"13\\"]"}]' },
    [{ kind: 'names', title: 'After', before: ['12'], after: ['13'] }],
  ],
  ['a task that was deleted', { _title: 'a' }, {}, []],
])('%s', (_, before, after, expected) => expect(changes(before, after)).toEqual(expected))

// The rest parameter gathers the [before, after] pairs, which must follow the order in FIELDS:
// amount before type. Amounts stay text, since numbers are kept as lines, while times come out as
// numbers even where they were stored as text.
test.each([
  [
    'transaction',
    { amount: '48000000', type: 'OUT' },
    { amount: 8000000, type: 'IN' },
    ['48000000', '8000000'],
    ['finance.expense', 'finance.income'],
  ],
  [
    'time_track',
    { end_date: '1700000000000', description: '' },
    { end_date: '1699982000000', description: 'x' },
    [1700000000000, 1699982000000],
    [null, 'x'],
  ],
])('money and working hours: %s', (dataType, before, after, ...expected) =>
  expect(changes(before, after, dataType).map((change) => [change.before, change.after])).toEqual(expected),
)
