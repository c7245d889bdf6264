import { previewOf } from '../../../app/chat/picture'
import { upload } from '../../../app/chat/upload'
import type { UiPeer } from '../../../app/peers/peer'
import { readVideo } from '../../../ui/composer/attach/video-file'

/**
 * The size handed to `previewOf` for the small picture.
 */
const PREVIEW = 200

async function readPicture(file: File) {
  const picture = await createImageBitmap(file)
  const { width, height } = picture
  const { w, h, thumb } = previewOf(picture, picture, PREVIEW)
  // Frees the decoded picture. It has to come after `previewOf` has drawn from it and after the
  // size was read, since a closed bitmap reports 0 by 0.
  picture.close()
  return { width, height, fastThumb: thumb, fastThumbWidth: w, fastThumbHeight: h }
}

/**
 * Size and preview are left out when the video doesn't give them, so the stored text has no empty
 * entries.
 */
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
  // Reading starts beside the upload, not after it.
  const facts = isVideo ? readFilm(file) : readPicture(file)
  // Reading may fail long before the upload ends. This keeps that from being reported as an
  // unhandled rejection; the `await facts` below still makes `done` fail.
  facts.catch(() => {})
  const { id, done } = upload(peer, file)
  return {
    id,
    done: done.then(async ({ fileId, accessHash, fileName, fileSize }) =>
      JSON.stringify({ id: fileId, accessHash, fileName, fileSize, ...(await facts) }),
    ),
  }
}
