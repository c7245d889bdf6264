import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import type { OpenSocket } from '../../../runtime/net/socket'
import { chat, screenOf } from '../test-chat'

const here = chat()

test('a message written just before the browser crashed goes out, though the text storage had no time for it', async () => {
  let isOnline = true
  const openSocket: OpenSocket = (...where) => {
    if (!isOnline) throw new Error('no network')
    return here.gateway.openSocket(...where)
  }
  const { sara, daniel, toDaniel, toSara } = await here.pair({ platform: { openSocket } })
  isOnline = false
  here.gateway.cut()
  const { storage } = sara.engine
  const onDisk = storage.keys().map((key) => [key, storage.getItem(key)!] as const)
  sara.modules.messages.sendMessage(toDaniel, 'written in the lift', null)
  await here.clock.pass(1000)
  // The database takes real time.
  for (let turn = 0; turn < 50; turn++) await new Promise((done) => setImmediate(done))
  sara.engine.stop()
  for (const key of storage.keys()) storage.removeItem(key)
  for (const [key, value] of onDisk) storage.setItem(key, value)
  isOnline = true
  for (let start = 0; start < 2; start++) {
    sara.restart()
    await vi.waitFor(async () => {
      await here.clock.pass(1000)
      expect(screenOf(daniel, toSara).map(({ text }) => text)).toEqual(['written in the lift'])
    })
  }
})
