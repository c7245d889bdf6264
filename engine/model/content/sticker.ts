/*
 * Builds sticker contents from a received message, from a sticker of a pack, or from a mere
 * picture. The last two first fill an `api.StickerMessage` and then go through `stickerContent`,
 * so the mapping of fields and the call of `remote` stand in one place.
 */
import * as api from '../../schema'
import type { FileReference } from '../file-reference'
import { type Sticker, type StickerImage, stickerImage } from '../sticker'
import { type ContentOf, makeContent, remote } from './content'

/**
 * A content made from a picture gets neither `id` nor `image256`, so readers must cope with either
 * being undefined.
 */
export interface StickerKinds {
  sticker: {
    image256: StickerImage | undefined
    image512: StickerImage | undefined
    id: number | undefined
    collectionId: number | undefined
    collectionAccessHash: bigint | undefined
  }
}

export const stickerContent = (message: api.StickerMessage): ContentOf<'sticker'> =>
  makeContent(
    'sticker',
    {
      image256: stickerImage(message.image256),
      image512: stickerImage(message.image512),
      id: message.stickerId,
      collectionId: message.stickerCollectionId,
      collectionAccessHash: message.stickerCollectionAccessHash,
    },
    remote(message),
  )

/**
 * The sticker's own id and pictures come from its record, while the pack's id and access hash
 * stand beside that record and have to be passed along.
 */
export const createStickerContent = ({ record, packId, packAccessHash }: Sticker): ContentOf<'sticker'> =>
  stickerContent(
    api.StickerMessage({
      stickerId: record.id,
      image512: record.image512,
      image256: record.image256,
      stickerCollectionId: packId,
      stickerCollectionAccessHash: packAccessHash,
    }),
  )

/** A sticker of which only its picture and pack are known. */
export const stickerFromPicture = (
  { fileLocation, fileSize }: FileReference,
  { w: width, h: height }: { w: number; h: number },
  packId: number | undefined,
  packAccessHash: bigint | undefined,
): ContentOf<'sticker'> =>
  stickerContent(
    api.StickerMessage({
      image512: api.ImageLocation({ fileLocation, width, height, fileSize }),
      stickerCollectionId: packId,
      stickerCollectionAccessHash: packAccessHash,
    }),
  )
