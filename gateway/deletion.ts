import { MessageDelete } from '../engine/schema/updates'
import { peerSeenBy } from './chats'
import { branchOf, isHiddenFrom, SAID_KINDS } from './confidential'
import { readContent } from './contents'
import { findGroup, type GroupRow } from './groups'
import { audienceOf, byAudience, type MessageRow, tellIn, tellUnread } from './messages'
import { readMap } from './people'
import { isFileOfAnswer, isWork } from './rights'
import type { Service } from './service'

/**
 * What goes with items that are deleted: all that was said, sent and noted under them, since nobody reaches it without them. Items under
 * them stay, as the tasks of a list do. So do the files in a task's fields, which its copies name, too.
 */
export function goingWith(service: Service, group: GroupRow, deleted: readonly MessageRow[]): MessageRow[] {
  const items = deleted.filter(({ content }) => isWork(group, readContent(content), undefined, undefined))
  const isShared = ({ ext }: MessageRow) => group.type === 'PROJECT' && isFileOfAnswer(readMap(ext))
  const below = items.flatMap((item) => branchOf(service, item, true).filter((row) => row.rid !== item.rid && !isShared(row)))
  // Once there were such notes of long posts, too.
  const posts = deleted.filter((row) => row.data_type === 'longpost')
  const notes = posts.flatMap((post) => branchOf(service, post, true).filter(({ kind }) => kind === 'service'))
  return [...new Map([...below, ...notes].map((row) => [row.rid, row])).values()]
}

export const markDeleted = ({ store }: Service, { chat, rid }: MessageRow): void =>
  void store.run("UPDATE messages SET is_deleted = 1, text = '' WHERE chat = ? AND rid = ?", chat, rid)

export const deletionOf = (key: string, rows: readonly MessageRow[]) => (reader: number) =>
  MessageDelete({
    peer: peerSeenBy(key, reader),
    rids: rows.map((row) => BigInt(row.rid)),
    dates: rows.map((row) => BigInt(row.date)),
  })

/** Tells those who could see messages of a chat that they are gone. */
export function tellDeleted(service: Service, key: string, rows: readonly MessageRow[], except?: number): void {
  for (const { people, some } of byAudience(service, rows)) {
    const others = people.filter((user) => user !== except)
    tellIn(service, key, others, deletionOf(key, some))
  }
}

/**
 * A device that hasn't loaded deleted messages takes its own person's for others', and those that were hidden from him for ones that he could
 * read, and counts them as unread no longer. The one that asks doesn't even know their dates then, and goes on counting them.
 */
export function tellCounts(service: Service, key: string, rows: readonly MessageRow[], asking: readonly number[] = []): void {
  const newest = Math.max(...rows.map((row) => row.date))
  const wrong = rows.flatMap((row) => [row.sender, ...audienceOf(service, row).filter((reader) => isHiddenFrom(service, row, reader))])
  for (const reader of new Set([...asking, ...wrong])) tellUnread(service, reader, key, newest)
}

const CLEARED = 'left under deleted items'

/** Once, comments, files and notes stayed when their item was deleted. */
export function clearLeftBehind(service: Service): void {
  const { store } = service
  if (store.get('SELECT 1 FROM meta WHERE key = ?', CLEARED)) return
  store.transaction(() => {
    const items = store.all<MessageRow>(
      `SELECT * FROM messages item WHERE is_deleted = 1 AND chat LIKE 'g%' AND kind = 'json' AND data_type NOT IN (SELECT value FROM json_each(?))
       AND EXISTS (SELECT 1 FROM messages WHERE chat = item.chat AND parent = item.rid)`,
      SAID_KINDS,
    )
    for (const key of new Set(items.map(({ chat }) => chat))) {
      const group = findGroup(service, Number(key.slice(1)))
      if (!group) continue
      const left = goingWith(
        service,
        group,
        items.filter(({ chat }) => chat === key),
      )
      for (const row of left) markDeleted(service, row)
      tellDeleted(service, key, left)
      tellCounts(service, key, left)
    }
    store.run("INSERT INTO meta (key, value) VALUES (?, 'true')", CLEARED)
  })
}
