import { expect, test, vi } from 'vitest'
import { applyOperations, type JsGroup } from '../../api'
import { type Data, rows } from './fields'
import { amendSetting, type Whole } from './settings'

const list: Whole<readonly Data[]> = {
  key: 'questions',
  field: rows('id'),
  read: (stored) => JSON.parse(stored ?? '[]'),
  write: (questions) => JSON.stringify(questions),
}

test('a change that somebody else covers in the same moment is made again, and one that he takes back later is not', async () => {
  vi.useFakeTimers()
  let stored = '[{"id":"a"},{"id":"b"}]'
  applyOperations({
    getGroup: () => ({ ext: { questions: stored } }) as unknown as JsGroup,
    bindConnectState: () => ({ unbind() {} }),
    createExtString: (_, value) => value as never,
    addGroupExt: async (_, value) => void (stored = String(value)),
  })
  const before = list.read(stored)
  await amendSetting(1, list, before, [{ id: 'a', title: 'Why?' }, { id: 'd' }])
  // A second one while the first is looked after.
  await amendSetting(1, list, list.read(stored), [...list.read(stored), { id: 'e' }])
  expect(list.read(stored)).toEqual([{ id: 'a', title: 'Why?' }, { id: 'd' }, { id: 'e' }])
  // Written elsewhere from the first version.
  stored = '[{"id":"a","title":"How?"},{"id":"b"},{"id":"c"}]'
  await vi.advanceTimersByTimeAsync(1500)
  expect(list.read(stored).map(({ id }) => id)).toEqual(['a', 'd', 'e', 'c'])
  // Later on it is somebody's will.
  await vi.advanceTimersByTimeAsync(10_000)
  stored = '[{"id":"a"}]'
  await vi.advanceTimersByTimeAsync(10_000)
  expect(stored).toBe('[{"id":"a"}]')
  vi.useRealTimers()
})
