/*
 * Runs loadPeople against a faked Api whose two methods share one map, so that a name loaded there
 * is found by personName afterwards.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { Api, type JsUser } from '../../api'
import { loadPeople, personName } from './people'

afterEach(() => vi.restoreAllMocks())

test('a table names people who have left, and one whose account is gone keeps nobody else from their name', async () => {
  const known = new Map([[1, 'Sara']])
  const user = (uid: number) => (known.has(uid) ? ({ completeName: known.get(uid) } as JsUser) : null)
  vi.spyOn(Api, 'getUser').mockImplementation(user)
  const load = vi.spyOn(Api, 'loadAndGetUser').mockImplementation(async (uid) => {
    if (uid === 3) throw new Error('There is no such user')
    known.set(uid, 'Daniel')
    return user(uid)!
  })
  await loadPeople([1, 2, 3, 2])
  expect([1, 2, 3, null].map(personName)).toEqual(['Sara', 'Daniel', '', ''])
  // 1 is known already and the repeated 2 is dropped by the Set, so only 2 and 3 are asked for.
  expect(load).toHaveBeenCalledTimes(2)
})
