import { Api, type LongPostImageArg } from '../../../api'
import { getImageDimensions } from '../../../app/chat/picture'
import { FileTooLarge } from '../../../app/chat/upload'

/** The longer side of the picture that is shown until the real one is there. */
const PREVIEW = 90

/** Base64 of a small picture. */
async function previewOf(file: File): Promise<string> {
  const picture = await createImageBitmap(file)
  const scale = Math.min(1, PREVIEW / Math.max(picture.width, picture.height))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(picture.width * scale))
  canvas.height = Math.max(1, Math.round(picture.height * scale))
  canvas.getContext('2d')!.drawImage(picture, 0, 0, canvas.width, canvas.height)
  picture.close()
  return canvas.toDataURL('image/jpeg', 0.55).split('base64,')[1] ?? ''
}

/** Uploads a picture of a post. The id under which readers find it is the one that the service gives it. */
export async function uploadPostImage(file: File, onProgress: (share: number) => void): Promise<LongPostImageArg> {
  const { width, height } = await getImageDimensions(file)
  const fastThumbData = await previewOf(file)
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
