import { Api } from '../../../api'
import { decodeExt, type MessageRow, type UiMessage } from '../../../app/messages/message'
import { isTalkRow } from '../../../app/messages/talk'
import { followDiscussed } from '../../../app/messages/threads'
import { useStore } from '../../../app/state'
import type { Outline } from './entries'

/** A message under an item that the own user has not seen. */
export interface Talk {
  item: string
  student: number | undefined
}

/** Whose talk with the teachers a message is part of: who wrote it, or whom a teacher answers. Undefined where everybody may read it. */
export const studentOf = (ext: UiMessage['ext'], writer: number): number | undefined =>
  ext?.['is-public'] === 'true' ? undefined : Number(ext?.['receiver-id']) || writer

export interface Unseen {
  all: number
  /** By item, and by section for all items in it. */
  byEntry: ReadonlyMap<string, number>
}

/** What somebody else said and the own user has not seen. */
export const unseenTalk = (row: MessageRow, ownId: number): Talk | undefined =>
  row.parentId && !row.isSeenByMe && row.senderUid !== ownId && isTalkRow(row)
    ? { item: row.parentId, student: studentOf(decodeExt(row.ext), row.senderUid) }
    : undefined

export function countUnseen(talk: readonly Talk[], { byRid }: Outline): Unseen {
  const byEntry = new Map<string, number>()
  const add = (rid: string) => byEntry.set(rid, (byEntry.get(rid) ?? 0) + 1)
  let all = 0
  for (const { item } of talk) {
    const entry = byRid.get(item)
    if (!entry) continue
    all++
    add(item)
    if (entry.sectionId) add(entry.sectionId)
  }
  return { all, byEntry }
}

const talks = followDiscussed<Talk, readonly Talk[]>(
  (row) => unseenTalk(row, Api.getUid()),
  (talk) => talk,
  [],
)

export const useUnseenTalk = (peerKey: string): readonly Talk[] => useStore(talks(peerKey))
