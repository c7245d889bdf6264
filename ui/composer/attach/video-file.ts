import type { VideoThumb } from '../../../api'

interface VideoFacts {
  /** In seconds; 0 when the browser can't tell. */
  duration: number
  width?: number
  height?: number
  thumbnail: VideoThumb | null
}

/** The longer side of the small picture that is shown until the video is loaded. */
const LONGEST = 90
const READ_WITHIN = 15_000

export function thumbnailSize(width: number, height: number): { w: number; h: number } {
  const scale = Math.min(1, LONGEST / Math.max(width, height))
  return { w: Math.round(width * scale), h: Math.round(height * scale) }
}

/** Length, size and a small picture of a video. One that the browser can't play is sent without them. */
export async function readVideo(file: Blob): Promise<VideoFacts> {
  const video = document.createElement('video')
  const address = URL.createObjectURL(file)
  const giveUp = AbortSignal.timeout(READ_WITHIN)
  const heard = (event: string) =>
    new Promise<void>((resolve, reject) => {
      video.addEventListener(event, () => resolve(), { once: true })
      video.addEventListener('error', () => reject(new Error('The video is unreadable')), { once: true })
      giveUp.addEventListener('abort', () => reject(new Error('The video took too long to read')), { once: true })
    })
  let duration = 0
  try {
    Object.assign(video, { muted: true, playsInline: true, preload: 'auto', src: address })
    await heard('loadeddata')
    const { videoWidth: width, videoHeight: height } = video
    duration = Number.isFinite(video.duration) ? video.duration : 0
    const sought = heard('seeked')
    video.currentTime = Math.min(1, duration / 4)
    await sought
    return { duration, width, height, thumbnail: width && height ? draw(video, thumbnailSize(width, height)) : null }
  } catch (error) {
    console.warn('A video is sent without its preview', error)
    return { duration, thumbnail: null }
  } finally {
    video.removeAttribute('src')
    URL.revokeObjectURL(address)
  }
}

function draw(video: HTMLVideoElement, { w, h }: { w: number; h: number }): VideoThumb {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width: w, height: h })
  const context = canvas.getContext('2d')!
  context.fillRect(0, 0, w, h)
  context.drawImage(video, 0, 0, w, h)
  return { w, h, thumb: canvas.toDataURL('image/jpeg', 0.55).split('base64,')[1] ?? '' }
}
