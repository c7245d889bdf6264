import { Api, type LongPostImageArg } from '../../../api'
import { previewOf } from '../../../app/chat/picture'
import { FileTooLarge } from '../../../app/chat/upload'

/** Uploads a picture of a post. The id under which readers find it is the one that the service gives it. */
export async function uploadPostImage(file: File, onProgress: (share: number) => void): Promise<LongPostImageArg> {
  const picture = await createImageBitmap(file)
  const { width, height } = picture
  const { thumb: fastThumbData } = previewOf(picture, picture)
  picture.close()
  const { fileId: id, accessHash: hash } = await new Promise<{ fileId: string; accessHash: string }>((resolve, reject) => {
    let idle = 0
    const code = Api.uploadImageLongPost(Api.createRandomId(), file, (_, progress) => {
      if (progress.state === 'Uploading') onProgress(progress.progress)
      else if (progress.state === 'Uploaded') resolve(progress)
      // The first time it hasn't begun yet, the second time it has come to an end without success.
      else if (++idle > 1) reject(new Error('The picture could not be uploaded'))
    })
    if (code === 1) reject(new FileTooLarge())
  })
  onProgress(1)
  return { url: null, id, hash, name: file.name, size: String(file.size), width, height, fastThumbData }
}

/** How much of several files is there, in whole per cent. */
export function percentOf(parts: readonly { size: number; progress: number }[]): number {
  const all = parts.reduce((sum, { size }) => sum + size, 0)
  return all === 0 ? 0 : Math.round((parts.reduce((sum, { size, progress }) => sum + size * progress, 0) / all) * 100)
}
