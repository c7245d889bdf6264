import type { ReactNode } from 'react'
import './blur'
import { cx } from '../../kit/components/cx'
import type { MediaContent } from './album-items'
import { UploadButton } from './Ring'
import { fitMediaSize } from './size'

interface MediaFrameProps {
  media: MediaContent
  /** Of the message, once there is one: names its upload. */
  rid?: string | undefined
  /** Part of an album: as large as its place there. */
  isTile?: boolean | undefined
  /** What a press does, and how that is called. */
  action?: { label: string; run: () => void } | undefined
  children?: ReactNode
}

/** The place of a picture or video: as large as it will be, with its small preview until it is there. */
export function MediaFrame({ media, rid, isTile, action, children }: MediaFrameProps) {
  // Without a size nothing is known of the picture; a square is the least surprise.
  const size = fitMediaSize(media.w || 240, media.h || 240)
  return (
    <span
      className={cx(
        'relative block overflow-hidden bg-[#cbd5e1] dark:bg-[#31425a]',
        isTile ? 'size-full' : 'max-h-[400px] min-h-10 min-w-full max-w-full rounded-[inherit]',
      )}
      // An icon gets room for the time that stands on it, and for a finger.
      style={isTile ? undefined : { width: Math.max(96, size.width), aspectRatio: `${size.width} / ${size.height}` }}
    >
      {media.preview && (
        <img src={media.preview} alt="" draggable={false} className="absolute inset-0 size-full scale-110 object-cover blur-md" />
      )}
      {children}
      {action && (
        <button
          type="button"
          aria-label={action.label}
          onClick={action.run}
          className="absolute inset-0 size-full cursor-pointer rounded-[inherit] outline-offset-[-4px]"
        />
      )}
      {media.isUploading && rid !== undefined && (
        <UploadButton
          rid={rid}
          className="absolute inset-0 m-auto flex size-12 items-center justify-center rounded-full bg-black/50 text-white [--icon-color:#fff]"
        />
      )}
    </span>
  )
}
