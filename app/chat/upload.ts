import { Api, type JsFileReference } from '../../api'
import type { UiPeer } from '../peers/peer'
import { dropProgress, updateProgress } from './transfers'
import { noteUpload } from './unkept-uploads'

/** The service takes no file of this size. */
export class FileTooLarge extends Error {}

export interface Upload {
  /** Also the name of its progress. */
  id: string
  done: Promise<JsFileReference>
  cancel(): void
}

/** Uploads a file that an item will name. `done` rejects when the service refuses the file, or after a cancel. */
export function upload(peer: UiPeer, file: File): Upload {
  const id = Api.createRandomId()
  let fail: (error: Error) => void = () => {}
  const done = new Promise<JsFileReference>((resolve, reject) => {
    fail = reject
    updateProgress(id, { percentage: 0 })
    noteUpload(id, file, 'Uploading')
    let idle = 0
    const code = Api.uploadFile(id, file, (_, progress) => {
      if (progress.state === 'Uploading') updateProgress(id, { percentage: progress.progress * 100 })
      else if (progress.state === 'Uploaded')
        resolve({ fileId: progress.fileId, accessHash: progress.accessHash, fileName: file.name, fileSize: file.size })
      // The first time it hasn't begun yet, the second time it has come to an end without success.
      else if (++idle > 1) {
        noteUpload(id, file, 'NotUploading')
        reject(new Error('The file could not be uploaded'))
      }
    })
    if (code === 1) reject(new FileTooLarge())
  }).finally(() => {
    dropProgress(id)
    noteUpload(id, file, 'Uploaded')
  })
  return {
    id,
    done,
    cancel() {
      Api.stopUpload(peer, id)
      fail(new Error('CANCELLED'))
    },
  }
}
