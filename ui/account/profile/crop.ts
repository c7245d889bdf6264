/** What of a picture shows in the round window: the point in its middle, in the picture's own pixels, and how near it is. */
export interface View {
  x: number
  y: number
  /** 1: the shorter side fills the window. */
  zoom: number
}

interface Size {
  width: number
  height: number
}

export const MAX_ZOOM = 5

/** The length, in the picture's pixels, that fits across the window. */
export const across = ({ width, height }: Size, zoom: number): number => Math.min(width, height) / zoom

const between = (low: number, value: number, high: number) => Math.min(Math.max(value, low), high)

/** Holds the window inside the picture. */
export function hold(size: Size, view: View): View {
  const zoom = between(1, view.zoom, MAX_ZOOM)
  const half = across(size, zoom) / 2
  return { zoom, x: between(half, view.x, size.width - half), y: between(half, view.y, size.height - half) }
}

/** As large as the largest avatar is ever shown, on a screen with double pixels. */
const SIDE = 640

/** The square around the round window. */
export function cutOut(image: HTMLImageElement, view: View): Promise<Blob> {
  const size = { width: image.naturalWidth, height: image.naturalHeight }
  const length = across(size, view.zoom)
  const canvas = document.createElement('canvas')
  // A small picture isn't blown up: that adds bytes and no detail.
  canvas.width = canvas.height = Math.max(1, Math.min(SIDE, Math.round(length)))
  const context = canvas.getContext('2d')!
  // Photos are small as JPEG, which knows no transparency.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.imageSmoothingQuality = 'high'
  context.drawImage(image, view.x - length / 2, view.y - length / 2, length, length, 0, 0, canvas.width, canvas.height)
  return new Promise((resolve, reject) => {
    canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error('The picture could not be cut out'))), 'image/jpeg', 0.9)
  })
}
