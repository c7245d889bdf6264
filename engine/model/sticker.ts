/*
 * Turns the service's sticker and pack records into models, and models into bytes and back. The
 * record is kept whole and is the one thing written; a pack's id, name and stickers are derived
 * from it again by makeStickerPack. A sticker stored by itself loses its pack, so whoever decodes
 * it has to supply the pack's id and access hash.
 */
import * as api from '../schema'
import { decode, encode, of, struct } from '../schema/codec'
import { type FileReference, fileReferenceJson } from './file-reference'
import { unwrap } from './wrapped'

export interface StickerImage {
  readonly width: number
  readonly height: number
  readonly reference: FileReference
}

/**
 * Without a location the result is undefined, which stickerFile and stickerImageJson pass on. The
 * file name is the same for every sticker, so it can't tell two files apart.
 */
export const stickerImage = (location: api.ImageLocation | undefined): StickerImage | undefined =>
  location && {
    width: location.width,
    height: location.height,
    reference: { fileLocation: location.fileLocation, fileName: 'sticker.webp', fileSize: location.fileSize },
  }

export const stickerImageJson = (image: StickerImage | undefined): object | undefined =>
  image && { width: image.width, height: image.height, reference: fileReferenceJson(image.reference) }

/** A sticker, and the pack that it came from. */
export interface Sticker {
  readonly record: api.StickerDescriptor
  readonly packId: number | undefined
  readonly packAccessHash: bigint | undefined
}

/** The picture that lists of stickers show. */
export const stickerFile = (sticker: Sticker): FileReference | undefined => stickerImage(sticker.record.image256)?.reference

export interface StickerPack {
  readonly record: api.StickerCollection
  readonly id: number
  readonly accessHash: bigint
  readonly name: string
  readonly stickers: readonly Sticker[]
}

export const makeStickerPack = (record: api.StickerCollection): StickerPack => ({
  record,
  id: record.id,
  accessHash: record.accessHash,
  name: record.name,
  stickers: record.stickers.map((sticker) => ({ record: sticker, packId: record.id, packAccessHash: record.accessHash })),
})

/** Whether one of the pictures that lists of stickers show is among these files. */
export const stickersUse = (packs: readonly StickerPack[], fileIds: ReadonlySet<bigint>): boolean =>
  packs.some(({ stickers }) =>
    stickers.some((sticker) => {
      // A sticker whose record has no image256 has no file here and never matches.
      const file = stickerFile(sticker)
      return file !== undefined && fileIds.has(file.fileLocation.fileId)
    }),
  )

const StoredSticker = struct('Sticker', { record: of(10, api.StickerDescriptor).opt })
export const encodeSticker = (sticker: Sticker): Uint8Array => encode(StoredSticker, StoredSticker({ record: sticker.record }))
/**
 * Throws a CodecException when field 10 is absent. Pack details that the caller leaves out stay
 * undefined.
 */
export const decodeSticker = (bytes: Uint8Array, packId?: number, packAccessHash?: bigint): Sticker => ({
  record: unwrap(decode(StoredSticker, bytes).record),
  packId,
  packAccessHash,
})

const StoredStickerPack = struct('StickerPack', { record: of(10, api.StickerCollection).opt })
export const encodeStickerPack = (pack: StickerPack): Uint8Array => encode(StoredStickerPack, StoredStickerPack({ record: pack.record }))
/**
 * Going through makeStickerPack gives each sticker the pack's id and access hash again.
 */
export const decodeStickerPack = (bytes: Uint8Array): StickerPack => makeStickerPack(unwrap(decode(StoredStickerPack, bytes).record))
