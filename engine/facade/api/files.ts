/*
 * Starts, steers and looks up file transfers. An upload first settles its id, then has its
 * progress followed under that id, and only then picks the file and requests the upload; pausing
 * and resuming name the transfer by rid.
 */
import type { FileOperations } from '../../../api'
import { fromJsPeer, long, optionalLong } from '../../plain/from-plain'
import { nextRandomId } from '../../runtime/random'
import type { Core } from '../core'
import { account } from '../request'

export function fileOperations({ modules, run, files }: Core): FileOperations {
  const upload: FileOperations['uploadFile'] = (rid, file, onProgress) => {
    // The caller's rid wins; a random one is drawn only when none is given.
    const id = optionalLong(rid) ?? nextRandomId(modules.surroundings.random)
    account(modules)
    files.follow(id, onProgress)
    return files.pick(file, 'file', ({ fileName, fileDescriptor }) => modules.files.requestUpload(id, fileDescriptor, fileName, null))
  }
  return {
    prepareFile: (file, isPicture) => run('prepareFile', () => files.prepare(file, isPicture)),
    getWaitingFile: (rid) => run('getWaitingFile', ({ messages }) => messages.findFile(long(rid))),
    getFileUrl(fileId, accessHash) {
      const [id, hash] = [optionalLong(fileId), optionalLong(accessHash)]
      // The test is for undefined, so a parsed zero still counts as given. If either part is
      // missing the answer is a plain null and nothing is loaded.
      return id === undefined || hash === undefined ? null : run('getFileUrl', ({ files: { urls } }) => urls.load(id, hash))
    },
    uploadFile: upload,
    uploadImageLongPost: upload,
    pauseUpload: (rid) => account(modules).files.pauseUpload(long(rid)),
    resumeUpload: (rid) => account(modules).files.resumeUpload(long(rid)),
    stopUpload(peer, rid) {
      const { messages } = account(modules)
      // Deleting takes back what is on its way, and what has just arrived.
      messages.deleteMessage(fromJsPeer(peer), [long(rid)])
    },
  }
}
