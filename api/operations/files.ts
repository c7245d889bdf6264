import type { AcceptanceCode, FileArg, LongArg, OptionalLong, PeerArg, UploadCallback } from '../types'

/** An id that is no number throws at once. */
export interface FileOperations {
  /**
   * Reads and copies a file that is about to be sent, once. What is sent with it then outlives the page from the first moment; otherwise a
   * page that goes at once may take the file along.
   */
  prepareFile: (file: File, isPicture: boolean) => Promise<void>
  /** The file of an own message that waits; null when there is none. */
  getWaitingFile: (rid: LongArg) => Promise<File | null>
  /** Null when an id is missing. The promise rejects with a `JsError`. */
  getFileUrl: (fileId: OptionalLong | undefined, accessHash: OptionalLong | undefined) => Promise<string | null> | null
  /** Uploads without sending a message. Without a rid the engine draws one; the progress records name it. */
  uploadFile: (rid: OptionalLong, file: FileArg, onProgress: UploadCallback | null) => AcceptanceCode
  uploadImageLongPost: (rid: OptionalLong, file: FileArg, onProgress: UploadCallback | null) => AcceptanceCode
  /** Also takes back the message that was to carry the file. */
  stopUpload: (peer: PeerArg, rid: LongArg) => void

  // ---- For other programs: no screen calls these.

  pauseUpload: (rid: LongArg) => void
  resumeUpload: (rid: LongArg) => void
}
