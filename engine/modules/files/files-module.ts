import type { FileReference } from '../../model/file-reference'
import { LocalFiles } from '../../runtime/files'
import { CoreModule } from '../container/core-module'
import type { Modules } from '../container/modules'
import { FileUrlLoader } from './file-url-loader'
import { type UploadCallback, UploadManager, type UploadRequester } from './upload-manager'

const TIDY_AFTER_MS = 30_000

/** What an upload's size is announced with. */
const LARGEST = 2 ** 31 - 1

/** Brings files to the service, and tells where they can be loaded from. */
export class FilesModule extends CoreModule {
  /** What the user has picked since the program started; uploads name it by its address here. */
  readonly local: LocalFiles
  readonly urls: FileUrlLoader
  private readonly uploads: UploadManager
  /** Own files that need no way back from the service. As their addresses, these last as long as the program runs. */
  private readonly downloaded = new Map<bigint, string>()

  constructor(modules: Modules) {
    super(modules)
    const { surroundings, provider, platform, system, configuration } = modules
    const { clock, timers } = surroundings
    const after = (ms: number, run: () => void) => system.after(ms, run)
    this.local = new LocalFiles(surroundings.random)
    this.urls = new FileUrlLoader({ provider, clock, after, request: (call) => this.request(call) })
    this.uploads = new UploadManager({
      files: this.local,
      clock,
      after,
      soon: (run) => timers.soon(run),
      fetch: (...request) => platform.fetch(...request),
      request: (call, signal) => this.request(call, 0, signal),
      isLogging: configuration.uploadLogging,
      onUploaded: (file: FileReference, descriptor) => this.downloaded.set(file.fileLocation.fileId, descriptor),
    })
  }

  override run(): void {
    // The start has more urgent things to do.
    this.modules.system.after(TIDY_AFTER_MS, () => this.urls.removeExpired())
  }

  /** Whether the service takes a file of this size. Not before it has told its limits. */
  accepts(size: number): boolean {
    const { brandConfig } = this.modules
    return brandConfig !== null && size <= LARGEST && (brandConfig.maxFileSize === null || BigInt(size) <= brandConfig.maxFileSize)
  }

  /** The requester is sent an `UploadResult`; nothing when the upload is cancelled. */
  requestUpload(rid: bigint, descriptor: string, fileName: string, requester: UploadRequester | null): void {
    this.uploads.start(rid, descriptor, fileName, requester)
  }
  requestAvatarUpload(rid: bigint, descriptor: string, requester: UploadRequester | null): void {
    this.uploads.start(rid, descriptor, 'avatar.jpg', requester)
  }
  cancelUpload(rid: bigint): void {
    this.uploads.cancel(rid)
  }
  pauseUpload(rid: bigint): void {
    this.uploads.pause(rid)
  }
  resumeUpload(rid: bigint): void {
    this.uploads.resume(rid)
  }
  bindUpload(rid: bigint, callback: UploadCallback): void {
    this.uploads.bind(rid, callback)
  }
  unbindUpload(rid: bigint, callback: UploadCallback): void {
    this.uploads.unbind(rid, callback)
  }

  /** The local address of a file that this program has uploaded. */
  getDownloadedDescriptor(fileId: bigint): string | null {
    return this.downloaded.get(fileId) ?? null
  }
}
