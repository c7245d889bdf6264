import { getFileUrlAnswer, getFileUrlBuilderAnswer } from './chosen-numbers'
import { bytes, i32, i64, list, of, rpc, str } from './codec'
import { FileLocation, FileUrlDescription, UserOutPeer } from './structs'

export const GetFileUrls = rpc(2573, 'GetFileUrls', { files: list(of(1, FileLocation).as('hidden')) }, 2574, {
  fileUrls: list(of(1, FileUrlDescription)),
})
export const GetFileUrl = rpc(77, 'GetFileUrl', { file: of(1, FileLocation) }, 78, getFileUrlAnswer)
export const GetFileUrlBuilder = rpc(2579, 'GetFileUrlBuilder', { values: list(str(1).as('hidden')) }, 2580, getFileUrlBuilderAnswer)
export const GetFileUploadUrl = rpc(97, 'GetFileUploadUrl', { expectedSize: i32(1) }, 121, { url: str(1), uploadKey: bytes(2) })
export const GetFileUploadPartUrl = rpc(
  142,
  'GetFileUploadPartUrl',
  { partNumber: i32(1).as('hidden'), partSize: i32(2).as('hidden'), uploadKey: bytes(3).as('digest') },
  141,
  { url: str(1) },
)
export const CommitFileUpload = rpc(
  122,
  'CommitFileUpload',
  { uploadKey: bytes(1).as('hidden'), fileName: str(2).as('hidden'), finalSize: i32(3).opt.as('hidden') },
  138,
  { fileLocation: of(1, FileLocation) },
)
export const UploadSharedBlob = rpc(
  2660,
  'UploadSharedBlob',
  { destPeer: of(1, UserOutPeer), bucket: str(2), blob: bytes(3), randomId: i64(4) },
  2661,
  { objectId: i32(1) },
)
export const DownloadSharedBlob = rpc(
  2662,
  'DownloadSharedBlob',
  { destPeer: of(1, UserOutPeer), bucket: str(2), objectId: i32(3) },
  2663,
  { blob: bytes(1) },
)
