import type { LongText } from './values'

/** A file that is on the server. */
export interface JsFileReference {
  fileId: LongText
  accessHash: LongText
  fileName: string
  fileSize: number
}

/** A picture that arrived while it has no name of its own: the clipboard's, or one scaled down. */
export type FileArg = File | Blob

/** 0: accepted, the upload is queued. 1: refused, the file is larger than the service allows. */
export type AcceptanceCode = 0 | 1

export type JsUploadProgress =
  | { rid: LongText; state: 'NotUploading' }
  /** `progress` runs from 0 to 1 and never goes back. */
  | { rid: LongText; state: 'Uploading'; progress: number }
  | { rid: LongText; state: 'Uploaded'; fileId: LongText; accessHash: LongText }

/**
 * The first argument is always the word "UploadFile"; the upload's id is the record's `rid`.
 * The first call reports "NotUploading", since the callback is bound before the upload is queued.
 */
export type UploadCallback = (name: 'UploadFile', progress: JsUploadProgress) => void

/** A small picture that is shown until the real one is there. */
export interface VideoThumb {
  w: number
  h: number
  /** Base64, with or without the beginning of a data address. */
  thumb: string
}
