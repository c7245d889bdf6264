import { LOCK, SAID, WITHHELD } from '../api/items'
import { flag } from '../api/read'
import { type JsonMessage, type MessageContentUnion, ServiceMessage, TextMessage } from '../engine/schema/structs'
import { ChatDropCache, MessageContentChanged, MessageExtChanged, ReactionsUpdate } from '../engine/schema/updates'
import { tell } from './changes'
import { peerSeenBy } from './chats'
import { type Data, itemIn, readContent, rowsIn, textOf, withFields, withOnly } from './contents'
import { type GroupRow, memberOf } from './groups'
import { contentFor, findMessage, type MessageRow, reactionsOf, tellUnread } from './messages'
import { readMap } from './people'
import type { Service } from './service'
import { listed } from './store'

// In a confidential project only administrators and those who have a part in it read a confidential task, what is said about it and who
// changed what. The others get its place on the board.

/** What others may change of a task that is hidden from them. */
export const PLACE: readonly string[] = ['_list_id', '_sort_key']
/** Where a card stands, how far the project is, and the dates that other tasks follow. */
const KEPT = new Set([
  ...PLACE,
  ...['num', 'is_confidential', '_status', 'admin_accepted', '_progress', '_weight', '_start_date', '_due_date', '_related_task_id'],
  ...['_relationship_type', '_time_relationship_type', '_time_relationship_duration', '_time_relationship_estimate'],
])
export const SAID_KINDS = listed([...SAID].flatMap((kind) => kind ?? []))
/** A discussion may have threads of its own. */
const DEEPEST = 10

const isConfidentialProject = (service: Service, key: string): boolean =>
  key[0] === 'g' &&
  service.store.get("SELECT 1 FROM groups WHERE id = ? AND type = 'PROJECT' AND text_hidden = 1", Number(key.slice(1))) !== undefined

const dataOf = (row: MessageRow): Data => {
  const content = readContent(row.content)
  return (content.$ === 'JsonMessage' && itemIn(content).data) || {}
}

const isConfidential = (task: MessageRow): boolean => textOf(dataOf(task).is_confidential) === 'true'

/** The confidential task that a message is, or to which it belongs. */
function taskOf(service: Service, row: MessageRow): MessageRow | undefined {
  let one: MessageRow | undefined = row
  for (let depth = 0; one && depth < DEEPEST; depth++) {
    if (one.data_type === 'task') return isConfidential(one) ? one : undefined
    one = one.parent === null ? undefined : findMessage(service, row.chat, BigInt(one.parent))
  }
  return undefined
}

function hasPart(task: MessageRow, user: number): boolean {
  const { member_user_ids, supervisor_ids } = dataOf(task)
  return (
    task.sender === user || [member_user_ids, supervisor_ids].some((ids) => Array.isArray(ids) && ids.some((id) => Number(id) === user))
  )
}

/** Whether anything in a chat may be hidden from somebody. */
export const mayHideFrom = (service: Service, key: string, reader: number): boolean =>
  isConfidentialProject(service, key) && !memberOf(service, Number(key.slice(1)), reader)?.is_admin

/** Whether not everybody in the group reads the same of a message. */
export function isGuarded(service: Service, row: MessageRow): boolean {
  return isConfidentialProject(service, row.chat) && taskOf(service, row) !== undefined
}

export function isHiddenFrom(service: Service, row: MessageRow, reader: number): boolean {
  if (!mayHideFrom(service, row.chat, reader)) return false
  const task = taskOf(service, row)
  if (!task || hasPart(task, reader)) return false
  // What somebody has said he may read again, but not the task as he once changed it.
  return row.sender !== reader || row.kind === 'service'
}

/** What stands in place of a hidden message where it is quoted: quotes hold no lines of the service. */
export const withheldQuote = (row: MessageRow): MessageContentUnion =>
  row.data_type === 'task' ? withheld(row) : TextMessage({ text: LOCK })

/** What stands in place of a hidden message. */
export function withheld(row: MessageRow): MessageContentUnion {
  const content = readContent(row.content)
  if (row.data_type === 'task') {
    // The project is as far for everybody: what is ticked counts, but not what it says.
    const ticks = rowsIn(dataOf(row)._checklist).map(({ checked }) => ({ title: '', checked: flag(checked) }))
    return withFields(
      withOnly(content as JsonMessage, KEPT),
      new Map([
        ['text', JSON.stringify(LOCK)],
        [WITHHELD, 'true'],
        ...(ticks.length > 0 ? [['_checklist', JSON.stringify(JSON.stringify(ticks))] as const] : []),
      ]),
    )
  }
  return ServiceMessage({ text: LOCK })
}

// ---- When it changes who may read ------------------------------------------------------------------------------------------

/** So many messages are told anew one by one. Beyond that, devices load the conversation again. */
const MOST_TOLD = 500

interface News {
  readonly row: MessageRow
  readonly people: readonly number[]
}

/** Gives people messages as they may read them now. */
function tellAnew(service: Service, key: string, news: readonly News[]): void {
  tellAgain(service, key, news)
  // What can be read now counts as unread, and what can't be no longer doesn't.
  const newest = Math.max(...news.map(({ row }) => row.date))
  for (const reader of new Set(news.flatMap(({ people }) => people))) tellUnread(service, reader, key, newest)
}

function tellAgain(service: Service, key: string, news: readonly News[]): void {
  const peer = peerSeenBy(key, 0)
  if (news.reduce((sum, { people }) => sum + people.length, 0) > MOST_TOLD) {
    tell(service, new Set(news.flatMap(({ people }) => people)), ChatDropCache({ peer }))
    return
  }
  const reactions = reactionsOf(service, key, listed(news.map(({ row }) => row.rid)))
  for (const { row, people } of news) {
    const rid = BigInt(row.rid)
    const given = reactions.get(row.rid)
    for (const reader of people) {
      // In the reader's own name, so that nobody is notified of it.
      tell(service, [reader], MessageContentChanged({ peer, rid, message: contentFor(service, row, reader), modifierUserId: reader }))
      const isHidden = isHiddenFrom(service, row, reader)
      if (given) tell(service, [reader], ReactionsUpdate({ peer, rid, reactions: isHidden ? [] : given }))
      if (row.ext) tell(service, [reader], MessageExtChanged({ peer, rid, ext: isHidden ? undefined : readMap(row.ext) }))
    }
  }
}

/** A message and all that belongs to it. With `isTalk` that is what was said, sent and noted there, and no other items. */
export const branchOf = (service: Service, { chat, rid }: Pick<MessageRow, 'chat' | 'rid'>, isTalk = false): MessageRow[] =>
  service.store.all<MessageRow>(
    // In this order of tables each step follows the index.
    `WITH RECURSIVE branch (id) AS (
       SELECT ?2 UNION SELECT child.rid FROM branch CROSS JOIN messages child ON child.chat = ?1 AND child.parent = id
       AND (NOT ?3 OR child.data_type IS NULL OR child.data_type IN (SELECT value FROM json_each(?4))))
     SELECT messages.* FROM branch CROSS JOIN messages ON chat = ?1 AND rid = id WHERE is_deleted = 0`,
    ...[chat, rid, isTalk, SAID_KINDS],
  )

/** After a task was changed: those who read it for the first time, or for the last, get what belongs to it. */
export function tellNewReaders(service: Service, before: MessageRow, after: MessageRow, all: readonly number[]): void {
  if (after.data_type !== 'task' || !isConfidentialProject(service, after.chat)) return
  const people = all.filter((user) => isHiddenFrom(service, before, user) !== isHiddenFrom(service, after, user))
  if (people.length === 0) return
  const belonging = branchOf(service, after).filter(({ rid }) => rid !== after.rid)
  tellAnew(
    service,
    after.chat,
    belonging.map((row) => ({ row, people })),
  )
}

/** These people lead the group now, or no longer, or it has become confidential or open: what they read follows from that alone. */
export function tellConfidential(service: Service, group: GroupRow, people: readonly number[]): void {
  if (group.type !== 'PROJECT') return
  const key = `g${group.id}`
  const tasks = service.store.all<MessageRow>("SELECT * FROM messages WHERE chat = ? AND data_type = 'task' AND is_deleted = 0", key)
  const news = tasks.filter(isConfidential).flatMap((task) => {
    const others = people.filter((user) => !hasPart(task, user))
    return branchOf(service, task).map((row) => ({ row, people: others }))
  })
  tellAnew(service, key, news)
}
