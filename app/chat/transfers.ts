import { isDesktop, keepOwnFile, onHost } from '../host'
import { createValue } from '../state'
import { SharedDB } from '../storage/shared'

/** One file on its way up or down. */
export interface Transfer {
  /** 0 to 100. */
  percentage: number
  downloadStatus?: 'NOT_DOWNLOADED' | 'DOWNLOADING' | 'DOWNLOADED'
  /** Where the desktop program keeps the file. */
  path?: string
}

/** By id: that of its message for an upload, that of the file for a download. */
export const FileProgressStore = createValue<Readonly<Record<string, Transfer>>>({})

export const updateProgress = (id: string, fields: Partial<Transfer>): void =>
  FileProgressStore.change((known) => ({ ...known, [id]: { percentage: 0, ...known[id], ...fields } }))
export const dropProgress = (id: string): void => FileProgressStore.change(({ [id]: _, ...others }) => others)

let isListening = false

/** What was sent from this machine is here already: the desktop program opens it where it lies. */
export function keepAsDownloaded(file: Blob, fileId: string): void {
  if (!isDesktop() || !(file instanceof File)) return
  if (!isListening) {
    isListening = true
    onHost('own file', ({ id, path, digest }) => {
      updateProgress(id, { downloadStatus: 'DOWNLOADED', percentage: 100, path })
      SharedDB.addOrUpdateFileData(id, path, digest).catch((error) => console.warn('An own file will be downloaded next time', error))
    })
  }
  // One that was saved again since can't be read any more: what was sent is downloaded then.
  file
    .slice(0, 1)
    .arrayBuffer()
    .then(() => keepOwnFile(file, fileId))
    .catch((error) => console.info('An own file has changed since it was sent', error))
}
