import { isDesktop, keepOwnFile, onHost } from '../host'
import { createStore } from '../state'
import { SharedDB } from '../storage/shared'

/** One file on its way up or down. */
export interface Transfer {
  /** 0 to 100. */
  percentage: number
  downloadStatus?: 'NOT_DOWNLOADED' | 'DOWNLOADING' | 'DOWNLOADED'
  /** Where the desktop program keeps the file. */
  path?: string
}

type TransferAction = { type: 'UPDATE'; id: string; fields: Partial<Transfer> } | { type: 'DROP'; id: string }

/** By id: that of its message for an upload, that of the file for a download. */
export const FileProgressStore = createStore<Readonly<Record<string, Transfer>>, TransferAction>({
  initial: {},
  reduce(state, action) {
    const { [action.id]: known, ...others } = state
    return action.type === 'DROP' ? others : { ...others, [action.id]: { percentage: 0, ...known, ...action.fields } }
  },
})

export const updateProgress = (id: string, fields: Partial<Transfer>): void => FileProgressStore.dispatch({ type: 'UPDATE', id, fields })
export const dropProgress = (id: string): void => FileProgressStore.dispatch({ type: 'DROP', id })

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
  keepOwnFile(file, fileId)
}
