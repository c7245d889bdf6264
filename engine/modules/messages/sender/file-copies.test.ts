/*
 * Checks that a file waiting for its upload can still be sent later. One test drives a whole chat
 * whose upload hangs, restarts the sender and reads the receiver's screen; the other calls
 * `databaseFileCopies` directly while the database refuses files. The import puts a global
 * `indexedDB` in place, without which the sender keeps no copies.
 */
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { localDocument } from '../../../model/content/local-document'
import { chat, screenOf } from '../test-chat'
import { databaseFileCopies } from './file-copies'

const here = chat()
/** The database takes real time. */
const store = async () => {
  for (let turn = 0; turn < 50; turn++) await new Promise((done) => setImmediate(done))
}

test('a file that was being uploaded when the program ended goes out at the next start, before what was written after it', async () => {
  let isOpen = false
  // Until `isOpen` is set the request never settles, so the sender hears neither of success nor of
  // failure and the file goes on waiting.
  const upload: typeof fetch = (...request) => (isOpen ? fetch(...request) : new Promise(() => {}))
  const { sara, daniel, toDaniel, toSara } = await here.pair({ platform: { fetch: upload } })
  const { files, messages } = sara.modules
  const file = new File(['some lines'], 'plan.txt')
  const picked = { fileName: file.name, fileDescriptor: files.local.register(file), fileSize: file.size }
  messages.sendFile(toDaniel, localDocument(picked))
  messages.sendMessage(toDaniel, 'after it', null)
  await here.clock.pass(1000)
  await store()
  isOpen = true
  sara.restart()
  await vi.waitFor(async () => {
    await here.clock.pass(100)
    expect(screenOf(daniel, toSara).map(({ text }) => text)).toEqual(['document', 'after it'])
  })
})

test.each([
  ['UnknownError', 'plan', 1],
  ['QuotaExceededError', undefined, 0],
])('a file that the browser refuses with %s is read only where its bytes can be stored', async (name, found, reads) => {
  const put = IDBObjectStore.prototype.put
  const refuse = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
    // Only a record with a `file` is refused; one that holds the bytes instead reaches the real
    // `put`.
    if (value.file) throw new DOMException('refused', name)
    return put.call(this, value, key)
  })
  const file = new File(['plan'], 'plan.txt')
  const read = vi.spyOn(file, 'arrayBuffer')
  const copies = databaseFileCopies()
  copies.keep(name, file)
  // `find` queues behind `keep`, so the copy needn't be awaited. After a failed `keep` it gives
  // null, hence undefined here.
  expect(await (await copies.find(name))?.text()).toBe(found)
  expect(read).toHaveBeenCalledTimes(reads)
  refuse.mockRestore()
})
