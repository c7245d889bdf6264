import { asError, logDebug, logError, logWarning } from '../../runtime/log'
import type { KeyValueEngine } from '../../runtime/storage/key-value-engine'
import type { JsStorageProvider } from '../../runtime/storage/provider'
import { FileLocation, type FileUrlDescription, GetFileUrls } from '../../schema'
import { type Call, decode, encode, i64, ms, type Of, str, struct } from '../../schema/codec'

const TAG = 'FileUrlLoader'
const GATHER_MS = 50
const AT_ONCE = 50
/** How long the service isn't asked again for a file that it doesn't give. */
const ASK_AGAIN_MS = 60_000

/** An address is asked for anew so long before it runs out, and no more often than that, however soon it does. */
const RENEW_BEFORE_MS = 2 * 60_000
const RENEW_EVERY_MS = 30 * 60_000

const FileUrl = struct('FileUrl', { fileId: i64(1), url: str(2), expiry: ms(3), asked: ms(4).opt })
type FileUrl = Of<typeof FileUrl>

/** Both times are by this device's clock: one that was asked for in the future is from before somebody set it right. */
const holds = ({ asked = Number.POSITIVE_INFINITY, expiry }: FileUrl, now: number): boolean => asked <= now && now < expiry

export interface FileUrlLoaderContext {
  readonly provider: JsStorageProvider
  readonly clock: { now(): number }
  after(ms: number, run: () => void): { cancel(): void }
  request<A>(call: Call<A>): Promise<A>
}

/** Anybody can name a file with a wrong key, so what became of that says nothing of the file. */
const keyOf = ({ fileId, accessHash }: Pick<FileLocation, 'fileId' | 'accessHash'>): string => `${fileId} ${accessHash}`

interface Waiting {
  readonly location: FileLocation
  readonly promise: Promise<string>
  resolve(url: string): void
  reject(failure: Error): void
}

/** Where files can be loaded from. The service tells it for a while only, so addresses are kept as long as they hold and no longer. */
export class FileUrlLoader {
  private readonly store: KeyValueEngine<FileUrl>
  /** Asked for and not yet answered, in the order of the first question. */
  private readonly waiting = new Map<string, Waiting>()
  private readonly refused = new Map<string, number>()
  /** Files whose addresses screens were given, with their keys. */
  private readonly shown = new Map<bigint, bigint>()
  private readonly listeners = new Set<(fileIds: ReadonlySet<bigint>) => void>()
  private isAsking = false
  private next: { cancel(): void } | null = null

  constructor(private readonly context: FileUrlLoaderContext) {
    this.store = context.provider.keyValueEngine('file_url_cache', {
      id: ({ fileId }) => fileId,
      encode: (record) => encode(FileUrl, record),
      decode: (bytes) => decode(FileUrl, bytes),
    })
  }

  /** The address if it is known; otherwise null, and the listeners hear when it is. */
  get(fileId: bigint, accessHash: bigint): string | null {
    const url = this.known(fileId)
    if (url !== null) this.shown.set(fileId, accessHash)
    // Failures are only logged: the screens ask again when they draw the file.
    if (url === null && !this.isRefused(keyOf({ fileId, accessHash }))) this.ask(fileId, accessHash).catch(() => {})
    return url
  }

  /** Fails when the service has no such file, or none for this user. */
  load(fileId: bigint, accessHash: bigint): Promise<string> {
    const url = this.known(fileId)
    return url === null ? this.ask(fileId, accessHash) : Promise.resolve(url)
  }

  /** Told the ids of files whose addresses have come; what it gives ends that. */
  addListener(listener: (fileIds: ReadonlySet<bigint>) => void): () => void {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  /** Screens are open all day with the addresses that they were given. What is about to run out is asked for, and the listeners hear of it. */
  renew(): void {
    const now = this.context.clock.now()
    for (const [fileId, accessHash] of this.shown) {
      const record = this.store.getValue(fileId)
      if (record && (holds(record, now + RENEW_BEFORE_MS) || now - (record.asked ?? 0) < RENEW_EVERY_MS)) continue
      this.ask(fileId, accessHash).catch(() => {})
    }
  }

  /** Forgets old addresses: storage is small. */
  removeExpired(): void {
    const now = this.context.clock.now()
    for (const record of [...this.store.values()]) if (!holds(record, now)) this.store.removeItem(record.fileId)
  }

  private known(fileId: bigint): string | null {
    const record = this.store.getValue(fileId)
    if (!record) return null
    if (holds(record, this.context.clock.now())) return record.url
    logDebug(TAG, `The address of #${fileId} has run out`)
    this.store.removeItem(fileId)
    return null
  }

  private isRefused(key: string): boolean {
    const until = this.refused.get(key)
    if (until === undefined || until > this.context.clock.now()) return until !== undefined
    this.refused.delete(key)
    return false
  }

  private ask(fileId: bigint, accessHash: bigint): Promise<string> {
    logDebug(TAG, `request: ${fileId}`)
    const location = FileLocation({ fileId, accessHash })
    const known = this.waiting.get(keyOf(location))
    if (known) return known.promise
    const { promise, resolve, reject } = withResolvers()
    this.waiting.set(keyOf(location), { location, promise, resolve, reject })
    this.gather()
    return promise
  }

  /** Files are drawn many at a time; one request does for them. */
  private gather(): void {
    this.next?.cancel()
    this.next = this.context.after(GATHER_MS, () => void this.flush())
  }

  private async flush(): Promise<void> {
    if (this.isAsking || this.waiting.size === 0) return
    this.isAsking = true
    const batch = [...this.waiting.values()].slice(0, AT_ONCE)
    for (const { location } of batch) logDebug(TAG, `api: ${location.fileId}`)
    try {
      const { fileUrls } = await this.context.request(GetFileUrls({ files: batch.map(({ location }) => location) }))
      this.take(batch, fileUrls)
    } catch (failure) {
      logWarning(TAG, `No addresses: ${asError(failure).message}`)
      this.settle(batch, ({ reject }) => reject(asError(failure)))
    }
    this.isAsking = false
    if (this.waiting.size > 0) this.gather()
  }

  private take(batch: readonly Waiting[], descriptions: readonly FileUrlDescription[]): void {
    const now = this.context.clock.now()
    const found = new Map<bigint, FileUrl>()
    for (const { fileId, url, timeout } of descriptions) {
      // An address that expires at once would be asked for again and again.
      if (isWebUrl(url)) found.set(fileId, FileUrl({ fileId, url, expiry: now + Math.max(timeout * 1000, ASK_AGAIN_MS), asked: now }))
    }
    this.store.addOrUpdateItems([...found.values()])
    this.settle(batch, ({ location, resolve, reject }) => {
      const { fileId } = location
      logDebug(TAG, `resp: ${fileId}`)
      const record = found.get(fileId)
      if (record) return resolve(record.url)
      this.refused.set(keyOf(location), now + ASK_AGAIN_MS)
      this.shown.delete(fileId)
      reject(new Error(`The service has no address for the file #${fileId}`))
    })
    if (found.size === 0) return
    const ids = new Set(found.keys())
    for (const listener of this.listeners) {
      try {
        listener(ids)
      } catch (failure) {
        logError(TAG, failure)
      }
    }
  }

  private settle(batch: readonly Waiting[], how: (waiting: Waiting) => void): void {
    for (const waiting of batch) {
      this.waiting.delete(keyOf(waiting.location))
      how(waiting)
    }
  }
}

function withResolvers() {
  let resolve = (_url: string) => {}
  let reject = (_failure: Error) => {}
  const promise = new Promise<string>((yes, no) => {
    resolve = yes
    reject = no
  })
  return { promise, resolve, reject }
}

const isWebUrl = (url: string): boolean => /^https?:\/\//i.test(url) && URL.canParse(url)

/** An address from the service goes into the page and into requests: nothing but the web will do. */
export function checkedUrl(url: string): string {
  if (!isWebUrl(url)) throw new Error('The service gave an address that is none')
  return url
}
