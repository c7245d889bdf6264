import { logDebug } from '../runtime/log'
import { fromBase64 } from '../schema/binary'

const THUMB_SIDE = 90
const THUMB_QUALITY = 0.55

/** A picture's own size, and a small copy that travels inside the message. */
export interface Picture {
  readonly width: number
  readonly height: number
  readonly thumb: { readonly w: number; readonly h: number; readonly image: Uint8Array }
}

/** Null for a file that is no picture, or none that can be read here. */
export type ReadPicture = (file: File) => Promise<Picture | null>

/** The longer side becomes 90 pixels; a smaller picture keeps its size. */
export function thumbSize(width: number, height: number): { w: number; h: number } {
  const scale = Math.min(1, THUMB_SIDE / Math.max(width, height))
  return { w: Math.max(1, Math.trunc(width * scale)), h: Math.max(1, Math.trunc(height * scale)) }
}

export const resizeImageThumb: ReadPicture = async (file) => {
  let bitmap: ImageBitmap
  try {
    bitmap = await createImageBitmap(file, { imageOrientation: 'from-image' })
  } catch {
    return null // not a picture, or a damaged one
  }
  try {
    const { width, height } = bitmap
    const { w, h } = thumbSize(width, height)
    const canvas = document.createElement('canvas')
    canvas.width = w
    canvas.height = h
    const context = canvas.getContext('2d')
    if (!context) return null
    // JPEG knows no transparency.
    context.fillStyle = 'white'
    context.fillRect(0, 0, w, h)
    context.drawImage(bitmap, 0, 0, w, h)
    const address = canvas.toDataURL('image/jpeg', THUMB_QUALITY)
    const start = address.indexOf('base64,')
    if (start < 0) {
      logDebug('JsMessenger', 'Unable to find base64')
      return null
    }
    return { width, height, thumb: { w, h, image: fromBase64(address.slice(start + 'base64,'.length)) } }
  } finally {
    bitmap.close()
  }
}
