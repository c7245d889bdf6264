import type { Base64Text, LongArg, LongText } from './values'

export interface JsStickerPack {
  id: number
  name: string
  accessHash: LongText
  stickers: readonly JsSticker[]
}

export interface JsSticker {
  id: number
  /** Null until the address is known, then delivered with a later value. */
  url: string | null
  /** The sticker's stored record: what sending it needs. */
  content: Base64Text
}

export interface StickerArg {
  content: Base64Text
  packAccessHash: LongArg
  packId: number
}
