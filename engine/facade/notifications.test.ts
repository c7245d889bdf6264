import { afterEach, beforeEach, expect, test } from 'vitest'
import { type Gateway, startGateway } from '../../gateway'
import { setLogHandler } from '../runtime/log'
import { TestClock } from '../runtime/test-surroundings'
import { notificationHost, type ShownNotification } from './notifications'
import { TestMessenger } from './test-messenger'

let gateway: Gateway
let clock: TestClock
beforeEach(async () => {
  setLogHandler(() => {})
  clock = new TestClock()
  gateway = await startGateway({ clock, seed: 'small' })
})
afterEach(async () => {
  await gateway.close()
  setLogHandler(null)
})

test('new messages are shown to somebody who looks elsewhere, without their text when that is wished', async () => {
  let isWatched = false
  const shown: string[] = []
  const systemNotifications = {
    isWatched: () => isWatched,
    show: (one: ShownNotification) => void shown.push(`${one.title}|${one.text}${one.isSilent ? '|silent' : ''}`),
    withdraw: () => void shown.push('withdrawn'),
  }
  const reader = new TestMessenger(gateway, clock, { forceLocale: 'fa', surroundings: { systemNotifications }, logHandler: () => {} })
  await reader.logIn('09121111111')
  const writer = new TestMessenger(gateway, clock, { logHandler: () => {} })
  await writer.logIn('09122222222')
  await clock.pass(3000)
  shown.length = 0

  const peer = { type: 'user', id: reader.api.getUid(), key: `u${reader.api.getUid()}` } as const
  const write = async (text: string) => {
    writer.api.sendTextMessage(peer, text)
    await clock.pass(2000)
  }
  await write('The plan is ready')
  expect(shown).toEqual(['Daniel Novak|The plan is ready'])
  // Kept whole, a few of these would fill the storage.
  await write('x'.repeat(100_000))
  expect(shown.pop()!.length).toBeLessThan(1000)
  await writer.wait(writer.api.createGroup('Picnic', null, [peer.id], 'group'))
  await clock.pass(2000)
  // The mark keeps the Latin name from turning the sentence.
  expect(shown.splice(1)).toEqual(['Picnic|\u200f\u2068Daniel Novak\u2069 گروه را ساخت'])
  reader.api.changeIsShowNotificationTextEnabled(true)
  isWatched = true
  await write('Seen in the window')
  expect(shown).toHaveLength(1)
  isWatched = false
  reader.api.changeIsShowNotificationTextEnabled(false)
  await write('A secret')
  expect(shown.at(-1)).toBe('Daniel Novak|')
  reader.api.changeSoundEffectsEnabled(false)
  await write('A quiet one')
  expect(shown.at(-1)).toBe('Daniel Novak||silent')
  reader.stop()
  writer.stop()
})

test('a busy group is heard now and then, whoever names me or writes to me always', async () => {
  const heard: string[] = []
  const systemNotifications = {
    isWatched: () => false,
    show: ({ text, isSilent, isNews }: ShownNotification) => void heard.push(isNews && !isSilent ? text.replace(/.*: /, '') : '-'),
    withdraw() {},
  }
  const reader = new TestMessenger(gateway, clock, { surroundings: { systemNotifications }, logHandler: () => {} })
  await reader.logIn('09121111111')
  const writer = new TestMessenger(gateway, clock, { logHandler: () => {} })
  await writer.logIn('09122222222')
  await clock.pass(3000)
  const me = { type: 'user', id: reader.api.getUid(), key: `u${reader.api.getUid()}` } as const
  const [office] = writer.api.getGroupsByType('group')
  const group = { type: 'group', id: office!.id, key: `g${office!.id}` } as const
  const { nick } = reader.api.getUser(me.id)!
  // Then its members are known.
  writer.api.onConversationOpen(group)
  await clock.pass(2000)
  heard.length = 0
  for (const [to, text] of [
    [group, 'one'],
    [group, 'two'],
    [group, `@${nick} three`],
    [me, 'four'],
    [group, 'five'],
  ] as const) {
    writer.api.sendTextMessage(to, text)
    await clock.pass(1000)
  }
  await clock.pass(10_000)
  writer.api.sendTextMessage(group, 'six')
  await clock.pass(1000)
  expect(heard).toEqual(['one', '-', `@${nick} three`, 'four', '-', 'six'])
  reader.stop()
  writer.stop()
})

test('of many groups that were missed together one is heard', () => {
  const heard: boolean[] = []
  const system = { isWatched: () => false, show: ({ isSilent }: ShownNotification) => void heard.push(!isSilent), withdraw() {} }
  const settings = { isSoundEffectsEnabled: () => true, isShowNotificationsTextEnabled: () => false }
  const modules = { settings, surroundings: { clock }, groups: new Map(), auth: { myUid: 1 } }
  const host = notificationHost(
    system,
    () => modules as never,
    () => ({ getAppName: () => '' }) as never,
  )
  const group = (peerId: number) => ({ peer: { peerType: 'GROUP', peerId }, messages: [] })
  host.show([group(1), group(2), group(3)] as never, false)
  expect(heard).toEqual([true, false, false])
})
