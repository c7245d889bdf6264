// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { applyOperations, type Operations } from '../../../api'
import { queryClient } from '../query'
import { show } from '../testing'
import { getVerifiedInfo, useUsers } from './entities'

test.each([
  ['{"date":1,"isTickHide":true}', { isVerified: true, isTickHide: true, showTick: false }],
  ['{"date":1}', { isVerified: true, isTickHide: false, showTick: true }],
  ['broken', { isVerified: false, isTickHide: false, showTick: false }],
  [null, { isVerified: false, isTickHide: false, showTick: false }],
])('the verification record %j', (verifiedInfo, expected) => {
  // The broken record makes the function warn; that is expected here and kept out of the output.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(getVerifiedInfo({ verifiedInfo })).toEqual(expected)
})

/**
 * Far more ids than either limit below, so the number of requests shows the limit and not the
 * length of the list.
 */
const ids = Array.from({ length: 20_000 }, (_, id) => id + 1)
/**
 * Without `most` the hook's own limit of 1000 applies.
 */
const People = ({ most }: { most?: number }) => useUsers({ ids, ...(most && { most }) }).length

test.each([
  ['an item that names endless people asks for a thousand of them', {}, 1000],
  ['all who have sent something are asked for', { most: 1200 }, 1200],
])('%s', async (_, props, expected) => {
  const loadAndGetUser = vi.fn(async () => null)
  // Nobody is stored, so every id that is looked up goes on to a load, which is what gets counted.
  applyOperations({ getUser: () => null, loadAndGetUser } as unknown as Partial<Operations>)
  // Both cases use the same ids and so the same query keys; what the first one left in the cache
  // must not play a part in the second.
  queryClient.clear()
  show(<People {...props} />)
  await vi.waitFor(() => expect(loadAndGetUser).toHaveBeenCalledTimes(expected))
})
