// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { MemoryRouter } from 'react-router'
import { expect, test, vi } from 'vitest'
import { applyOperations, type JsGroup, type Operations } from '../../../api'
import { MessagesDB } from '../../../app/messages/database'
import type { MessageRow } from '../../../app/messages/message'
import { groupPeer } from '../../../app/peers/peer'
import { getMessages, setTexts } from '../../../app/texts'
import texts from '../../../app/texts/en.json'
import { show } from '../../kit/testing'
import { ThreadSection } from './ThreadSection'

globalThis.IntersectionObserver ??= class {
  observe() {}
  disconnect() {}
} as unknown as typeof IntersectionObserver

const PROJECT = groupPeer(12)
const row = (rid: number, senderUid: number, parentId: string | null): MessageRow => ({
  rid: String(rid),
  peer: { type: 'GROUP', id: 12 },
  senderUid,
  date: rid * 1000,
  message: { header: 1, text: `comment ${rid}` },
  parentId,
  isSeen: false,
  isSeenByMe: false,
  reactions: [],
  state: 'unknown',
  isArchived: false,
  views: 0,
})

test('the discussion of an item shows its own messages, and of those each is marked as seen once', async () => {
  localStorage.setItem('prefs_language', 'en')
  setTexts(texts, 'en')
  const seen = vi.fn(async (_: unknown, __: readonly string[]) => {})
  const none = { unbind() {} }
  applyOperations({
    getUid: () => 1,
    getUser: (id: number) => ({ id, completeName: `Person ${id}` }),
    getGroup: () => ({ id: 12, type: 'project', name: 'Hall', members: [], isMember: true, canSendMessage: true }) as unknown as JsGroup,
    bindGroup: () => none,
    bindUser: () => none,
    getConversation: () => ({ isLoaded: true, receiveDate: 0, readDate: 0, readByMeDate: 0 }),
    loadDraftWithParentId: () => ({ parentId: '', draft: '', rid: '' }),
    saveDraft: () => {},
    preferencesGetString: () => null,
    preferencesPutString: () => {},
    loadMoreHistory: () => {},
    seenMessages: seen,
  } as unknown as Partial<Operations>)
  await MessagesDB(PROJECT.key).addMessages([row(1, 2, '7'), row(2, 1, '7'), row(3, 2, '8'), row(4, 2, null), row(6, 3, '7')])

  const { findByText, queryByText, container } = show(
    <MemoryRouter>
      <ThreadSection
        target={{ peer: PROJECT, parentId: '7' }}
        filter={(messages) => messages.filter(({ sender }) => sender.peer.id !== 3)}
        canWrite={false}
      />
    </MemoryRouter>,
    getMessages(),
  )
  await findByText('comment 1')
  expect([queryByText('comment 3'), queryByText('comment 4')]).toEqual([null, null])
  // Nothing is laid out here, so every row counts as out of view; a real list says what it shows.
  for (const element of container.querySelectorAll('[data-testid=message-list], [data-rid]'))
    element.getBoundingClientRect = () => ({ top: 0, bottom: 10 }) as DOMRect
  await MessagesDB(PROJECT.key).addMessages([row(5, 2, '7')], true)
  await findByText('comment 5')
  // Only what arrived is read out, not the list.
  await vi.waitFor(() => expect(container.querySelector('[aria-live]')?.textContent).toBe('Person 2: comment 5'))
  await vi.waitFor(() => expect(seen.mock.calls.flatMap(([, rids]) => rids)).toEqual(['1', '5']))
  // The counts on the item's card lean on it.
  await vi.waitFor(async () => {
    const rows = await MessagesDB(PROJECT.key).getMessages(['1', '2', '3', '5', '6'])
    expect(rows.map((row) => row?.isSeenByMe)).toEqual([true, false, false, true, false])
  })
})
