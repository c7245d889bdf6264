import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { applyOperations, type Operations } from '../../api'
import { groupPeer } from '../peers/peer'
import { MessagesDB } from './database'
import type { MessageRow } from './message'
import { removableUnder, unreadChat } from './threads'

const row = (rid: string, senderUid: number, more: Partial<MessageRow> = {}) =>
  ({
    ...{ rid, senderUid, peer: { type: 'GROUP', id: 5 }, date: 1, message: { header: 1, text: 'Hello' }, parentId: '1' },
    ...{ isSeen: false, isSeenByMe: false, reactions: [], state: 'unknown', isArchived: false },
    ...more,
  }) as MessageRow

test.each([
  ['all that was written under it, where somebody leads the group', true, ['2', '3', '6']],
  ['the own words, where he may not delete those of others', false, ['2']],
])('with an item is named %s', async (_, canEditAdmins, going) => {
  applyOperations({ getUid: () => 1, getUser: () => null, getGroup: () => ({ canEditAdmins }) } as unknown as Partial<Operations>)
  const peer = groupPeer(5)
  const note = { message: { header: 4, rawJson: '{"dataType":"task","data":{}}' } } as unknown as Partial<MessageRow>
  const change = { message: { header: 2, text: '', ext: { header: 25, who: 2, where: '1' } } } as unknown as Partial<MessageRow>
  await MessagesDB(peer.key).addMessages([row('2', 1), row('3', 2), row('4', 1, note), row('5', 2, { parentId: '9' }), row('6', 2, change)])
  expect(await removableUnder(peer, '1')).toEqual(going)
})

test('the chat beside the work counts what others said there after what was last seen', async () => {
  applyOperations({ getUid: () => 1, getUser: () => null } as unknown as Partial<Operations>)
  const said = (rid: string, senderUid: number, more: Partial<MessageRow> = {}) =>
    row(rid, senderUid, { date: Date.now() + Number(rid), parentId: null, ...more } as Partial<MessageRow>)
  const messages = MessagesDB('g6')
  const task = { message: { header: 4, rawJson: '{"dataType":"task","data":{}}' } } as unknown as Partial<MessageRow>
  await messages.addMessages([said('1', 2), said('2', 1), said('3', 2), said('4', 2, task), said('5', 2, { parentId: '4' }), said('6', 3)])
  const end = unreadChat('g6').subscribe(() => {})
  await expect.poll(() => unreadChat('g6').getState()).toBe(2)
  await messages.updateMessages(['6'], { isSeenByMe: true })
  await expect.poll(() => unreadChat('g6').getState()).toBe(0)
  end()
})
