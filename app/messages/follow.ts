import { equal, newestEvery } from '../state'
import { MessagesDB } from './database'
import type { MessageRow } from './message'

const SHOW_EVERY = 200

export interface Following {
  /** Follows these messages from now on. Only those that it didn't follow before are read. */
  want(rids: readonly string[]): void
  end(): void
}

/**
 * Follows some messages of a conversation: those of the given ids, those that stand under one item or under any, or those of its own chat since
 * a date. They are read once; later only what is written is looked at. Of each message is kept what `read` makes of it; undefined leaves it
 * out. `show` gets all of that, by id, once it is there and after each change, at most every 200 ms.
 */
export function followMessages<Part>(
  peerKey: string,
  which: readonly string[] | { under: string } | { since: number } | 'discussed',
  read: (row: MessageRow) => Part | undefined,
  show: (parts: ReadonlyMap<string, Part>) => void,
): Following {
  const messages = MessagesDB(peerKey)
  const item = typeof which === 'object' && 'under' in which ? which.under : undefined
  const since = typeof which === 'object' && 'since' in which ? which.since : undefined
  let wanted = Array.isArray(which) ? new Set<string>(which) : null
  const parts = new Map<string, Part>()
  let isEnded = false
  const tell = newestEvery(SHOW_EVERY, () => {
    if (!isEnded) show(parts)
  })

  const partOf = (row: MessageRow): Part | undefined => {
    try {
      return read(row)
    } catch (error) {
      console.warn(`What stands in message ${row.rid} could not be read`, error)
      return undefined
    }
  }
  const belongs = ({ rid, parentId, date }: MessageRow): boolean => {
    if (wanted) return wanted.has(rid)
    if (since !== undefined) return !parentId && date >= since
    return item === undefined ? !!parentId : parentId === item
  }
  const stored = (rids: readonly string[] | null): Promise<readonly (MessageRow | undefined)[]> => {
    if (rids) return messages.getMessages(rids)
    if (since !== undefined) return messages.getSince(since)
    return item === undefined ? messages.getDiscussed() : messages.getUnder(item)
  }
  const take = (rid: string, row: MessageRow | null): boolean => {
    const part = row && belongs(row) ? partOf(row) : undefined
    if (equal(part, parts.get(rid))) return false
    if (part === undefined) parts.delete(rid)
    else parts.set(rid, part)
    return true
  }
  const load = async (rids = wanted && [...wanted]) => {
    for (const row of await stored(rids)) if (row) take(row.rid, row)
    tell(undefined)
  }
  const unwatch = messages.watch((written) => {
    if (written === 'all') {
      parts.clear()
      return void load()
    }
    let hasChanged = false
    for (const [rid, row] of written) hasChanged = take(rid, row) || hasChanged
    if (hasChanged) tell(undefined)
  })
  void load()
  return {
    want(rids) {
      const added = rids.filter((rid) => !wanted?.has(rid))
      wanted = new Set(rids)
      for (const rid of [...parts.keys()]) if (!wanted.has(rid)) parts.delete(rid)
      void load(added)
    },
    end() {
      isEnded = true
      unwatch()
    },
  }
}
