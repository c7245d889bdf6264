import { expect, test } from 'vitest'
import { readItem, taskChanges } from './task-changes'

const changes = (before: object, after: object) =>
  taskChanges(...([before, after].map((data) => readItem(JSON.stringify({ dataType: 'task', data })).data) as [never, never])).map(
    ({ nameId: _, ...change }) => change,
  )

test.each([
  ['a status', { _status: 'DOING' }, { _status: 'DONE' }, [{ kind: 'status', before: 'DOING', after: 'DONE' }]],
  ['a status of a later program', { _status: 'DOING' }, { _status: 'DREAMING' }, []],
  ['a text that was emptied', { _description: 'long' }, { _description: '' }, []],
  ['a date where there was none', {}, { _due_date: 1700000000000 }, [{ kind: 'date', before: null, after: 1700000000000 }]],
  ['nobody instead of nobody', {}, { member_user_ids: [] }, []],
  ['people listed in another form', { member_user_ids: [3, 4] }, { member_user_ids: { 0: 3, 1: 4 } }, []],
  ['people', { member_user_ids: [3] }, { member_user_ids: [3, 4] }, [{ kind: 'people', before: [3], after: [3, 4] }]],
  [
    'a check list',
    { _checklist: '{}' },
    { _checklist: '{"0":{"title":"paint","checked":true}}' },
    [{ kind: 'checks', before: [], after: [{ title: 'paint', isChecked: true }] }],
  ],
  ['a task that was deleted', { _title: 'a' }, {}, []],
])('%s', (_, before, after, expected) => expect(changes(before, after)).toEqual(expected))
