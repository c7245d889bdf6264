import type { ReactNode } from 'react'
import type { UiContent } from '../../../app/messages/content'
import { Spinner } from '../../kit/components/Spinner'
import { fitMediaSize } from './size'

type Media = Extract<UiContent, { content: 'photo' | 'animation' | 'video' }>

/** The place of a picture or video: as large as it will be, with its small preview until it is there. */
export function MediaFrame({ media, children }: { media: Media; children?: ReactNode }) {
  // Without a size nothing is known of the picture; a square is the least surprise.
  const size = fitMediaSize(media.w || 240, media.h || 240)
  return (
    <span
      className="relative block max-h-[400px] min-w-full max-w-full overflow-hidden rounded-[inherit] bg-black/8 dark:bg-white/8"
      style={{ width: size.width, aspectRatio: `${size.width} / ${size.height}` }}
    >
      {media.preview && (
        <img src={media.preview} alt="" draggable={false} className="absolute inset-0 size-full scale-110 object-cover blur-md" />
      )}
      {children}
      {media.isUploading && <Spinner className="absolute inset-0 m-auto size-9 text-white drop-shadow" />}
    </span>
  )
}
