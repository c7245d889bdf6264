import { Api, type JsExt, type LongPostImageArg, type QuoteArg, type StickerArg, type UploadCallback, type VideoThumb } from '../../api'
import type { UiPeer } from '../peers/peer'

// The operations of `Api` take these by place, and in another order each. Nobody else needs to know it.

/** Where a message goes, and what goes with it whatever it holds. */
export interface Sending {
  peer: UiPeer
  /** The item that it is written under. */
  parentId?: string | null
  isPublic?: boolean | null
  /** The other side of a discussion between two. */
  receiver?: string | null
  ext?: readonly JsExt[]
  quote?: QuoteArg | null
}

export interface Attachment {
  kind: 'document' | 'photo' | 'clipboard' | 'animation' | 'video' | 'voice'
  file: File
  caption?: string
  /** Of a video or recording, in seconds. */
  duration?: number
  width?: number
  height?: number
  thumbnail?: VideoThumb | null
}

export interface LongPost {
  title: string
  /** HTML. */
  body: string
  source: string
  sourceLink: string
  summary: string
  images: readonly LongPostImageArg[]
}

export const sendText = ({ peer, quote, parentId, ext, isPublic, receiver }: Sending, text: string): void =>
  Api.sendTextMessage(peer, text, quote, parentId, ext, isPublic, receiver)

export const sendSticker = ({ peer, parentId, ext, isPublic, receiver, quote }: Sending, sticker: StickerArg): void =>
  Api.sendSticker(peer, sticker, parentId, ext, isPublic, receiver, quote)

export const sendLongPost = (
  { peer, parentId, ext, isPublic, receiver, quote }: Sending,
  { title, body, source, sourceLink, summary, images }: LongPost,
): void => Api.sendLongPost(peer, title, body, source, sourceLink, summary, images, parentId, ext, isPublic, receiver, quote)

/** False when the service takes no file of this size. */
export function sendFile(
  { peer, parentId, ext, isPublic, receiver, quote }: Sending,
  { kind, file, caption, duration = 0, width, height, thumbnail }: Attachment,
  /** Both of documents; of videos the progress alone. */
  { rid, onProgress }: { rid?: string; onProgress?: UploadCallback } = {},
): boolean {
  const send = () => {
    switch (kind) {
      case 'photo':
        return Api.sendPhotoMessage(peer, file, caption, parentId, quote, isPublic, receiver, ext)
      case 'clipboard':
        return Api.sendClipboardPhotoMessage(peer, file, caption, parentId, quote, ext, isPublic, receiver)
      case 'animation':
        return Api.sendAnimationMessage(peer, file, caption, parentId, quote, ext, isPublic, receiver)
      case 'voice':
        return Api.sendVoiceMessage(peer, Math.round(duration * 1000), file, caption, parentId, quote, ext, isPublic, receiver)
      case 'video':
        return Api.sendVideoMessage(
          peer,
          duration,
          file,
          caption,
          parentId,
          ext,
          onProgress,
          thumbnail,
          quote,
          isPublic,
          receiver,
          width,
          height,
        )
      case 'document':
        return Api.sendFileMessage(peer, file, caption, parentId, ext, onProgress, isPublic, rid, quote, receiver)
    }
  }
  return send() !== 1
}
