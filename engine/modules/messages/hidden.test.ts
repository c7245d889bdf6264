/*
 * Follows one confidential task through a project while its circle of readers changes. One account
 * sends and changes it, the other watches on a device that has been there all along and, at every
 * count, on one that has just joined. Both devices must agree on the unread count and the top
 * message, so what updates work out is held against what the service tells. The steps build on
 * each other: each expected number includes the messages before it.
 */
import { expect, test, vi } from 'vitest'
import { groupPeer } from '../../model/peer'
import { JsonMessage, TextMessage } from '../../schema'
import { CreateGroup, EditGroupIsNotificationTextHidden } from '../../schema/groups'
import { DeleteMessage, SendMessage, UpdateMessage } from '../../schema/messages'
import type { NotificationHost } from '../notifications/notifications-module'
import { chat, SARA } from './test-chat'

const here = chat()

test('nobody is called to what is hidden from him, and it counts nowhere until he may read it', async () => {
  const host = { show: vi.fn<NotificationHost['show']>(), hide: vi.fn() }
  const sara = await here.join(SARA, { platform: { notifications: host } })
  const maryam = here.gateway.account('09123333333')
  const users = [here.gateway.account(SARA).userPeer]
  const { group } = maryam.call(CreateGroup({ rid: 1n, title: 'Tender', groupType: 'PROJECT', users }))
  const { peer, groupPeer: groupOutPeer } = maryam.group(group!.id)
  maryam.call(EditGroupIsNotificationTextHidden({ groupPeer: groupOutPeer, isNotificationTextHidden: true }))
  await here.clock.pass(2000)
  const project = groupPeer(group!.id)
  const counted = async () => {
    await here.clock.pass(2000)
    // A new device learns it from the service.
    const phone = await here.join(SARA)
    const counts = [sara, phone].map(({ modules }) => modules.messages.chats.state(project).unreadCount)
    const tops = [sara, phone].map(({ modules }) => modules.messages.dialogs.get(project)?.rid)
    phone.engine.stop()
    expect(counts[1]).toBe(counts[0])
    expect(tops[1]).toBe(tops[0])
    // Counts from the state before the task; the first call runs with 0 and so returns the
    // starting count itself.
    return counts[0]! - before
  }
  let before = 0
  before = await counted()
  // Calls made while the group was set up would otherwise spoil the check that nothing was shown.
  host.show.mockClear()

  // An update sends the whole data again, so a field that isn't repeated in `data` is gone.
  const task = (data: object) =>
    JsonMessage({ rawJson: JSON.stringify({ dataType: 'task', data: { _title: 'Offer', is_confidential: true, ...data } }) })
  const change = (data: object, withoutAct = false) => maryam.call(UpdateMessage({ peer, rid: 5n, updatedMessage: task(data), withoutAct }))
  const say = (rid: bigint) => maryam.call(SendMessage({ peer, rid, parentId: 5n, message: TextMessage({ text: 'Too dear' }) }))
  maryam.call(SendMessage({ peer, rid: 5n, message: task({}) }))
  say(6n)
  change({ _title: 'Offer A' })
  expect(await counted()).toBe(0)
  expect(host.show).not.toHaveBeenCalled()

  // The task, the comment and a note of each change.
  change({ member_user_ids: [sara.uid] })
  expect(await counted()).toBe(4)
  say(7n)
  expect(await counted()).toBe(5)
  // Only the last call matters, as what is on display now.
  const shown = () => host.show.mock.lastCall![0].flatMap(({ messages }) => messages.map(({ summary }) => summary.text))
  expect(shown()).toContain('Too dear')
  // Leaves out `member_user_ids`, which hides the task again, and its comments with it: the count
  // falls from 5 to 0. The notification must be shown anew without the comment.
  change({}, true)
  expect(await counted()).toBe(0)
  expect(shown()).not.toContain('Too dear')
  maryam.call(DeleteMessage({ peer, rids: [5n] }))
  expect(await counted()).toBe(0)
})
