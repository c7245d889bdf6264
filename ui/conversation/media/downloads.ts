import type { JsFileReference } from '../../../api'
import { whenConnected } from '../../../app/account/online'
import { FileProgressStore, updateProgress } from '../../../app/chat/transfers'
import { openLatePage } from '../../../app/frame/late-page'
import { isDesktop, offerFile, onHost, toHost } from '../../../app/host'
import { tell } from '../../../app/notices'
import { SharedDB } from '../../../app/storage/shared'
import { addressNow } from './use-address'

/** A file as messages name it. Its transfer goes by the id of the file, so that all places that show it follow the same one. */
export interface RemoteFile {
  fileReference: JsFileReference
  fileUrl: string
  fileName: string
  fileExtension: string | null
}

const LARGE = 500_000_000

const running = new Map<string, AbortController>()

const forget = (id: string) => updateProgress(id, { downloadStatus: 'NOT_DOWNLOADED', percentage: 0 })

/** Fetches a file and puts it among the person's own; with `saveAs` the desktop program asks where. */
export function download(file: RemoteFile, saveAs = false): void {
  const id = file.fileReference.fileId
  if (isDesktop()) {
    if (!saveAs) followHost()
    const ending = file.fileExtension ? { fileExtension: file.fileExtension } : {}
    // A dialog that is cancelled isn't reported, so the row shows only downloads that need none.
    if (!saveAs) updateProgress(id, { downloadStatus: 'DOWNLOADING', percentage: 0 })
    void addressNow(file).then((url) =>
      toHost('download url', { url, id, hasCallback: !saveAs, saveAs, fileName: file.fileName, ...ending }),
    )
    return
  }
  if (running.has(id)) return
  // Such a file doesn't fit into the page's memory; the browser fetches it by itself.
  if (file.fileReference.fileSize > LARGE) return void addressNow(file).then(openLatePage)
  const control = new AbortController()
  running.set(id, control)
  updateProgress(id, { downloadStatus: 'DOWNLOADING', percentage: 0 })
  let url = file.fileUrl
  addressNow(file)
    .then((now) => fetchWhole((url = now), control.signal, (percentage) => updateProgress(id, { percentage })))
    .then((data) => {
      offerFile(file.fileName, data)
      updateProgress(id, { downloadStatus: 'DOWNLOADED', percentage: 100 })
    })
    .catch((error: unknown) => {
      if (control.signal.aborted) return
      forget(id)
      console.warn('A file could not be fetched', error)
      // A store that lets pages read nothing still serves the browser itself.
      if (error instanceof TypeError && navigator.onLine) void openLatePage(url)
      else tell('common.simpleError')
    })
    .finally(() => running.get(id) === control && running.delete(id))
}

export function stopDownload(id: string): void {
  running.get(id)?.abort()
  running.delete(id)
  if (isDesktop()) toHost('stop download url', { id })
  forget(id)
}

/** Shows a fetched file: the desktop program opens its copy, a browser the address. */
export function openFile(file: RemoteFile): void {
  const path = FileProgressStore.getState()[file.fileReference.fileId]?.path
  if (path) toHost('open file', { path })
  else void addressNow(file).then(openLatePage)
}

/** So many times in a row the line may break without having brought anything more. */
const ATTEMPTS = 5
const AGAIN_AFTER = 1000

/** Fetches a file, and goes on where the line broke. */
async function fetchWhole(url: string, signal: AbortSignal, onProgress: (percentage: number) => void): Promise<Blob> {
  let parts: Uint8Array<ArrayBuffer>[] = []
  let [loaded, total, shown] = [0, 0, 0]
  const take = async () => {
    const answer = await fetch(url, {
      signal,
      referrerPolicy: 'no-referrer',
      ...(loaded > 0 && { headers: { Range: `bytes=${loaded}-` } }),
    })
    if (!answer.ok) throw new Error(`The file's address answers ${answer.status}`)
    if (answer.status !== 206) {
      // It comes from the beginning.
      parts = []
      loaded = 0
      total = Number(answer.headers.get('x-decompressed-content-length') ?? answer.headers.get('content-length')) || 0
    }
    const reader = answer.body!.getReader()
    for (;;) {
      const { done, value } = await reader.read()
      if (done) return
      parts.push(value)
      loaded += value.length
      const percentage = total ? Math.min(99, Math.floor((100 * loaded) / total)) : 0
      if (percentage > shown) onProgress(percentage)
      shown = Math.max(shown, percentage)
    }
  }
  for (let failures = 0, before = 0; ; before = loaded) {
    try {
      await take()
      // Never a page of ours, whatever the file says it is.
      return new Blob(parts, { type: 'application/octet-stream' })
    } catch (error) {
      // Where nothing has come, the page may not read from there.
      if (signal.aborted || loaded === 0) throw error
      failures = loaded > before ? 1 : failures + 1
      if (failures > ATTEMPTS) throw new Error('The line broke too often', { cause: error })
      console.info('A file is fetched on from where the line broke', error)
    }
    await new Promise((resolve) => setTimeout(resolve, AGAIN_AFTER))
    await whenConnected()
    signal.throwIfAborted()
  }
}

let isFollowing = false

/** The desktop program tells how far its downloads are, for the whole run of the page. */
function followHost(): void {
  if (isFollowing) return
  isFollowing = true
  onHost('file download progress', ({ id, progress }) => {
    // The end is told by itself; a stopped download may still send a word.
    if (FileProgressStore.getState()[id]?.downloadStatus === 'DOWNLOADING')
      updateProgress(id, { percentage: Math.min(99, Math.floor(progress * 100)) })
  })
  onHost('file download finish', ({ id, path }) => {
    updateProgress(id, { downloadStatus: 'DOWNLOADED', percentage: 100, path })
    void digestOf(path)
      .then((digest) => digest && SharedDB.addOrUpdateFileData(id, path, digest))
      .catch(console.warn)
  })
  onHost('file download failed', ({ id }) => {
    forget(id)
    tell('common.simpleError')
  })
}

/** What the desktop program finds at a path; null when the file is gone. */
const digestOf = (path: string): Promise<string | null> =>
  new Promise((resolve) => {
    const end = onHost('digest file finished', (answer) => {
      if (answer.path !== path) return
      end()
      resolve(answer.digest)
    })
    toHost('digest file', { path })
  })

const looked = new Set<string>()

/** Finds the copy that an earlier run saved, as long as nobody changed or removed it. Once per file and run. */
export async function findSavedCopy(id: string): Promise<void> {
  if (!isDesktop() || looked.has(id)) return
  looked.add(id)
  followHost()
  const saved = await SharedDB.getFileData(id)
  if (!saved || FileProgressStore.getState()[id]) return
  if ((await digestOf(saved.path)) === saved.hash) updateProgress(id, { downloadStatus: 'DOWNLOADED', percentage: 100, path: saved.path })
  else await SharedDB.removeFileData(id)
}
