import type { VideoThumb } from '../../api'
import { withoutTraces } from './traces'

/** The longer side of a photo that is sent. */
const LARGEST = 1280
/** The shorter side of what is longer than three to one, such as a picture of a whole page: its text could not be read. */
const LEAST = 426
/** The longer side of the small picture that is shown until the real one is there. */
const PREVIEW = 90

interface PictureSize {
  width: number
  height: number
}

async function decode(file: Blob): Promise<HTMLImageElement> {
  const address = URL.createObjectURL(file)
  try {
    const image = new Image()
    image.src = address
    await image.decode()
    return image
  } finally {
    URL.revokeObjectURL(address)
  }
}

/** What every browser draws, as a file input takes it. */
export const SEEN_BY_ALL = 'image/jpeg,image/png,image/webp,image/gif,image/avif,image/bmp'

/** Whether others will see a picked picture, too. */
export async function isSeenByAll(file: File): Promise<boolean> {
  try {
    if (!SEEN_BY_ALL.split(',').includes(file.type)) return false
    const picture = await createImageBitmap(file)
    picture.close()
    return true
  } catch (error) {
    console.warn('A picture can not be read', error)
    return false
  }
}

export function previewSize({ width, height }: PictureSize, longest = PREVIEW): { w: number; h: number } {
  const scale = Math.min(1, longest / Math.max(width, height))
  return { w: Math.max(1, Math.round(width * scale)), h: Math.max(1, Math.round(height * scale)) }
}

/** The small picture that is shown until the real one, or the video, is there. */
export function previewOf(source: ImageBitmap | HTMLVideoElement, size: PictureSize, longest?: number): VideoThumb {
  const { w, h } = previewSize(size, longest)
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width: w, height: h })
  canvas.getContext('2d')!.drawImage(source, 0, 0, w, h)
  return { w, h, thumb: canvas.toDataURL('image/jpeg', 0.55).split('base64,')[1] ?? '' }
}

/** The size a photo is sent in; null when it stays as it is. */
export function smallerSize({ width, height }: PictureSize): PictureSize | null {
  const scale = Math.max(LARGEST / Math.max(width, height), Math.min(1, LEAST / Math.min(width, height)))
  return scale < 1 ? { width: Math.floor(width * scale), height: Math.floor(height * scale) } : null
}

/** Not only GIF moves: the others say so in their first bytes. */
async function isAnimated(file: Blob): Promise<boolean> {
  const start = new TextDecoder('latin1').decode(await file.slice(0, 4096).arrayBuffer())
  const isWebp = start.startsWith('VP8X', 12) && (start.charCodeAt(20) & 2) > 0
  return file.type.includes('gif') || isWebp || start.includes('acTL') || start.includes('ftypavis')
}

async function drawAnew(file: Blob, image: HTMLImageElement, size: PictureSize, type = file.type): Promise<File | null> {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, size)
  canvas.getContext('2d')!.drawImage(image, 0, 0, size.width, size.height)
  const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done, type))
  return blob && new File([blob], file instanceof File ? file.name : 'photo.jpg', { type: blob.type })
}

/**
 * What is shown as a picture or film goes without the place and the device that the camera has noted in it, and looks as before. Documents
 * keep all that.
 */
export async function asSeen(file: File): Promise<File> {
  try {
    const parts = await withoutTraces(file)
    // Nothing was taken out.
    if (parts?.[0] === file) return file
    if (parts) return new File(parts, file.name, { type: file.type, lastModified: file.lastModified })
    if (await isAnimated(file)) return file
    const image = await decode(file)
    const whole = { width: image.naturalWidth, height: image.naturalHeight }
    // Some phones draw none that is as large as their photos.
    return (await drawAnew(file, image, whole, 'image/webp')) ?? (await drawAnew(file, image, smallerSize(whole) ?? whole)) ?? file
  } catch (error) {
    console.warn('A picture is sent as it is', error)
    return file
  }
}

/**
 * Scales a photo down before it is sent. An animation would stand still afterwards, so it keeps its size; so does a file that can't be read as
 * a picture: it must be sent all the same.
 */
export async function resizePhoto(file: File): Promise<File> {
  try {
    if (!(await isAnimated(file))) {
      const image = await decode(file)
      const size = smallerSize({ width: image.naturalWidth, height: image.naturalHeight })
      const small = size && (await drawAnew(file, image, size))
      if (small) return small
    }
  } catch (error) {
    console.warn('A picture keeps its size', error)
  }
  return asSeen(file)
}
