import { writeJson } from '../api/exact-json'
import { SIGNED_BEFORE, signersOf } from '../api/items'
import type { MessageContentUnion } from '../engine/schema/structs'
import { MessageContentChanged } from '../engine/schema/updates'
import { peerSeenBy } from './chats'
import { type Data, itemIn, readContent, textOf, withFields, writeContent } from './contents'
import { audienceOf, findMessage, type MessageRow, quoteIn, reactionsOf, readSize, tellIn } from './messages'
import type { Service } from './service'
import { listed } from './store'

// Administrators may still change closed minutes. Whoever had signed them then stands as one who signed before, whatever the program says that
// changes them: nobody is held to words that he never saw.

const dataIn = (content: MessageContentUnion): Data => (content.$ === 'JsonMessage' && itemIn(content).data) || {}
const isTrue = (value: Data[string] | undefined): boolean => textOf(value) === 'true'
const idsIn = ({ [SIGNED_BEFORE]: stored }: Data): string[] => (Array.isArray(stored) ? stored.map(textOf) : [])

/** Members by their numbers, people from outside by their invitations. */
function signersNow(service: Service, { chat, rid }: MessageRow): string[] {
  const guests = service.store
    .all<MessageRow>("SELECT * FROM messages WHERE chat = ? AND parent = ? AND data_type = 'admin_guest' AND is_deleted = 0", chat, rid)
    .filter(({ content }) => isTrue(dataIn(readContent(content)).hasSigned))
  return [...signersOf(reactionsOf(service, chat, listed([rid])).get(rid)), ...guests.map((guest) => guest.rid)].map(String)
}

/** What is stored of a changed meeting. */
export function withSigners(service: Service, meeting: MessageRow, after: MessageContentUnion): MessageContentUnion {
  if (meeting.data_type !== 'admin_meeting' || after.$ !== 'JsonMessage') return after
  const before = dataIn(readContent(meeting.content))
  const given = idsIn(dataIn(after))
  const isClosed = isTrue(before.isFinalized)
  if (!isClosed && !isTrue(dataIn(after).isFinalized)) return after
  // Nobody has signed yet when they are closed.
  const ids = isClosed ? new Set([...idsIn(before), ...signersNow(service, meeting)]) : new Set()
  const isSame = given.length === ids.size && given.every((id) => ids.has(id))
  return isSame ? after : withFields(after, new Map([[SIGNED_BEFORE, writeJson([...ids])]]))
}

/** The meetings in which an item shows. */
function meetingsOf(service: Service, { chat, content, parent }: MessageRow): MessageRow[] {
  const { meeting_id, agenda_id } = dataIn(readContent(content))
  const find = (id: string) => (/^\d{1,19}$/.test(id) ? findMessage(service, chat, BigInt(id)) : undefined)
  const named = [textOf(meeting_id), textOf(agenda_id), `${parent ?? ''}`].flatMap((id) => find(id) ?? [])
  return named.flatMap((row) =>
    row.data_type === 'admin_meeting' ? row : (find(textOf(dataIn(readContent(row.content)).meeting_id)) ?? []),
  )
}

const PARTS = ['admin_agenda', 'admin_approval', 'admin_guest']

/** After something in minutes was added, changed or deleted. */
export function noteSigners(service: Service, items: readonly MessageRow[]): void {
  const meetings = items.filter(({ data_type }) => PARTS.includes(data_type ?? '')).flatMap((item) => meetingsOf(service, item))
  for (const meeting of new Map(meetings.map((row) => [row.rid, row])).values()) {
    const before = readContent(meeting.content)
    const message = withSigners(service, meeting, before)
    if (message === before || meeting.is_deleted) continue
    const { chat, rid } = meeting
    const size = readSize(message, quoteIn(meeting))
    service.store.run('UPDATE messages SET content = ?, size = ? WHERE chat = ? AND rid = ?', writeContent(message), size, chat, rid)
    const changed = (reader: number) => MessageContentChanged({ peer: peerSeenBy(chat, reader), rid: BigInt(rid), message })
    tellIn(service, chat, audienceOf(service, meeting), changed, service.now())
  }
}
