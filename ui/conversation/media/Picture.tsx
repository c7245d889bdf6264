/*
 * Draws photos and moving pictures in a MediaFrame, both through the same image element that fades
 * in once it has loaded. The address comes from useAddress: its turn is the key of the image and
 * its renew the error handler, so a new turn mounts a new element. A press on a photo opens the
 * gallery, while a press on a moving picture starts or stops it. The play mark is also used by the
 * video view.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { PreferencesStore } from '../../../app/account/preferences'
import type { UiMessage } from '../../../app/messages/message'
import { useStore } from '../../../app/state'
import { PlayIcon } from '../../kit/icons'
import { useChat } from '../chat-context'
import type { MediaContent } from './album-items'
import { MediaFrame } from './Frame'
import { openGallery } from './gallery'
import { useAddress } from './use-address'

interface PictureProps {
  content: MediaContent
  message?: UiMessage
  /** Part of an album. */
  isTile?: boolean
}

/**
 * An image that failed counts as complete too, but its natural width is 0, so it stays
 * transparent.
 */
const fadeIn = (image: HTMLImageElement) => {
  if (image.naturalWidth > 0) image.style.opacity = '1'
}

const Loaded = ({ url, name, onError }: { url: string; name: string; onError: () => void }) => (
  <img
    src={url}
    alt={name}
    draggable={false}
    decoding="async"
    ref={(image) => {
      // An image may already be complete when it is mounted, so it is checked here and not only in
      // onLoad.
      if (image?.complete) fadeIn(image)
    }}
    onLoad={(event) => fadeIn(event.currentTarget)}
    onError={onError}
    className="absolute inset-0 size-full bg-white object-cover opacity-0 transition-opacity duration-200"
  />
)

/** A photo in its place; a press shows it large, with the others of the conversation. */
export function PhotoMessageView({ content, message, isTile }: PictureProps) {
  const intl = useIntl()
  const chat = useChat()
  const { url, turn, renew } = useAddress(content, message?.rid)
  const name = intl.formatMessage({ id: 'contentTypes.photo' })
  return (
    <MediaFrame media={content} rid={message?.rid} isTile={isTile} action={{ label: name, run: () => openGallery(chat, content, message) }}>
      {url && <Loaded key={turn} url={url} name="" onError={renew} />}
    </MediaFrame>
  )
}

/** A moving picture. Whoever has switched moving pictures off starts each with a press. */
export function AnimationMessageView({ content, message }: PictureProps) {
  const intl = useIntl()
  const isAutomatic = useStore(PreferencesStore).isAnimationAutoPlayEnabled
  // The preference gives only the first state. Changing it later neither starts nor stops a
  // picture that is already mounted.
  const [isPlaying, setPlaying] = useState(isAutomatic)
  const { url, turn, renew } = useAddress(content, message?.rid)
  return (
    <MediaFrame
      media={content}
      rid={message?.rid}
      action={{ label: intl.formatMessage({ id: 'contentTypes.animation' }), run: () => setPlaying(!isPlaying) }}
    >
      {url && isPlaying && <Loaded key={turn} url={url} name="" onError={renew} />}
      {!isPlaying && !content.isUploading && <PlayMark />}
    </MediaFrame>
  )
}

export const PlayMark = () => (
  <span className="absolute inset-0 m-auto flex size-12 items-center justify-center rounded-full bg-black/50 [--icon-color:#fff]">
    <PlayIcon className="w-7" />
  </span>
)
