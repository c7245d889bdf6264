import type { UiContent } from '../../../app/messages/content'
import type { UiMessage } from '../../../app/messages/message'
import { hasPictures, isAlbum, readAlbum } from '../media/album-items'

/** The words below a picture or file. */
export const captionOf = (content: UiContent): string =>
  isAlbum(content) ? readAlbum(content.data).caption : 'caption' in content ? (content.caption?.text ?? '') : ''

const ONE_EMOJI = /\p{Extended_Pictographic}/gu

/** A text of one to three emoji and nothing else. */
export function isOnlyEmoji(text: string): boolean {
  if (text.length > 6) return false
  const found = text.match(ONE_EMOJI)
  return found !== null && found.length <= 3 && found.join('') === text
}

/** What shows without a bubble around it: stickers, pictures without words, a few emoji. */
export function isBare({ content, quote }: UiMessage): boolean {
  switch (content.content) {
    case 'sticker':
      return true
    case 'photo':
    case 'video':
      return !captionOf(content) && !quote
    case 'json':
      return hasPictures(content) && !captionOf(content) && !quote
    case 'text':
      return !quote && isOnlyEmoji(content.text)
    default:
      return false
  }
}

/** The colour that a message was given, without the alpha pair that may stand first. */
export function bubbleColor({ ext }: Pick<UiMessage, 'ext'>): string | null {
  const color = typeof ext?.bc === 'string' ? ext.bc : ''
  if (/^#[\da-f]{8}$/i.test(color)) return `#${color.slice(3)}`
  return /^#[\da-f]{6}$/i.test(color) ? color : null
}
