/*
 * Checks how the session and blocked-user actions keep their stores in step with the server calls,
 * which are mocked here. Session actions catch a failure and record it in the store, while
 * blocking and unblocking pass theirs to the caller. The stores are module-level values that
 * aren't reset between tests, so each test loads what it needs first.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { applyOperations, type JsSession, type JsUser } from '../../../api'
import { BlockedUsersStore, blockUser, unblockUser } from './blocked-users'
import { loadSessions, SessionStore, terminateSession } from './sessions'

const api = {
  loadSessions: vi.fn(async () => [{ id: 1 }, { id: 2 }] as JsSession[]),
  terminateSession: vi.fn(async (_id: number) => {}),
  loadBlockedUsers: vi.fn(async () => [{ id: 7 }] as JsUser[]),
  blockUser: vi.fn(async (_uid: number) => {}),
  unblockUser: vi.fn(async (_uid: number) => {}),
}
beforeEach(() => {
  // Clears the recorded calls, so the call counts below start from zero in each test.
  vi.clearAllMocks()
  applyOperations(api)
})

test('a session that could not be ended stays in the list, and the failure shows', async () => {
  await loadSessions()
  api.terminateSession.mockRejectedValueOnce({ tag: 'INTERNAL_ERROR' })
  await terminateSession(2)
  expect(SessionStore.getState()).toMatchObject({ sessions: [{ id: 1 }, { id: 2 }], isLoading: false, isFailed: true })
  // The one call is the load at the start: a refused ending throws before the list is asked for
  // again.
  expect(api.loadSessions).toHaveBeenCalledTimes(1)
  api.loadSessions.mockResolvedValueOnce([{ id: 1 } as JsSession])
  await terminateSession(2)
  expect(SessionStore.getState()).toMatchObject({ sessions: [{ id: 1 }], isFailed: false })
})

test('the list of blocked users follows a block, and an unblock where it is asked for', async () => {
  await blockUser(7)
  expect(BlockedUsersStore.getState().users).toEqual([{ id: 7 }])
  await unblockUser(7)
  // Still the one load made by blockUser, since unblockUser without its second argument doesn't
  // reload.
  expect(api.loadBlockedUsers).toHaveBeenCalledTimes(1)
  api.unblockUser.mockRejectedValueOnce({ tag: 'INTERNAL_ERROR' })
  // Even with reloading asked for, the refusal comes first, so the count stays at 1.
  await expect(unblockUser(7, true)).rejects.toMatchObject({ tag: 'INTERNAL_ERROR' })
  expect(api.loadBlockedUsers).toHaveBeenCalledTimes(1)
})
