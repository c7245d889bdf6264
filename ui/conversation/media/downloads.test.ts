// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Operations } from '../../../api'
import type { ToHost, ToPage } from '../../../app/host'
import type { RemoteFile } from './downloads'

/**
 * The size matches the six bytes that the browser tests send in two halves. The access hash isn't
 * empty, so `addressNow` asks for a new address instead of returning `fileUrl`.
 */
const file: RemoteFile = {
  fileReference: { fileId: '5893274982374982371', accessHash: '2', fileName: 'plan.pdf', fileSize: 6 },
  fileUrl: 'https://files.test/1',
  fileName: 'plan.pdf',
  fileExtension: 'pdf',
}
const id = file.fileReference.fileId
/** The one that the message brought along has run out since. */
const CURRENT = 'https://files.test/2'

/** The page as it is after a start: nothing is known but what was stored. */
async function start() {
  // Fresh modules empty what `downloads` keeps in memory: `running`, `looked`, `isFollowing`. The
  // fake IndexedDB is a global and outlives this, which is what lets a later start find a saved
  // copy.
  vi.resetModules()
  const { applyOperations } = await import('../../../api')
  applyOperations({ getFileUrl: async () => CURRENT, bindConnectState: () => ({ unbind() {} }) } as unknown as Operations)
  const downloads = await import('./downloads')
  const { FileProgressStore } = await import('../../../app/chat/transfers')
  const { NoticeStore } = await import('../../../app/notices')
  // The stores are imported after the same reset as `downloads`, so these readers see the state
  // that this very page writes.
  return { ...downloads, state: () => FileProgressStore.getState()[id], notices: () => NoticeStore.getState().length }
}

afterEach(() => {
  delete window.host
  vi.unstubAllGlobals()
})

test('the desktop program tells how far it is; its copy is found after a start, until somebody changes it', async () => {
  const sent: [keyof ToHost, unknown][] = []
  let digest: string | null = 'abc'
  const hear = new Set<(name: keyof ToPage, args: never) => void>()
  const tell = <Name extends keyof ToPage>(name: Name, args: ToPage[Name]) => {
    for (const listener of hear) listener(name, args as never)
  }
  window.host = {
    platform: 'linux',
    keepOwn() {},
    send(name, args) {
      sent.push([name, args])
      // Answers before `send` returns. That works because `digestOf` listens first and sends
      // afterwards. `digest` is read at each request, so a test can change the file between two
      // starts.
      if (name === 'digest file') tell('digest file finished', { path: (args as ToHost['digest file']).path, digest })
    },
    listen(listener) {
      hear.add(listener as never)
      return () => hear.delete(listener as never)
    },
  }
  const page = await start()
  page.download(file)
  // The request leaves only once `addressNow` has its answer, so it can't be expected right after
  // `download`.
  await vi.waitFor(() => expect(sent).toHaveLength(1))
  expect(sent[0]).toEqual([
    'download url',
    expect.objectContaining({ id, url: CURRENT, hasCallback: true, saveAs: false, fileName: 'plan.pdf' }),
  ])
  tell('file download progress', { id, progress: 0.4 })
  expect(page.state()).toMatchObject({ downloadStatus: 'DOWNLOADING', percentage: 40 })
  tell('file download finish', { id, path: '/files/plan.pdf' })
  // The finish has already stored the path, so this opens the copy and asks for no address. It
  // also sent a digest request, which is why the last message is the one looked at.
  page.openFile(file)
  expect(sent.at(-1)).toEqual(['open file', { path: '/files/plan.pdf' }])

  const { SharedDB } = await import('../../../app/storage/shared')
  // The digest is stored some time after the finish. Without this wait the next start could look
  // before there is anything to find.
  await vi.waitFor(async () => expect(await SharedDB.getFileData(id)).toMatchObject({ hash: 'abc' }))
  const next = await start()
  await next.findSavedCopy(id)
  expect(next.state()).toMatchObject({ downloadStatus: 'DOWNLOADED', path: '/files/plan.pdf' })

  // The stored hash is still 'abc', so the comparison in `findSavedCopy` fails: the entry is
  // removed and the row never gets a state.
  digest = 'changed'
  const later = await start()
  await later.findSavedCopy(id)
  expect(later.state()).toBeUndefined()
  expect(await SharedDB.getFileData(id)).toBeUndefined()
})

/**
 * A stream given as `body` can be read only once, so such an answer serves a single fetch.
 */
const answer = (body: BodyInit | null, init?: ResponseInit) =>
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => new Response(body, init)),
  )

// jsdom has no object URLs of its own. The click is a new mock for each test, so its count starts
// at zero.
beforeEach(() => {
  URL.createObjectURL = () => 'blob:1'
  HTMLAnchorElement.prototype.click = vi.fn()
})

test('a browser shows how far it is, saves the file once, and says when it fails', async () => {
  const page = await start()
  let more: ReadableStreamDefaultController<Uint8Array>
  // `start` runs inside the constructor, so `more` is set before the first use below.
  const body = new ReadableStream<Uint8Array>({ start: (control) => void (more = control) })
  answer(body, { headers: { 'content-length': '6' } })
  page.download(file)
  more!.enqueue(new Uint8Array(3))
  await vi.waitFor(() => expect(page.state()).toMatchObject({ downloadStatus: 'DOWNLOADING', percentage: 50 }))
  // The first transfer is still in `running`, so this call returns at once; the single click and
  // the single fetch below depend on it.
  page.download(file)
  more!.enqueue(new Uint8Array(3))
  more!.close()
  await vi.waitFor(() => expect(page.state()?.downloadStatus).toBe('DOWNLOADED'))
  expect(HTMLAnchorElement.prototype.click).toHaveBeenCalledTimes(1)
  expect(vi.mocked(fetch).mock.calls.map(([url]) => url)).toEqual([CURRENT])

  // Nothing has been loaded when the 404 throws, so `fetchWhole` gives up without another attempt.
  // The error is no `TypeError`, so a notice appears and no page is opened.
  answer(null, { status: 404 })
  page.download(file)
  await vi.waitFor(() => expect(page.notices()).toBe(1))
  expect(page.state()).toMatchObject({ downloadStatus: 'NOT_DOWNLOADED', percentage: 0 })
})

test('where the line breaks in the middle, the file goes on from there', async () => {
  vi.useFakeTimers()
  const page = await start()
  const saved: Blob[] = []
  URL.createObjectURL = (blob) => `blob:${saved.push(blob as Blob)}`
  let isBroken = false
  const half = new ReadableStream<Uint8Array>({
    // The stream breaks only on the second pull, after 'abc' was read; an error raised earlier
    // would discard the queued bytes.
    pull(control) {
      if (isBroken) control.error(new TypeError('network error'))
      else control.enqueue(new TextEncoder().encode('abc'))
      isBroken = true
    },
  })
  // Status 206 makes `fetchWhole` keep the first half; with 200 it would drop it and count from
  // zero.
  const answers = [new Response(half, { headers: { 'content-length': '6' } }), new Response('def', { status: 206 })]
  const asked = vi.fn(async (_url: string, _init: RequestInit) => answers.shift()!)
  vi.stubGlobal('fetch', asked)
  page.download(file)
  // As long as the pause `AGAIN_AFTER` before the next attempt.
  await vi.advanceTimersByTimeAsync(1000)
  await vi.waitFor(() => expect(page.state()?.downloadStatus).toBe('DOWNLOADED'))
  expect(asked.mock.calls[1]![1].headers).toEqual({ Range: 'bytes=3-' })
  expect(saved.map(({ size }) => size)).toEqual([6])
  vi.useRealTimers()
})
