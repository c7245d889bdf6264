import { Api } from '../../../api'
import { decodeExt, type MessageRow } from '../../../app/messages/message'
import { followDiscussed } from '../../../app/messages/threads'
import { useStore } from '../../../app/state'
import type { Outline } from './entries'

/** A message under an item that the own user has not seen. */
export interface Talk {
  item: string
  sender: number
  isPublic: boolean
}

export interface Unseen {
  all: number
  /** By item, and by section for all items in it. */
  byEntry: ReadonlyMap<string, number>
}

const SERVICE = 2
const ITEM = 4

/** What others wrote and the own user has not seen; items and notices of changes are no talk. */
export const unseenTalk = (rows: readonly MessageRow[], ownId: number): Talk[] =>
  rows.flatMap(({ parentId, senderUid, isSeenByMe, message, ext }) =>
    !parentId || isSeenByMe || senderUid === ownId || message.header === SERVICE || message.header === ITEM
      ? []
      : [{ item: parentId, sender: senderUid, isPublic: decodeExt(ext)?.['is-public'] === 'true' }],
  )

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

const talks = followDiscussed<readonly Talk[]>((rows) => unseenTalk(rows, Api.getUid()), [])

export const useUnseenTalk = (peerKey: string): readonly Talk[] => useStore(talks(peerKey))
