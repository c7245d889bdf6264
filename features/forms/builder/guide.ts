import { upload } from '../../../app/chat/upload'
import type { UiPeer } from '../../../app/peers/peer'
import { readVideo } from '../../../ui/composer/attach/video-file'

const PREVIEW = 200

async function readPicture(file: File) {
  const picture = await createImageBitmap(file)
  const { width, height } = picture
  const scale = Math.min(1, PREVIEW / Math.max(width, height))
  const small = { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
  const canvas = document.createElement('canvas')
  Object.assign(canvas, small)
  canvas.getContext('2d')!.drawImage(picture, 0, 0, small.width, small.height)
  picture.close()
  const thumb = canvas.toDataURL('image/jpeg', 0.6).split('base64,')[1] ?? ''
  return { width, height, fastThumb: thumb, fastThumbWidth: small.width, fastThumbHeight: small.height }
}

async function readFilm(file: File) {
  const { width, height, duration, thumbnail } = await readVideo(file)
  return {
    ...(width && height && { width, height }),
    duration: Math.round(duration),
    ...(thumbnail && { fastThumb: thumbnail.thumb, fastThumbWidth: thumbnail.w, fastThumbHeight: thumbnail.h }),
  }
}

/** Uploads a picture or video that explains a form, and gives what the form keeps of it. */
export function uploadGuide(peer: UiPeer, file: File, isVideo: boolean): { id: string; done: Promise<string> } {
  const facts = isVideo ? readFilm(file) : readPicture(file)
  facts.catch(() => {})
  const { id, done } = upload(peer, file)
  return {
    id,
    done: done.then(async ({ fileId, accessHash, fileName, fileSize }) =>
      JSON.stringify({ id: fileId, accessHash, fileName, fileSize, ...(await facts) }),
    ),
  }
}
