/*
 * Checks what becomes of a changed list setting when somebody else got there first, or when the
 * write is refused. The operations given to the API keep the setting as one JSON text, which
 * `amendSetting` reads and writes through `QUESTIONS`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { applyOperations, type JsGroup } from '../../api'
import { putAway, ToldStore } from '../refusals'
import { loadTexts } from '../texts'
import { type Data, rows } from './fields'
import { amendSetting, type Whole } from './settings'

const QUESTIONS: Whole<readonly Data[]> = {
  key: 'questions',
  field: rows('id'),
  read: (stored) => JSON.parse(stored ?? '[]'),
  write: (questions) => JSON.stringify(questions),
  said: { points: (points: number, title) => `${title} ${points}` },
}

let stored: string
const write = vi.fn()
beforeEach(async () => {
  await loadTexts('en')
  putAway()
  write.mockReset()
  applyOperations({
    getGroup: () => ({ ext: { questions: stored } }) as unknown as JsGroup,
    bindConnectState: () => ({ unbind() {} }),
    createExtString: (_, value) => value as never,
    // `write` runs before the assignment, so when it throws, the promise rejects and the stored
    // text stays as it was.
    async addGroupExt(_, value) {
      write()
      stored = String(value)
    },
  })
})

test('of two who word the same question the first stays, and the other reads his own again, with all that he decided', async () => {
  const from: Data[] = [
    { id: 'a', title: 'Why?', points: 1 },
    { id: 'b', title: 'Who?', points: 1 },
  ]
  stored = '[{"id":"a","title":"Why not?","points":3},{"id":"b","title":"Who?","points":1}]'
  const to: Data[] = [
    { id: 'a', title: 'How come?', points: 5 },
    { id: 'b', title: 'Who else?', points: 1 },
  ]
  await amendSetting(1, QUESTIONS, [{ from, to }])
  expect(JSON.parse(stored)).toEqual([
    { id: 'a', title: 'Why not?', points: 3 },
    { id: 'b', title: 'Who else?', points: 1 },
  ])
  // `said` has no entry for titles, so the lost title stands as it is; the lost 5 goes through
  // `said.points` together with that title.
  expect(ToldStore.getState()).toMatch(/\n\nHow come\?\nHow come\? 5$/)
})

test('a refused change rejects, and keeps none that follows from being saved', async () => {
  stored = '[]'
  write.mockImplementationOnce(() => {
    throw new Error('NO_PERMISSION')
  })
  const save = (id: string) => amendSetting(1, QUESTIONS, [{ from: [], to: [{ id }] }])
  // The second save queues behind the first, as group and key are the same, and reads the text
  // after the refusal: `a` isn't in it.
  const [refused, next] = await Promise.allSettled([save('a'), save('b')])
  expect([refused?.status, next?.status, stored]).toEqual(['rejected', 'fulfilled', '[{"id":"b"}]'])
})
