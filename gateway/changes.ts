import { type AnyRecord, decode, encode, type Of } from '../engine/schema/codec'
import { FatSeqUpdate, SeqUpdateTooLong, WeakUpdate } from '../engine/schema/sync'
import * as updates from '../engine/schema/updates'
import { hiddenSize } from './contents'
import { groupsThatFit } from './groups'
import { usersSeenBy } from './people'
import { type Context, fitting, type Service } from './service'
import type { Session } from './sessions'
import { listed } from './store'

/** Any record of the schema's updates. */
export interface Update {
  readonly $: string
  readonly updateDate: number
}

export interface Position {
  readonly seq: number
  readonly state: Uint8Array
}

/** Changes of an account that are kept; who was away for more starts afresh. */
const KEPT = 20_000
const PAGE = 500

const types = new Map<string, AnyRecord>(Object.values(updates).map((type) => [type.name, type as AnyRecord]))

interface Change {
  readonly id: number
  readonly header: number
  readonly body: Uint8Array
  readonly date: number
  readonly users: number[]
  readonly groups: number[]
}

interface Parcel {
  readonly user: number
  readonly seq: number
  readonly change: Change
  /** The session that asked. It applies the change from its answer, or gets `instead`. */
  readonly asking?: Session | undefined
  readonly instead?: Change | undefined
}

/** What goes out once the request's changes are stored. */
export interface Outbox {
  parcels: Parcel[]
  weak: { sessions: Session[]; box: Uint8Array }[]
}

// ---- Noting changes -------------------------------------------------------------------------------------------------

function varint(value: number): number[] {
  const bytes: number[] = []
  let rest = value
  // Dates have more bits than the bitwise operators.
  for (; rest >= 0x80; rest = Math.floor(rest / 0x80)) bytes.push((rest % 0x80) | 0x80)
  return [...bytes, rest]
}

/**
 * The opaque state bytes: the number, which can be read in logs, and when its change was made. After older data were put back another
 * change bears the same number. Devices of an older gateway know the number alone.
 */
const stateOf = (seq: number, date: number): Uint8Array => Uint8Array.from([seq, date].flatMap(varint))

const dateOf = ({ store }: Service, user: number, seq: number): number | undefined =>
  store.get<{ date: number }>('SELECT date FROM log JOIN changes ON changes.id = log.change WHERE user = ? AND seq = ?', user, seq)?.date

export function positionOf(service: Service, user: number): Position {
  const seq = service.store.get<{ seq: number }>('SELECT seq FROM users WHERE id = ?', user)?.seq ?? 0
  return { seq, state: stateOf(seq, dateOf(service, user, seq) ?? 0) }
}

function written(update: Update): { header: number; body: Uint8Array } {
  const type = types.get(update.$)
  if (type?.header === undefined) throw new Error(`Not an update: ${update.$}`)
  return { header: type.header, body: encode(type, update) }
}

/** Items travel packed, alone or quoted. */
function packedIn(update: Update): number {
  const { message, quotedMessage } = update as Partial<Of<typeof updates.Message>>
  return hiddenSize(message) + hiddenSize(quotedMessage?.quotedMessageContent)
}

/** Whom an update names for the first time. A reaction brings all that came before it, and with each of them its person was told. */
function newIn(update: Update): Update {
  if (update.$ !== 'ReactionsUpdate') return update
  const { reactions } = update as unknown as Of<typeof updates.ReactionsUpdate>
  return { ...update, reactions: reactions.map((one) => ({ ...one, users: one.users.slice(-1) })) } as Update
}

function note(service: Service, update: Update, date: number): Change {
  const { header, body } = written(update)
  const named = namedIn(newIn(update))
  const users = [...named.users]
  const groups = [...named.groups]
  const { id } = service.store.run(
    'INSERT INTO changes (header, body, date, users, groups, size) VALUES (?, ?, ?, ?, ?, ?)',
    header,
    body,
    date,
    listed(users),
    listed(groups),
    body.length + packedIn(update),
  )
  return { id, header, body, date, users, groups }
}

function append(service: Service, user: number, change: Change, asking?: Session, instead?: Change): Position {
  const { store } = service
  const seq = store.get<{ seq: number }>('UPDATE users SET seq = seq + 1 WHERE id = ? RETURNING seq', user)?.seq
  if (seq === undefined) throw new Error(`No account ${user}`)
  store.run('INSERT INTO log (user, seq, change) VALUES (?, ?, ?)', user, seq, change.id)
  if (seq % 1024 === 0 && seq > KEPT) {
    store.run('DELETE FROM log WHERE user = ? AND seq <= ?', user, seq - KEPT)
    store.run('DELETE FROM changes WHERE id < (SELECT min(change) FROM log)')
  }
  service.outbox.parcels.push({ user, seq, change, asking, instead })
  return { seq, state: stateOf(seq, change.date) }
}

/** A change for all devices of these people. */
export function tell(service: Service, users: Iterable<number>, update: Update, date = service.now()): void {
  let change: Change | undefined
  for (const user of new Set(users)) append(service, user, (change ??= note(service, update, date)))
}

/** A change for all devices of the asking account, the asking one too: the client waits until it arrived. */
export function tellMe(context: Context, update: Update, date = context.service.now()): Position {
  return append(context.service, context.me, note(context.service, update, date))
}

/** A change of the asking account that its client applies from the answer: only other devices get it, and the others whom it concerns. */
export function own(context: Context, update: Update, others: Iterable<number> = [], date = context.service.now()): Position {
  const change = note(context.service, update, date)
  for (const user of new Set(others)) if (user !== context.me) append(context.service, user, change)
  return append(context.service, context.me, change, context.session)
}

/** As `own`, where the answer carries no position: the asking device gets an empty change, so that its count has no hole. */
export function tellMyOthers(context: Context, update: Update, date = context.service.now()): void {
  const empty: Change = { id: 0, header: updates.EmptyUpdate.header, body: new Uint8Array(), date, users: [], groups: [] }
  append(context.service, context.me, note(context.service, update, date), context.session, empty)
}

/** Something that is worthless a moment later: typing, presence. It has no place in the log. */
export function tellWeakly(service: Service, sessions: Session[], update: Update, date = service.now()): void {
  if (sessions.length === 0) return
  const { header, body } = written(update)
  service.outbox.weak.push({ sessions, box: encode(WeakUpdate, WeakUpdate({ date, updateHeader: header, update: body })) })
}

// ---- Sending them ---------------------------------------------------------------------------------------------------

export const devicesOf = (service: Service, user: number): Session[] =>
  service.store
    .all<{ auth: number | bigint }>('SELECT auth FROM logins WHERE user = ? AND ended = 0', user)
    .flatMap(({ auth }) => service.sessionsOf(BigInt(auth)))

/** Stores what the work does and tells everybody of it, or does none of it. */
export function carryOut<T>(service: Service, work: () => T): T {
  try {
    const result = service.store.transaction(work)
    sendOut(service)
    return result
  } catch (error) {
    service.outbox.parcels = []
    service.outbox.weak = []
    throw error
  }
}

export function sendOut(service: Service): void {
  const { parcels, weak } = service.outbox
  service.outbox.parcels = []
  service.outbox.weak = []
  for (const { user, seq, change, asking, instead } of parcels) {
    let body: Uint8Array | null | undefined
    for (const session of devicesOf(service, user)) {
      if (session === asking && !instead) continue
      const box = session === asking ? boxed(service, user, seq, instead!) : (body ??= boxed(service, user, seq, change))
      if (box) session.push(FatSeqUpdate.header, box)
      else tellToReload(session)
    }
  }
  for (const { sessions, box } of weak) for (const session of sessions) if (session.isOpen) session.push(WeakUpdate.header, box)
}

/** Null where the change doesn't fit into one parcel with the groups that it names: their settings may be long. */
function boxed(service: Service, reader: number, seq: number, change: Change): Uint8Array | null {
  const { groups, named } = groupsThatFit(service, reader, change.groups, change.body.length, Number.POSITIVE_INFINITY)
  if (named.length > 0) return null
  const box = FatSeqUpdate({
    seq,
    state: stateOf(seq, change.date),
    updateHeader: change.header,
    update: change.body,
    users: usersSeenBy(service, reader, change.users),
    groups,
    date: change.date,
  })
  return encode(FatSeqUpdate, box)
}

export const tellToReload = (session: Session): void => session.push(SeqUpdateTooLong.header, new Uint8Array())

// ---- What was missed ------------------------------------------------------------------------------------------------

export interface Missed extends Position {
  readonly changes: { header: number; body: Uint8Array; date: number }[]
  readonly users: Set<number>
  readonly groups: Set<number>
  readonly more: boolean
}

/** Whether a device has heard of changes that aren't known here: older data were put back. */
export function knowsMore(service: Service, user: number, { seq, state }: Position): boolean {
  if (seq > positionOf(service, user).seq) return true
  const date = dateOf(service, user, seq)
  // A device that ended while it stored the two may have the number of one change and the state of another: that says nothing.
  if (date === undefined || varint(seq).some((byte, at) => byte !== state[at])) return false
  const known = stateOf(seq, date)
  return state.some((byte, at) => byte !== known[at])
}

/** Everything after `seq`; nothing when the log doesn't reach that far. */
export function missedSince(service: Service, user: number, seq: number): Missed | undefined {
  const present = positionOf(service, user)
  const first = service.store.get<{ seq: number | null }>('SELECT min(seq) AS seq FROM log WHERE user = ?', user)?.seq ?? present.seq + 1
  if (seq < 0 || seq > present.seq || seq + 1 < first) return undefined
  const rows = fitting(
    service.store.all<{ seq: number; header: number; body: Uint8Array; date: number; users: string; groups: string; size: number }>(
      'SELECT log.seq, header, body, date, users, groups, size FROM log JOIN changes ON changes.id = log.change WHERE user = ? AND seq > ? ORDER BY seq LIMIT ?',
      ...[user, seq, PAGE],
    ),
    (row) => row.size || row.body.length,
  )
  const last = rows.at(-1)
  const idsIn = (texts: string[]) => new Set(texts.flatMap((text) => JSON.parse(text) as number[]))
  return {
    ...(last ? { seq: last.seq, state: stateOf(last.seq, last.date) } : present),
    changes: rows,
    users: idsIn(rows.map((row) => row.users)),
    groups: idsIn(rows.map((row) => row.groups)),
    more: last !== undefined && last.seq < present.seq,
  }
}

/** One logged update as a record again. */
export function readUpdate(header: number, body: Uint8Array): Update {
  for (const type of types.values()) if (type.header === header) return decode(type, body) as Update
  throw new Error(`Not an update: ${header}`)
}

// ---- Who is named -----------------------------------------------------------------------------------------------------

// Clients throw an update away that names somebody they don't know, so every parcel brings all that it names.
const USERS = new Set(
  'uid uids userId senderUid senderUserId inviterUid modifierUserId removedUsers invitedUid kickedUid mentions users who'.split(' '),
)

export function namedIn(value: object): { users: Set<number>; groups: Set<number> } {
  const users = new Set<number>()
  const groups = new Set<number>()
  const add = (into: Set<number>, value: unknown) => {
    for (const id of Array.isArray(value) ? value : [value]) if (typeof id === 'number' && id > 0) into.add(id)
  }
  const look = (value: object) => {
    for (const [name, member] of Object.entries(value)) {
      if (USERS.has(name)) add(users, member)
      else if (name === 'groupId') add(groups, member)
      if (Array.isArray(member)) {
        for (const item of member) if (typeof item === 'object' && item !== null) look(item)
      } else if (typeof member === 'object' && member !== null && !(member instanceof Uint8Array)) {
        if (member.$ === 'Peer') add(member.type === 'GROUP' ? groups : users, member.id)
        else look(member)
      }
    }
  }
  look(value)
  return { users, groups }
}
