/*
 * Hands out upload keys and part URLs, then turns a finished upload into a file location, and
 * gives download URLs for known files. A client begins an upload, asks for a URL per part, and
 * commits; both later steps find the upload by the caller and the key.
 */
import * as rpc from '../../engine/schema/files'
import { FileUrlDescription } from '../../engine/schema/structs'
import { BLOCK } from '../files'
import { on } from '../handlers'
import { type Context, refuse } from '../service'

const MOST_AT_ONCE = 200
const LONGEST_NAME = 255

const uploadOf = ({ service, me }: Context, key: Uint8Array) => service.files.uploadOf(me, key) ?? refuse('UPLOAD_NOT_FOUND', '', 404)

export const fileMethods = [
  on(rpc.GetFileUploadUrl, ({ service, me }, request) => {
    // A brand without `max_file_size` sets no upper limit.
    const limit = (JSON.parse(service.settings.brand) as { max_file_size?: number }).max_file_size ?? Number.POSITIVE_INFINITY
    if (request.expectedSize < 0 || request.expectedSize > limit) refuse('FILE_TOO_LARGE')
    return rpc.GetFileUploadUrl.answer({ url: '', uploadKey: service.files.begin(me, request.expectedSize) })
  }),
  on(rpc.GetFileUploadPartUrl, (context, request) => {
    const upload = uploadOf(context, request.uploadKey)
    // Parts count from zero and must start inside the file, so part 0 of an upload of size 0 is
    // refused, since 0 >= 0.
    if (request.partNumber < 0 || request.partNumber * BLOCK >= upload.size) refuse('PART_INVALID')
    return rpc.GetFileUploadPartUrl.answer({ url: context.service.files.partUrl(upload, request.partNumber, context.login) })
  }),
  on(rpc.CommitFileUpload, (context, request) => {
    const { files } = context.service
    const upload = uploadOf(context, request.uploadKey)
    // An upload already marked ready skips the check on its parts.
    if (!upload.is_ready && !files.isComplete(upload)) refuse('PARTS_MISSING')
    return rpc.CommitFileUpload.answer({ fileLocation: files.finish(upload, request.fileName.slice(0, LONGEST_NAME)) })
  }),
  on(rpc.GetFileUrls, ({ service: { files }, login }, request) =>
    rpc.GetFileUrls.answer({
      // A file that this user was never told of is left out, like one that isn't there.
      fileUrls: request.files.slice(0, MOST_AT_ONCE).flatMap(({ fileId, accessHash }) => {
        const file = files.find(fileId, accessHash)
        return file ? [FileUrlDescription({ fileId, ...files.url(file, login) })] : []
      }),
    }),
  ),
]
