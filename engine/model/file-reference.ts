import * as api from '../schema'
import { apiJson } from './entity-json'

/** A file that the service keeps. */
export interface FileReference {
  readonly fileLocation: api.FileLocation
  readonly fileName: string
  readonly fileSize: number
}

export const fileReference = (fileId: bigint, accessHash: bigint, fileName: string, fileSize: number): FileReference => ({
  fileLocation: api.FileLocation({ fileId, accessHash }),
  fileName,
  fileSize,
})

/** The id alone tells a file: its name and size may be told differently. */
export const sameFile = (one: FileReference | undefined, other: FileReference | undefined): boolean =>
  one?.fileLocation.fileId === other?.fileLocation.fileId

export const fileReferenceJson = ({ fileLocation, fileName, fileSize }: FileReference): object => ({
  fileSize,
  fileName,
  fileLocation: apiJson(api.FileLocation, fileLocation),
  fileId: fileLocation.fileId,
  accessHash: fileLocation.accessHash,
  unmappedObjects: null,
})
