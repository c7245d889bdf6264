// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { applyOperations, type Operations } from '../../api'
import { completeDialogLoad } from '../history/load-status'
import { MessagesDB } from '../messages/database'
import type { MessageRow } from '../messages/message'
import { groupPeer } from '../peers/peer'
import { removeItems } from './items'

/**
 * The same group as in the rows below: their peer names the id 5, too.
 */
const peer = groupPeer(5)
/**
 * With a parent the row is a comment on that item. The cast stands for the fields that are left
 * out here.
 */
const row = (rid: string, parentId: string | null) =>
  ({
    ...{ rid, senderUid: 1, peer: { type: 'GROUP', id: 5 }, date: 1, message: { header: 1, text: 'Hello' }, parentId },
    ...{ isSeen: false, isSeenByMe: false, reactions: [], state: 'sent', isArchived: false },
  }) as unknown as MessageRow

test('an item goes at once, also with the page; comments that come late follow it', async () => {
  const deleted: (readonly unknown[])[] = []
  const loads: string[] = []
  applyOperations({
    getUid: () => 1,
    getUser: () => null,
    getGroup: () => ({ canEditAdmins: true }),
    preferencesGetString: () => null,
    preferencesPutString: () => {},
    // Only notes the ids, so rows stay in the database until the test takes them out itself.
    deleteMessage: (_: unknown, rids: readonly unknown[]) => void deleted.push(rids),
    // Doesn't answer. A load stays open until the test completes it by this id, which leaves time
    // for a late comment.
    loadMoreHistory: (_: unknown, __: unknown, ___: unknown, id: string) => void loads.push(id),
  } as unknown as Partial<Operations>)
  const messages = MessagesDB(peer.key)
  await messages.addMessages([row('1', null), row('2', '1'), row('9', null)])

  // Not awaited: while online, `removeItems` reaches its `pagehide` listener before it returns, so
  // the event finds it.
  void removeItems(peer, ['9'])
  dispatchEvent(new Event('pagehide'))
  expect(deleted).toEqual([['9']])

  deleted.length = 0
  await removeItems(peer, ['1'])
  // The removal of '9' still runs and may add its own call here, so the list isn't compared as a
  // whole.
  await expect.poll(() => deleted).toContainEqual(['1', '2'])
  // Comments are looked for again only under items that are gone from the database. With '1' still
  // there, '3' would stay.
  await messages.deleteMessages(['1', '2', '9'])
  await messages.addMessages([row('3', '1')])
  for (const count of [1, 2]) {
    await vi.waitFor(() => expect(loads).toHaveLength(count))
    completeDialogLoad(peer, loads[count - 1]!)
  }
  await expect.poll(() => deleted).toContainEqual(['3'])
})
