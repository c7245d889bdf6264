/*
 * Reads fixed bytes instead of freshly encoded ones, since a changed field number would go
 * unnoticed if the same code both wrote and read them.
 */
import { expect, test } from 'vitest'
import { decodeConversationState, newConversationState } from './conversation-state'

test('a state that an earlier version of the program has stored is still read', () => {
  const stored = Uint8Array.from([0x0a, 4, 8, 3, 0x10, 0, 0x10, 1, 0x18, 0, 0x20, 5, 0x28, 9, 0x30, 7, 0x38, 0, 0x40, 0, 0x48, 0])
  const state = decodeConversationState(stored)
  expect(state).toEqual({
    ...newConversationState(state.peer),
    isLoaded: true,
    isEmpty: false,
    unreadCount: 5,
    inMaxMessageDate: 9,
    inReadDate: 7,
  })
  // The expected object above borrows `state.peer`, so a wrong peer would pass there; it is
  // checked on its own here.
  expect(state.peer.peerId).toBe(3)
})
