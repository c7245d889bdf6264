// Addresses of files arrive after what needs them was shown. Here stands what shows which file.
import { avatarUses } from '../model/avatar'
import type { Message } from '../model/message'
import { type StickerPack, stickerFile } from '../model/sticker'
import type { PlainContext } from './context'

type FileIds = ReadonlySet<bigint>

/**
 * Tells whether showing this message involves one of the files, so that it can be shown anew. A
 * sender who isn't known simply has no avatar to match.
 */
export function messageUses(context: PlainContext, { senderId, content }: Message, fileIds: FileIds): boolean {
  if (avatarUses(context.user(senderId)?.user.avatar, fileIds)) return true
  // This answer is final for content with a `fastThumb`. Only a remote source has a file id to
  // compare.
  if ('fastThumb' in content) return content.source.kind === 'remote' && fileIds.has(content.source.fileReference.fileLocation.fileId)
  // The 256 image counts only when there is no 512 one.
  const image = content.kind === 'sticker' ? (content.image512 ?? content.image256) : undefined
  return image !== undefined && fileIds.has(image.reference.fileLocation.fileId)
}

export const stickersUse = (packs: readonly StickerPack[], fileIds: FileIds): boolean =>
  packs.some(({ stickers }) =>
    stickers.some((sticker) => {
      const file = stickerFile(sticker)
      return file !== undefined && fileIds.has(file.fileLocation.fileId)
    }),
  )
