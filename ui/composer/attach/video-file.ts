/*
 * Loads a video into an element that is never put on the page, seeks a little way in and takes a
 * picture there. A failure on the way is logged and answered with a null thumbnail instead of a
 * rejection.
 */
import type { VideoThumb } from '../../../api'
import { previewOf } from '../../../app/chat/picture'

interface VideoFacts {
  /** In seconds; 0 when the browser can't tell. */
  duration: number
  width?: number
  height?: number
  thumbnail: VideoThumb | null
}

const READ_WITHIN = 15_000

/** Length, size and a small picture of a video. One that the browser can't play is sent without them. */
export async function readVideo(file: Blob): Promise<VideoFacts> {
  const video = document.createElement('video')
  const address = URL.createObjectURL(file)
  // One signal serves both waits, so loading and seeking share the 15 seconds.
  const giveUp = AbortSignal.timeout(READ_WITHIN)
  const heard = (event: string) =>
    new Promise<void>((resolve, reject) => {
      video.addEventListener(event, () => resolve(), { once: true })
      video.addEventListener('error', () => reject(new Error('The video is unreadable')), { once: true })
      giveUp.addEventListener('abort', () => reject(new Error('The video took too long to read')), { once: true })
    })
  // Stands outside the try, so that a length already read survives a failed seek.
  let duration = 0
  try {
    Object.assign(video, { muted: true, playsInline: true, preload: 'auto', src: address })
    await heard('loadeddata')
    const { videoWidth: width, videoHeight: height } = video
    duration = Number.isFinite(video.duration) ? video.duration : 0
    // Listens before the seek begins, so that its event can't be missed.
    const sought = heard('seeked')
    // A video of 2 seconds is pictured at 0.5, one of 60 at 1.
    video.currentTime = Math.min(1, duration / 4)
    await sought
    return { duration, width, height, thumbnail: width && height ? previewOf(video, { width, height }) : null }
  } catch (error) {
    console.warn('A video is sent without its preview', error)
    return { duration, thumbnail: null }
  } finally {
    video.removeAttribute('src')
    URL.revokeObjectURL(address)
  }
}
