import { expect, test } from 'vitest'
import { userPeer } from '../../model/peer'
import type { OpenSocket } from '../../runtime/net/socket'
import { TextMessage } from '../../schema'
import { DeleteMessage, SendMessage } from '../../schema/messages'
import { chat, DANIEL, SARA } from './test-chat'

const here = chat()

test.each([1, 2, 3, 4, 5, 6])(
  'two devices that open, close, sleep and end at any moment count what a new one counts (%i)',
  async (seed) => {
    let state = seed * 7919
    const roll = (below: number) => {
      state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff
      return (state >>> 8) % below
    }
    const me = here.gateway.account(SARA)
    const friend = here.gateway.account(DANIEL)
    const peer = userPeer(friend.id)
    const sent: bigint[] = []
    const write = () => {
      sent.push(BigInt(1000 + state) * 1000n + BigInt(sent.length))
      friend.call(SendMessage({ peer: me.peer, rid: sent.at(-1)!, message: TextMessage({ text: 'news' }) }))
    }
    write()
    const device = async () => {
      const line = { isCut: false }
      const openSocket: OpenSocket = (...where) => {
        if (line.isCut) throw new Error('no network')
        return here.gateway.openSocket(...where)
      }
      return { line, person: await here.join(SARA, { platform: { openSocket } }), isOpen: false }
    }
    const devices = [await device(), await device()]
    const look = (one: (typeof devices)[0], isOpen: boolean) => {
      one.isOpen = isOpen
      const { events } = one.person.modules
      events.post({ type: 'app_visible_changed', visible: true })
      events.post({ type: isOpen ? 'peer_chat_opened' : 'peer_chat_closed', peer })
      if (isOpen) one.person.modules.messages.loadMoreHistory(peer, { mode: 'BACKWARD', startDate: 2n ** 63n - 1n }, false, 1n)
    }
    for (let step = 0; step < 60; step++) {
      const one = devices[roll(2)]!
      const action = roll(8)
      if (action < 3) for (let more = roll(3); more >= 0; more--) write()
      else if (action === 3 && sent.length > 0)
        friend.call(DeleteMessage({ peer: me.peer, rids: sent.splice(roll(sent.length), 1), revoke: true }))
      else if (action === 4) {
        one.line.isCut = !one.line.isCut
        if (one.line.isCut) here.gateway.cut()
      } else if (action === 5) {
        one.isOpen = false
        one.person.restart()
      } else if (action === 6) look(one, !one.isOpen)
      if (roll(3) === 0) await here.clock.pass(roll(3000))
    }
    for (const one of devices) {
      one.line.isCut = false
      if (one.isOpen) look(one, false)
    }
    await here.clock.pass(120_000)
    const fresh = await here.join(SARA)
    const [desk, phone, truth] = [...devices.map(({ person }) => person), fresh].map(
      ({ modules }) => modules.messages.dialogs.get(peer)?.unreadCount,
    )
    expect([desk, phone]).toEqual([truth, truth])
  },
)

test('whoever reads slower than others write sees how much is left, while he is there and after he went', async () => {
  const { sara, toDaniel } = await here.pair()
  const { events, messages } = sara.modules
  const unread = () => messages.dialogs.get(toDaniel)?.unreadCount
  const friend = here.gateway.account(DANIEL)
  let rid = 0n
  const write = (count: number) => {
    for (let n = 0; n < count; n++)
      friend.call(SendMessage({ peer: here.gateway.account(SARA).peer, rid: ++rid, message: TextMessage({ text: 'news' }) }))
  }
  const dateOf = (rid: bigint) => messages.chats.get(toDaniel, rid)!.sortDate
  events.post({ type: 'app_visible_changed', visible: true })
  events.post({ type: 'peer_chat_opened', peer: toDaniel })
  for (let n = 0; n < 10; n++) {
    write(1)
    await here.clock.pass(20)
  }
  // The screen has ten and shows eight of them; more have come since it counted.
  write(10)
  await here.clock.pass(20)
  messages.markAsRead(toDaniel, dateOf(8n), 2)
  await here.clock.pass(100)
  expect(unread()).toBe(12)
  // What isn't read in a moment counts, also while the conversation is open.
  write(3)
  await here.clock.pass(500)
  expect(unread()).toBe(12)
  await here.clock.pass(2000)
  expect(unread()).toBe(15)
  write(1)
  await here.clock.pass(20)
  events.post({ type: 'peer_chat_closed', peer: toDaniel })
  messages.markAsRead(toDaniel, dateOf(10n), 13)
  await here.clock.pass(100)
  expect(unread()).toBe(14)
})

test('a message that bears the id of another conversation’s is new all the same, and its deletion takes that one alone', async () => {
  const { sara } = await here.pair()
  const { messages } = sara.modules
  const me = here.gateway.account(SARA)
  const writers = [DANIEL, '0912 333 3333'].map((phone) => here.gateway.account(phone))
  for (const writer of writers) {
    writer.call(SendMessage({ peer: me.peer, rid: 7n, message: TextMessage({ text: `from ${writer.id}` }) }))
    await here.clock.pass(1000)
  }
  const peers = writers.map(({ id }) => userPeer(id))
  const held = () => peers.map((peer) => [messages.chats.get(peer, 7n)?.senderId, messages.dialogs.get(peer)?.unreadCount])
  expect(held()).toEqual(writers.map(({ id }) => [id, 1]))
  writers[0]!.call(DeleteMessage({ peer: me.peer, rids: [7n], revoke: true }))
  await here.clock.pass(1000)
  writers[1]!.call(DeleteMessage({ peer: me.peer, rids: [7n], revoke: true }))
  await here.clock.pass(1000)
  expect(held()).toEqual(writers.map(() => [undefined, 0]))
})
