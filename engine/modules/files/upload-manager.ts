import { type FileReference, fileReference } from '../../model/file-reference'
import type { LocalFiles } from '../../runtime/files'
import { asError, logDebug, logError, logWarning } from '../../runtime/log'
import type { Clock } from '../../runtime/surroundings'
import { uploadFile, type Way } from './upload'

const TAG = 'UploadManager'
const PROGRESS_EVERY_MS = 1000
/** In bytes. Beside a larger file others go on: a film would keep back photos and voice notes for minutes. */
const LARGE = 10 * 2 ** 20

/** What whoever asked for an upload is sent at its end. */
export type UploadResult =
  | { readonly type: 'UploadCompleted'; readonly rid: bigint; readonly file: FileReference }
  | { readonly type: 'UploadFailed'; readonly rid: bigint }

/** An actor that takes these among its messages will do. */
export interface UploadRequester {
  send(result: UploadResult): void
}

/** Follows one upload. Calls come on a later turn. */
export interface UploadCallback {
  onNotUploading(): void
  onUploading(progress: number): void
  onUploaded(file: FileReference): void
}

interface Upload {
  readonly rid: bigint
  readonly descriptor: string
  readonly fileName: string
  readonly isLarge: boolean
  readonly requester: UploadRequester | null
  /** Paused or failed: the queue passes it by. */
  stopped: boolean
  progress: number
  /** Ends the upload while it runs. */
  task: AbortController | null
}

export interface UploadManagerContext extends Omit<Way, 'log'> {
  readonly files: LocalFiles
  readonly clock: Pick<Clock, 'steady'>
  soon(run: () => void): void
  readonly isLogging: boolean
  onUploaded(file: FileReference, descriptor: string): void
}

/** The uploads in the order in which they were asked for. One runs at a time, and beside a large one another that isn't. */
export class UploadManager {
  private queue: Upload[] = []
  private readonly done = new Set<bigint>()
  private readonly callbacks = new Map<bigint, UploadCallback[]>()

  constructor(private readonly context: UploadManagerContext) {}

  /** Asked for once more, an upload starts anew. */
  start(rid: bigint, descriptor: string, fileName: string, requester: UploadRequester | null): void {
    this.log(`Starting upload #${rid} with descriptor ${descriptor}`)
    const before = this.find(rid)
    if (before) this.remove(before)
    const isLarge = (this.context.files.lookup(descriptor)?.file.size ?? 0) > LARGE
    this.queue.push({ rid, descriptor, fileName, isLarge, requester, stopped: false, progress: 0, task: null })
    this.checkQueue()
  }

  /** The requester isn't told. */
  cancel(rid: bigint): void {
    this.log(`Stopping upload #${rid}`)
    const upload = this.find(rid)
    if (upload) {
      this.remove(upload)
      this.context.files.forget(upload.descriptor)
      this.tell(rid, (callback) => callback.onNotUploading())
    }
    this.checkQueue()
  }

  /** The next one in line doesn't start for it. */
  pause(rid: bigint): void {
    const upload = this.find(rid)
    if (!upload) return
    this.end(upload)
    upload.stopped = true
    this.tell(rid, (callback) => callback.onNotUploading())
  }

  /** From the first block on: the service may have dropped what it had. */
  resume(rid: bigint): void {
    const upload = this.find(rid)
    if (!upload || upload.task) return
    upload.stopped = false
    upload.progress = 0
    this.tell(rid, (callback) => callback.onUploading(0))
    this.checkQueue()
  }

  /** Tells the present state first. */
  bind(rid: bigint, callback: UploadCallback): void {
    this.log(`Bind upload #${rid}`)
    const upload = this.find(rid)
    if (upload && !upload.stopped) this.later(() => callback.onUploading(upload.progress))
    else if (upload || !this.done.has(rid)) this.later(() => callback.onNotUploading())
    this.callbacks.set(rid, [...(this.callbacks.get(rid) ?? []), callback])
  }

  unbind(rid: bigint, callback: UploadCallback): void {
    const left = (this.callbacks.get(rid) ?? []).filter((other) => other !== callback)
    if (left.length > 0) this.callbacks.set(rid, left)
    else this.callbacks.delete(rid)
  }

  private find(rid: bigint): Upload | undefined {
    return this.queue.find((upload) => upload.rid === rid)
  }

  private remove(upload: Upload): void {
    this.end(upload)
    this.queue = this.queue.filter((other) => other !== upload)
  }

  private end(upload: Upload): void {
    upload.task?.abort()
    upload.task = null
  }

  private checkQueue(): void {
    const running = this.queue.filter(({ task }) => task)
    if (running.some(({ isLarge }) => !isLarge)) return
    const next = this.queue.find(({ stopped, task, isLarge }) => !stopped && !task && !(isLarge && running.length > 0))
    if (!next) return
    void this.run(next)
    this.checkQueue()
  }

  private async run(upload: Upload): Promise<void> {
    const { rid, descriptor, fileName, requester } = upload
    const task = new AbortController()
    upload.task = task
    const report = this.progressOf(upload, task)
    let file: FileReference | null = null
    try {
      const local = this.context.files.lookup(descriptor)?.file
      if (!local) throw new Error('The file is no longer at hand')
      const way = { ...this.context, log: (text: string) => this.log(`#${rid}: ${text}`) }
      const { fileId, accessHash } = await uploadFile(way, local, fileName, task.signal, report)
      file = fileReference(fileId, accessHash, fileName, local.size)
    } catch (failure) {
      if (upload.task === task) logWarning(TAG, `Upload #${rid} failed: ${asError(failure).message}`)
    }
    // Stopped meanwhile, and perhaps started again.
    if (upload.task !== task) return
    this.end(upload)
    this.log(`Upload #${rid} ${file ? 'complete' : 'error'}`)
    if (file) {
      const uploaded = file
      this.remove(upload)
      this.context.files.forget(descriptor)
      this.done.add(rid)
      this.context.onUploaded(uploaded, descriptor)
      this.tell(rid, (callback) => callback.onUploaded(uploaded))
      requester?.send({ type: 'UploadCompleted', rid, file: uploaded })
    } else {
      upload.stopped = true
      this.tell(rid, (callback) => callback.onNotUploading())
      requester?.send({ type: 'UploadFailed', rid })
    }
    this.checkQueue()
  }

  /** Passes progress on once a second; the last value is never held back for longer. */
  private progressOf(upload: Upload, task: AbortController): (progress: number) => void {
    const { clock } = this.context
    let lastTime = Number.NEGATIVE_INFINITY
    let isWaiting = false
    const tell = () => {
      isWaiting = false
      if (upload.task !== task) return
      lastTime = clock.steady()
      const { progress } = upload
      this.log(`Upload #${upload.rid} progress ${progress}`)
      this.tell(upload.rid, (callback) => callback.onUploading(progress))
    }
    return (progress) => {
      if (upload.task !== task) return
      upload.progress = progress
      if (isWaiting) return
      const wait = lastTime + PROGRESS_EVERY_MS - clock.steady()
      if (wait <= 0) return tell()
      isWaiting = true
      this.context.after(wait, tell)
    }
  }

  private tell(rid: bigint, what: (callback: UploadCallback) => void): void {
    for (const callback of this.callbacks.get(rid) ?? []) this.later(() => what(callback))
  }

  private later(run: () => void): void {
    this.context.soon(() => {
      try {
        run()
      } catch (failure) {
        logError(TAG, failure)
      }
    })
  }

  private log(text: string): void {
    if (this.context.isLogging) logDebug(TAG, text)
  }
}
