import { type OutPeer, Peer } from '../engine/schema/structs'
import { type GroupRow, type MemberRow, memberOf, membersOf, namedGroup } from './groups'
import { findUser, hasBlocked, namedUser, type UserRow } from './people'
import { type Context, refuse, type Service } from './service'

/** A conversation as one of its sides sees it. */
export interface Chat {
  /** The key of its messages, the same for all sides. */
  readonly key: string
  readonly group?: GroupRow
  readonly other?: UserRow
}

export interface DialogRow {
  user: number
  chat: string
  is_group: number
  peer: number
  read: number
  received: number
  cleared: number
  is_gone: number
  is_archived: number
  favourite: number
}

export const groupKey = (id: number): string => `g${id}`
export const pairKey = (a: number, b: number): string => (a < b ? `u${a}:${b}` : `u${b}:${a}`)

export const groupChat = (group: GroupRow): Chat => ({ key: groupKey(group.id), group })
export const privateChat = (me: number, other: UserRow): Chat => ({ key: pairKey(me, other.id), other })

/** The conversation that a request names; who may not look into it learns nothing of it. */
export function namedChat(context: Context, peer: OutPeer): Chat {
  if (peer.type === 'GROUP') return groupChat(namedGroup(context, { $: 'GroupOutPeer', groupId: peer.id, accessHash: peer.accessHash }))
  if (peer.type === 'PRIVATE') return privateChat(context.me, namedUser(context, { uid: peer.id, accessHash: peer.accessHash }))
  return refuse('PEER_INVALID')
}

/** The same where only those inside may act, and nobody towards whom they blocked, or who blocked them. */
export function ownChat(context: Context, peer: OutPeer): Chat & { member?: MemberRow } {
  const chat = namedChat(context, peer)
  if (!chat.group) {
    const { id } = chat.other!
    if (hasBlocked(context.service, context.me, id) || hasBlocked(context.service, id, context.me)) refuse('USER_IS_BLOCKED')
    return chat
  }
  const member = chat.group.is_deleted ? undefined : memberOf(context.service, chat.group.id, context.me)
  return member ? { ...chat, member } : refuse('NOT_A_MEMBER')
}

/** Whether the other side wants messages from contacts only, and has never written to the asking user. */
export function isUnwanted({ store, me }: Context, { key, other }: Chat): boolean {
  const wish = "SELECT 1 FROM parameters WHERE user = ? AND key = 'account.chat.just_contacts.enabled' AND value = 'true'"
  return (
    other !== undefined &&
    other.id !== me &&
    store.get(wish, other.id) !== undefined &&
    !store.get('SELECT 1 FROM relations WHERE user = ? AND other = ? AND is_contact = 1', other.id, me) &&
    !store.get("SELECT 1 FROM messages WHERE chat = ? AND sender = ? AND kind != 'service' LIMIT 1", key, other.id)
  )
}

/** Both sides of a private chat name it by the other one. */
export function peerSeenBy(key: string, reader: number): Peer {
  if (key[0] === 'g') return Peer({ type: 'GROUP', id: Number(key.slice(1)) })
  const [a, b] = sidesOf(key)
  return Peer({ type: 'PRIVATE', id: a === reader ? b : a })
}

export function sidesOf(key: string): [number, number] {
  const [a, b] = key.slice(1).split(':').map(Number)
  return [a!, b!]
}

export const peopleIn = (service: Service, key: string): number[] =>
  key[0] === 'g' ? membersOf(service, Number(key.slice(1))) : [...new Set(sidesOf(key))]

export const dialogOf = (service: Service, user: number, key: string): DialogRow | undefined =>
  service.store.get<DialogRow>('SELECT * FROM dialogs WHERE user = ? AND chat = ?', user, key)

/** Makes sure that the chat stands in this user's list; what was said up to `read` isn't new to them. */
export function openDialog(service: Service, user: number, key: string, read = 0): void {
  const { type, id } = peerSeenBy(key, user)
  service.store.run(
    'INSERT INTO dialogs (user, chat, is_group, peer, read) VALUES (?, ?, ?, ?, ?) ON CONFLICT DO UPDATE SET is_gone = 0, read = max(read, excluded.read)',
    user,
    key,
    type === 'GROUP',
    id,
    read,
  )
}

/** What a user may see of a chat: the values for the condition `VISIBLE` on messages. */
export type View = [key: string, reader: number, isAdmin: boolean, cleared: number]

export const VISIBLE = `messages.chat = ?1 AND is_deleted = 0 AND date > ?4
  AND (audience = 0 OR sender = ?2 OR receiver = ?2 OR (audience = 1 AND ?3))
  AND NOT EXISTS (SELECT 1 FROM hidden WHERE hidden.chat = messages.chat AND hidden.rid = messages.rid AND hidden.user = ?2)`

export function viewOf(service: Service, reader: number, chat: Chat): View {
  const isAdmin = chat.group !== undefined && memberOf(service, chat.group.id, reader)?.is_admin === 1
  return [chat.key, reader, isAdmin, dialogOf(service, reader, chat.key)?.cleared ?? 0]
}

export const chatOfKey = (service: Service, key: string, reader: number): Chat => {
  const peer = peerSeenBy(key, reader)
  if (peer.type === 'PRIVATE') return { key, other: findUser(service, peer.id)! }
  return { key, group: service.store.get<GroupRow>('SELECT * FROM groups WHERE id = ?', peer.id)! }
}
