import { useState } from 'react'
import { useIntl } from 'react-intl'
import { PreferencesStore } from '../../../app/account/preferences'
import type { UiContent } from '../../../app/messages/content'
import { useStore } from '../../../app/state'
import { PlayIcon } from '../../kit/icons'
import { MediaFrame } from './Frame'

type Photo = Extract<UiContent, { content: 'photo' | 'animation' }>

const fadeIn = (image: HTMLImageElement) => {
  image.style.opacity = '1'
}

const Loaded = ({ url, name }: { url: string; name: string }) => (
  <img
    src={url}
    alt={name}
    draggable={false}
    decoding="async"
    ref={(image) => {
      if (image?.complete) fadeIn(image)
    }}
    onLoad={(event) => fadeIn(event.currentTarget)}
    className="absolute inset-0 size-full object-cover opacity-0 transition-opacity duration-200"
  />
)

export function PhotoView({ content }: { content: Photo }) {
  const intl = useIntl()
  const name = intl.formatMessage({ id: 'contentTypes.photo' })
  if (!content.fileUrl) return <MediaFrame media={content} />
  return (
    <a href={content.fileUrl} target="_blank" rel="noopener noreferrer" className="block rounded-[inherit]">
      <MediaFrame media={content}>
        <Loaded url={content.fileUrl} name={name} />
      </MediaFrame>
    </a>
  )
}

/** A moving picture. Whoever has switched moving pictures off starts each with a press. */
export function AnimationView({ content }: { content: Photo }) {
  const intl = useIntl()
  const isAutomatic = useStore(PreferencesStore).isAnimationAutoPlayEnabled
  const [isPlaying, setPlaying] = useState(isAutomatic)
  const name = intl.formatMessage({ id: 'contentTypes.animation' })
  return (
    <button type="button" aria-label={name} onClick={() => setPlaying(!isPlaying)} className="block max-w-full rounded-[inherit]">
      <MediaFrame media={content}>
        {content.fileUrl && isPlaying && <Loaded url={content.fileUrl} name={name} />}
        {!isPlaying && <PlayMark />}
      </MediaFrame>
    </button>
  )
}

export const PlayMark = () => (
  <span className="absolute inset-0 m-auto flex size-12 items-center justify-center rounded-full bg-black/50 [--icon-color:#fff]">
    <PlayIcon className="w-7" />
  </span>
)
