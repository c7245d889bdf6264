/*
 * Turns the avatar record of the schema into a model with up to three images, and carries it to
 * storage and to JSON. makeAvatar is the one place where the images are derived, for records that
 * have just arrived as well as for stored ones. The model keeps its record, because that is what
 * gets stored; the JSON form has just the images.
 */
import * as api from '../schema'
import { i32, type Of, of, struct } from '../schema/codec'
import { type FileReference, fileReferenceJson, sameFile } from './file-reference'
import { MARKER, unwrapMarked } from './wrapped'

export interface AvatarImage {
  readonly width: number
  readonly height: number
  readonly fileReference: FileReference
}

/** The picture of a user or group, in up to three sizes. */
export interface Avatar {
  /**
   * The source of the three images below. storeAvatar writes this alone, so an image changed
   * without its record would be lost on restoring.
   */
  readonly record: api.Avatar
  readonly smallImage: AvatarImage | undefined
  readonly largeImage: AvatarImage | undefined
  readonly fullImage: AvatarImage | undefined
}

/**
 * The file reference takes the location and size from the record and a fixed name. A missing size
 * stays undefined.
 */
const image = (record: api.AvatarImage | undefined): AvatarImage | undefined =>
  record && {
    width: record.width,
    height: record.height,
    fileReference: { fileLocation: record.fileLocation, fileName: 'avatar.jpg', fileSize: record.fileSize },
  }

export const makeAvatar = (record: api.Avatar): Avatar => ({
  record,
  smallImage: image(record.smallImage),
  largeImage: image(record.largeImage),
  fullImage: image(record.fullImage),
})
export const avatarFromApi = (record: api.Avatar | undefined): Avatar | undefined => record && makeAvatar(record)

/**
 * Two missing images are the same. If one is missing, undefined meets a number and the answer is
 * false before the files are compared.
 */
const sameImage = (one: AvatarImage | undefined, other: AvatarImage | undefined): boolean =>
  one?.width === other?.width && one?.height === other?.height && sameFile(one?.fileReference, other?.fileReference)

/**
 * The first comparison also covers two missing avatars. After it, the images decide; a difference
 * elsewhere in the records doesn't count.
 */
export const sameAvatar = (one: Avatar | undefined, other: Avatar | undefined): boolean =>
  one === other ||
  (one !== undefined &&
    other !== undefined &&
    sameImage(one.smallImage, other.smallImage) &&
    sameImage(one.largeImage, other.largeImage) &&
    sameImage(one.fullImage, other.fullImage))

/** Whether one of its pictures is among these files. */
export const avatarUses = (avatar: Avatar | undefined, fileIds: ReadonlySet<bigint>): boolean =>
  avatar !== undefined &&
  [avatar.smallImage, avatar.fullImage, avatar.largeImage].some((one) => one && fileIds.has(one.fileReference.fileLocation.fileId))

export const StoredAvatar = struct('Avatar', { marker: i32(5).opt, record: of(10, api.Avatar).opt })
type StoredAvatar = Of<typeof StoredAvatar>
/**
 * An avatar that is missing is stored as undefined, not as an empty record.
 */
export const storeAvatar = (avatar: Avatar | undefined): StoredAvatar | undefined =>
  avatar && StoredAvatar({ marker: MARKER, record: avatar.record })
/**
 * The images aren't stored but built anew from the record that unwrapMarked hands back.
 */
export const restoreAvatar = (stored: StoredAvatar | undefined): Avatar | undefined =>
  stored && makeAvatar(unwrapMarked(stored.marker, stored.record))

/**
 * unmappedObjects is a constant null here, part of the form that readers of this JSON get.
 */
const imageJson = (one: AvatarImage | undefined): object | undefined =>
  one && { width: one.width, height: one.height, fileReference: fileReferenceJson(one.fileReference), unmappedObjects: null }
export const avatarJson = (avatar: Avatar): object => ({
  smallImage: imageJson(avatar.smallImage),
  largeImage: imageJson(avatar.largeImage),
  fullImage: imageJson(avatar.fullImage),
  unmappedObjects: null,
})
