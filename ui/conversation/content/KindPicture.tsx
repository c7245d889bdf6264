/*
 * Finds the small picture that stands for a message's content. An embedded preview comes first,
 * then the picture of a json card, then an icon for the kind. The shadow of a preview takes the
 * average colour of the image, which is known only after it has loaded.
 */
import { useState } from 'react'
import { UiStore } from '../../../app/frame/ui'
import type { UiContent } from '../../../app/messages/content'
import { useSelected } from '../../../app/state'
import { ContactIcon, DocumentIcon, LocationPinIcon, LongPostIcon, PersonIcon, UnsupportedContentIcon, VoiceIcon } from '../../kit/icons'
import { cardOf } from './cards/cards'

/**
 * Kinds that are absent here, such as text, find no icon below and draw nothing.
 */
const ICONS = {
  document: DocumentIcon,
  voice: VoiceIcon,
  contact: ContactIcon,
  location: LocationPinIcon,
  longpost: LongPostIcon,
  user: PersonIcon,
  unsupported: UnsupportedContentIcon,
}

/** What a message holds, in the size of a line: its picture, or a sign of its kind. Nothing for what has neither. */
export function KindPicture({ content }: { content: UiContent }) {
  // Of several images in a long post the first one counts. Without a thumbnail the icon for long
  // posts is drawn.
  const thumb = content.content === 'longpost' && Object.values(content.imageMap ?? {})[0]?.fastThumbData
  const preview = thumb ? `data:image/jpeg;base64,${thumb}` : 'preview' in content ? content.preview : null
  if (preview) return <Preview src={preview} />
  if (content.content === 'json') {
    const Picture = cardOf(content)?.Picture
    return Picture ? <Picture data={content.data} /> : null
  }
  const Drawing = ICONS[content.content as keyof typeof ICONS]
  return Drawing ? <Drawing color="primary" /> : null
}

/** In daylight a picture throws a shadow of its own colour. */
function Preview({ src }: { src: string }) {
  const isNight = useSelected(UiStore, (ui) => ui.isNightModeEnabled)
  // Black serves until `onLoad` has measured the image.
  const [color, setColor] = useState('black')
  return (
    <img
      src={src}
      alt=""
      draggable={false}
      onLoad={(event) => setColor(averageColor(event.currentTarget))}
      className="size-9 rounded-md object-cover"
      style={{ boxShadow: `0 0 8px ${isNight ? 'black' : color}` }}
    />
  )
}

function averageColor(image: HTMLImageElement): string {
  const canvas = document.createElement('canvas')
  // Scaling the whole image down to one pixel lets the browser blend its colours, so no loop over
  // pixels is needed.
  canvas.width = canvas.height = 1
  const context = canvas.getContext('2d')
  if (!context) return 'black'
  context.drawImage(image, 0, 0, 1, 1)
  const [red, green, blue] = context.getImageData(0, 0, 1, 1).data
  return `rgb(${red} ${green} ${blue})`
}
