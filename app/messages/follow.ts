import { equal, newestEvery } from '../state'
import { MessagesDB } from './database'
import type { MessageRow } from './message'

const SHOW_EVERY = 200

/**
 * Follows some messages of a conversation: those of the given ids, or all that stand under an item. They are read once; later only what
 * is written is looked at. Of each message is kept what `read` makes of it; undefined leaves it out. `show` gets all of that, by id, once
 * it is there and after each change, at most every 200 ms. Gives a function that ends it.
 */
export function followMessages<Part>(
  peerKey: string,
  which: readonly string[] | 'discussed',
  read: (row: MessageRow) => Part | undefined,
  show: (parts: ReadonlyMap<string, Part>) => void,
): () => void {
  const messages = MessagesDB(peerKey)
  const wanted = which === 'discussed' ? null : new Set(which)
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
  const take = (rid: string, row: MessageRow | null): boolean => {
    const belongs = wanted ? wanted.has(rid) : row?.parentId
    const part = row && belongs ? partOf(row) : undefined
    if (equal(part, parts.get(rid))) return false
    if (part === undefined) parts.delete(rid)
    else parts.set(rid, part)
    return true
  }
  const load = async () => {
    const rows = await (wanted ? messages.getMessages([...wanted]) : messages.getDiscussed())
    parts.clear()
    for (const row of rows) if (row) take(row.rid, row)
    tell(undefined)
  }
  const unwatch = messages.watch((written) => {
    if (written === 'all') return void load()
    let hasChanged = false
    for (const [rid, row] of written) hasChanged = take(rid, row) || hasChanged
    if (hasChanged) tell(undefined)
  })
  void load()
  return () => {
    isEnded = true
    unwatch()
  }
}
