import type { Chat } from '../../../app/chat/chat'
import type { UiMessage } from '../../../app/messages/message'
import { openModal } from '../../../app/modals'
import type { UiPeer } from '../../../app/peers/peer'
import { isAlbum, type MediaContent, readAlbum } from './album-items'

interface GalleryItem {
  media: MediaContent
  /** Absent for a picture that stands in no message; it can't be forwarded then. */
  message?: UiMessage
}

declare module '../../../app/modals' {
  interface Modals {
    /** Pictures and videos over the whole window, beginning with one of them. */
    mediaViewer: { items: readonly GalleryItem[]; at: number; peer: UiPeer | null }
  }
}

/** The pictures of a conversation in the order of its messages, albums in their own order. */
const galleryOf = (messages: readonly UiMessage[]): GalleryItem[] =>
  messages.flatMap((message): GalleryItem[] => {
    const { content } = message
    if (content.content === 'photo') return [{ media: content, message }]
    return isAlbum(content) ? readAlbum(content.data).items.map((media) => ({ media, message })) : []
  })

/** Opens the viewer at one picture of a message. A discussion pages through its own pictures, the conversation through the others. */
export function openGallery(chat: Pick<Chat, 'messages' | 'target'>, media: MediaContent, message: UiMessage | undefined): void {
  const peer = chat.target()?.peer ?? null
  const items = message ? galleryOf(chat.messages.getState().messages.filter(({ parentId }) => parentId === message.parentId)) : []
  const { fileId } = media.fileReference
  const at = items.findIndex((item) => item.message?.rid === message?.rid && item.media.fileReference.fileId === fileId)
  if (at >= 0) openModal('mediaViewer', { items, at, peer })
  else openModal('mediaViewer', { items: [{ media, ...(message && { message }) }], at: 0, peer })
}
