import { expect, test } from 'vitest'
import { applyOperations, type JsGroup } from '../../api'
import { type Data, rows } from './fields'
import { amendSetting, type Whole } from './settings'

const list: Whole<readonly Data[]> = {
  key: 'questions',
  field: rows('id'),
  read: (stored) => JSON.parse(stored ?? '[]'),
  write: (questions) => JSON.stringify(questions),
}

test('what the own change of a setting has covered is done again', async () => {
  let stored = '[{"id":"a"},{"id":"b"}]'
  let listen: (group: JsGroup) => void = () => {}
  const group = () => ({ ext: { questions: stored } }) as unknown as JsGroup
  const take = (next: string) => {
    stored = next
    listen(group())
  }
  // Written elsewhere from the same beginning, and taken before the own change.
  const others = ['[{"id":"a","title":"Why?"},{"id":"b"},{"id":"c"}]']
  applyOperations({
    getGroup: group,
    bindConnectState: () => ({ unbind() {} }),
    bindGroup: (_, callback) => {
      listen = callback
      callback(group())
      return { unbind: () => (listen = () => {}) }
    },
    createExtString: (_, value) => value as never,
    addGroupExt: async (_, value) => {
      for (const other of others.splice(0)) take(other)
      take(String(value))
    },
  })
  const before = list.read(stored)
  await amendSetting(1, list, before, [{ id: 'a' }, { id: 'd' }])
  expect(list.read(stored)).toEqual([{ id: 'a', title: 'Why?' }, { id: 'd' }, { id: 'c' }])
})
