import type { AcceptanceCode, FileArg, JsUploadProgress, UploadCallback } from '../../api'
import { longText } from '../../api/exact-json'
import { LocalFastThumb, localAnimation, localDocument, localPhoto } from '../model/content/local-document'
import type { Peer } from '../model/peer'
import type { Modules } from '../modules/container/modules'
import type { UploadCallback as UploadListener } from '../modules/files/upload-manager'
import type { Extras } from '../modules/messages/messages-module'
import { asError, logDebug, logWarning } from '../runtime/log'
import { nextRandomId } from '../runtime/random'
import { TextMessage } from '../schema'
import { namedFile } from './args'
import { guarded } from './bound-value'
import type { Picture, ReadPicture } from './pictures'

const TAG = 'JsMessenger'
const ACCEPTED = 0
const TOO_LARGE = 1
/** A picture that takes longer to read goes as a document. */
const READ_WITHIN_MS = 20_000
/** A disk that takes longer, or doesn't answer, keeps no file back: its copy follows. */
const PREPARED_WITHIN_MS = 3000

/** A picked file under the address by which the engine knows it from here on. */
export interface Picked {
  readonly fileName: string
  readonly fileDescriptor: string
  readonly fileSize: number
}

export const captionOf = (text: string | null | undefined) => TextMessage({ text: text ?? '', mentions: [] })

export class Files {
  /** Files that are ready to be sent: where each lies, and what was read of those that are to be seen as pictures. */
  private readonly prepared = new WeakMap<FileArg, { readonly address: string; readonly picture: Picture | null }>()

  constructor(
    private readonly modules: Modules,
    private readonly readPicture: ReadPicture,
  ) {}

  /** Reads and copies a file ahead, for the next message that carries it. Without that both are done after it was sent. */
  async prepare(file: File, isPicture: boolean): Promise<void> {
    const { files, messages, surroundings } = this.modules
    if (!files.accepts(file.size)) return
    const address = files.local.register(file)
    // Also where it comes too late: the message would copy the file once more.
    this.prepared.set(file, { address, picture: null })
    const ready = Promise.all([isPicture ? this.read(file) : null, messages.copyFile(address, file)])
    const late = new Promise<null>((resolve) => void surroundings.timers.after(PREPARED_WITHIN_MS, () => resolve(null)))
    const done = await Promise.race([ready, late])
    if (done) this.prepared.set(file, { address, picture: done[0] })
  }

  /** Takes the file unless it is larger than the service allows. */
  pick(file: FileArg, name: string, use: (picked: Picked, file: File, picture: Picture | null) => void): AcceptanceCode {
    const { files } = this.modules
    if (!files.accepts(file.size)) return TOO_LARGE
    const picked = namedFile(file, name)
    const { address = files.local.register(picked), picture = null } = this.prepared.get(file) ?? {}
    // The copy goes with its message; another one with the same file needs its own.
    this.prepared.delete(file)
    use({ fileName: picked.name, fileDescriptor: address, fileSize: picked.size }, picked, picture)
    return ACCEPTED
  }

  /** The callback hears of the upload until it is done, first of its present state. */
  follow(rid: bigint, callback: UploadCallback | null | undefined): void {
    if (!callback) return
    const { files } = this.modules
    const tell = (state: JsUploadProgress) => guarded(callback)('UploadFile', state)
    const at = { rid: longText(rid) }
    const listener: UploadListener = {
      onNotUploading: () => tell({ ...at, state: 'NotUploading' }),
      onUploading: (progress) => tell({ ...at, state: 'Uploading', progress }),
      onUploaded: ({ fileLocation: { fileId, accessHash } }) => {
        files.unbindUpload(rid, listener)
        tell({ ...at, state: 'Uploaded', fileId: longText(fileId), accessHash: longText(accessHash) })
      },
    }
    files.bindUpload(rid, listener)
  }

  /** What can't be read as a picture goes as a document: better than not at all. */
  sendPicture(
    kind: 'photo' | 'animation',
    peer: Peer,
    file: FileArg,
    caption: string | null | undefined,
    extras: Extras,
    name?: string,
  ): AcceptanceCode {
    return this.pick(file, 'photo.jpg', (picked, whole, known) => {
      const about = { ...picked, fileName: name ?? picked.fileName, caption: captionOf(caption) }
      const { messages } = this.modules
      if (known) return void messages.sendFile(peer, toLocal(kind, about, known), extras)
      const rid = extras.rid ?? nextRandomId(this.modules.surroundings.random)
      messages.expectFile(peer, rid)
      logDebug(TAG, `Resizing ${kind}`)
      void this.read(whole).then((picture) => {
        if (picture) logDebug(TAG, kind === 'photo' ? 'Photo resized' : 'Animation resized')
        messages.sendFile(peer, toLocal(kind, about, picture), { ...extras, rid })
      })
    })
  }

  private read(file: File): ReturnType<ReadPicture> {
    const late = new Promise<null>((resolve) => this.modules.system.after(READ_WITHIN_MS, () => resolve(null)))
    const reading = this.readPicture(file).catch((failure) => {
      logWarning('Pictures', asError(failure).message)
      return null
    })
    return Promise.race([reading, late])
  }
}

function toLocal(kind: 'photo' | 'animation', about: Picked & { caption: TextMessage }, picture: Picture | null) {
  if (!picture) return localDocument(about)
  const { width: w, height: h, thumb } = picture
  return (kind === 'photo' ? localPhoto : localAnimation)({ ...about, w, h, fastThumb: LocalFastThumb(thumb) })
}
