/*
 * Plays two sudden ends through a whole chat: a text written offline whose storage is set back,
 * and a file whose upload hangs. Both restart the sender and judge by the receiver's screen alone.
 */
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { localDocument } from '../../../model/content/local-document'
import type { OpenSocket } from '../../../runtime/net/socket'
import { chat, screenOf } from '../test-chat'

const here = chat()
/** The database takes real time. */
const store = async () => {
  for (let turn = 0; turn < 50; turn++) await new Promise((done) => setImmediate(done))
}

test('a message written just before the browser crashed goes out, though the text storage had no time for it', async () => {
  let isOnline = true
  const openSocket: OpenSocket = (...where) => {
    if (!isOnline) throw new Error('no network')
    return here.gateway.openSocket(...where)
  }
  const { sara, daniel, toDaniel, toSara } = await here.pair({ platform: { openSocket } })
  // Before the cut, so that an attempt to connect again already throws.
  isOnline = false
  here.gateway.cut()
  const { storage } = sara.engine
  // Taken before the message is written: this is what the disk holds at the crash.
  const onDisk = storage.keys().map((key) => [key, storage.getItem(key)!] as const)
  sara.modules.messages.sendMessage(toDaniel, 'written in the lift', null)
  await here.clock.pass(1000)
  await store()
  sara.engine.stop()
  // Emptied first, since putting back the old values alone would leave keys that were added after
  // the snapshot.
  for (const key of storage.keys()) storage.removeItem(key)
  for (const [key, value] of onDisk) storage.setItem(key, value)
  isOnline = true
  // The second start shows that nothing arrives twice: the list must still hold exactly one text.
  for (let start = 0; start < 2; start++) {
    sara.restart()
    await vi.waitFor(async () => {
      await here.clock.pass(1000)
      expect(screenOf(daniel, toSara).map(({ text }) => text)).toEqual(['written in the lift'])
    })
  }
})

test('a file that was being uploaded when the program ended goes out at the next start, before what was written after it', async () => {
  let isOpen = false
  const upload: typeof fetch = (...request) => (isOpen ? fetch(...request) : new Promise(() => {}))
  const { sara, daniel, toDaniel, toSara } = await here.pair({ platform: { fetch: upload } })
  const { files, messages } = sara.modules
  const file = new File(['some lines'], 'plan.txt')
  const picked = { fileName: file.name, fileDescriptor: files.local.register(file), fileSize: file.size }
  messages.sendFile(toDaniel, localDocument(picked))
  messages.sendMessage(toDaniel, 'after it', null)
  // One second is well below the ten for which the sender holds back what follows a file, so the
  // text is still waiting at the restart.
  await here.clock.pass(1000)
  await store()
  isOpen = true
  sara.restart()
  await vi.waitFor(async () => {
    // `waitFor` repeats this in real time, so each try has to move the chat's own clock on.
    await here.clock.pass(100)
    expect(screenOf(daniel, toSara).map(({ text }) => text)).toEqual(['document', 'after it'])
  })
})
