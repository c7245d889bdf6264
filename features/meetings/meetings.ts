import { Api } from '../../api'
import type { Json } from '../../api/exact-json'
import { SIGNATURE, signersOf } from '../../api/items'
import { lasting } from '../../api/lasting'
import { numberOrNull } from '../../api/read'
import { whenOnline } from '../../app/account/online'
import { serviceNow } from '../../app/account/service-time'
import { whenHandled } from '../../app/bridge/busy'
import { byId, type FeatureCode, type ItemEvent, removedBy, withRows } from '../../app/features/feature'
import type { Data } from '../../app/features/fields'
import { featureState, useFeatureState } from '../../app/features/group-items'
import { type ItemRow, type ItemRows, readRows } from '../../app/features/item-rows'
import { addItem, attempt, changeItem, removeItems } from '../../app/features/items'
import { type ItemRules, Refusal } from '../../app/features/judge'
import { groupItems, readFields, writtenBy } from '../../app/features/plain-items'
import { whenUpToDate } from '../../app/history/up-to-date'
import { MessagesDB } from '../../app/messages/database'
import { followMessages } from '../../app/messages/follow'
import { itemOf } from '../../app/messages/item'
import type { JsonEnvelope } from '../../app/messages/json'
import { membersAmong } from '../../app/peers/members'
import { stringToPeer, type UiPeer } from '../../app/peers/peer'
import { tellDeleted, tellRefusal } from '../../app/refusals'
import { follow, followEach, useSelected } from '../../app/state'
import { readStoredJson, writeStored } from '../../app/storage/local'
import {
  type Agenda,
  type Approval,
  DONE,
  FIELDS,
  type Guest,
  type ItemBase,
  type Meeting,
  type MeetingFields,
  type MeetingsState,
  type Position,
  readMeeting,
  type Standing,
  type Status,
  type Tag,
  toWire,
} from './model'
import { getDependencies, standingOf } from './rules'

const baseOf = ({ rid, data, senderId, date, isNew }: ItemRow): ItemBase => ({
  ...{ rid, senderId, sentAt: date, isNew },
  sortKey: String(numberOrNull(data.sort_key) ?? date),
})

/** Each list of the state, the kind of its items, and how one is made. */
const LISTS: Readonly<Record<keyof MeetingsState, readonly [kind: string, make: (row: ItemRow) => ItemBase]>> = {
  meetings: ['admin_meeting', (row): Meeting => ({ ...baseOf(row), ...readMeeting(row.data) })],
  agendas: ['admin_agenda', (row): Agenda => ({ ...baseOf(row), ...readFields(FIELDS.agenda, row.data) })],
  approvals: ['admin_approval', (row): Approval => ({ ...baseOf(row), ...readFields(FIELDS.approval, row.data) })],
  tags: ['admin_tag', (row): Tag => ({ ...baseOf(row), ...readFields(FIELDS.tag, row.data) })],
  positions: ['admin_position', (row): Position => ({ ...baseOf(row), ...readFields(FIELDS.position, row.data) })],
  guests: ['admin_guest', (row): Guest => ({ ...baseOf(row), ...readFields(FIELDS.guest, row.data), meetingId: row.parentId ?? '' })],
}

function withItems(state: Partial<MeetingsState>, written: readonly ItemRow[], gone: readonly string[]): MeetingsState {
  const lists = Object.entries(LISTS).map(([name, [kind, make]]) => {
    const before: readonly ItemBase[] = state[name as keyof MeetingsState] ?? []
    const changed: readonly ItemBase[] = written.filter((row) => row.kind === kind).map(make)
    return [
      name,
      withRows(
        before,
        ({ rid }) => rid,
        changed,
        gone,
        (a, b) => Number(a.sortKey) - Number(b.sortKey) || byId(a, b),
      ),
    ]
  })
  return Object.fromEntries(lists) as unknown as MeetingsState
}

export const CLOSED_MEANWHILE = 'modals.meetingFinalize.closedMeanwhile'
const PARTS = ['admin_agenda', 'admin_approval']

/** Closed minutes change no more, unless whoever changed them knew that they were closed. */
const openMinutes = (minutes: JsonEnvelope | undefined, change: Data, knew: Json | undefined): Data | Refusal =>
  minutes && readMeeting(minutes.data).isFinalized && knew !== CLOSED ? new Refusal(CLOSED_MEANWHILE) : change

const part: ItemRules = { owner: 'meeting_id', admit: (_, change, { owner, knew }) => openMinutes(owner, change, knew) }

const { code } = groupItems(
  {
    admin_meeting: FIELDS.meeting,
    admin_agenda: FIELDS.agenda,
    admin_approval: FIELDS.approval,
    admin_tag: FIELDS.tag,
    admin_position: FIELDS.position,
    admin_guest: FIELDS.guest,
  },
  {
    admin_meeting: { admit: (item, change, { knew }) => openMinutes(item, change, knew) },
    admin_agenda: part,
    admin_approval: part,
  },
)

/** The latest items that were added to closed minutes by somebody who knew it. They may reach the service after a restart. */
const MEANT = lasting('account', 'added-to-closed-minutes')
const meant = (): readonly string[] => readStoredJson(MEANT, [])

/**
 * What an administrator adds without a network may reach the service after the minutes were closed, and signed. Nobody has signed that, so
 * it is taken back. From others the service doesn't take it.
 */
async function takeBackLate({ peer, rid, date, item }: ItemEvent): Promise<void> {
  const { dataType, data } = item!
  const words = code.rules[dataType]!.words!(data, {})
  // Then all is here that happened before it arrived.
  await whenOnline()
  await whenHandled()
  const find = async () => (await MessagesDB(peer.key).getMessages([String(data.meeting_id)]))[0]
  let row = await find()
  if (!row) {
    await whenUpToDate(peer)
    row = await find()
    // It was deleted, and nobody finds what belongs to it.
    if (!row) return tellDeleted(words)
  }
  const meeting = itemOf(row.message)
  if (!meeting || !readMeeting(meeting.data).isFinalized) return
  const closedAt = row.updateDate ?? 0
  // A date that isn't later than the meeting's own says nothing of when it was changed.
  if (closedAt <= row.date || closedAt > date) return
  removeItems(peer, [rid])
  tellRefusal({ textId: CLOSED_MEANWHILE, words })
}

export default {
  ...code,
  async process(database, events) {
    await code.process(database, events)
    for (const event of events) {
      const isPart = event.kind === 'messagesent' && PARTS.includes(event.item?.dataType ?? '')
      if (isPart && !meant().includes(event.rid))
        takeBackLate(event).catch((error) => console.warn('Nobody knows whether minutes were closed', error))
    }
  },
  read: async (database) => withItems({}, await readRows(database), []),
  apply: (state, events) => withItems(state, writtenBy(events), removedBy(events)),
} satisfies FeatureCode<ItemRows, MeetingsState>

/** What a meeting group holds; null until it was read. */
export const useMeetings = (peer: Pick<UiPeer, 'id'>): MeetingsState | null => useFeatureState<MeetingsState>(peer)

const KINDS = {
  meeting: 'admin_meeting',
  agenda: 'admin_agenda',
  approval: 'admin_approval',
  tag: 'admin_tag',
  position: 'admin_position',
} as const

interface Given {
  meeting: MeetingFields
  agenda: Omit<Agenda, keyof ItemBase>
  approval: Omit<Approval, keyof ItemBase>
  tag: Omit<Tag, keyof ItemBase>
  position: Omit<Position, keyof ItemBase>
}

/** What was typed in the dialog of an item. */
export const typedWords =
  (kind: keyof Given) =>
  (typed: Data): string =>
    code.rules[KINDS[kind]]!.words!(toWire(kind, typed) as Data, {})

const CLOSED = 'closed'

const newKey = () => ({ sort_key: String(serviceNow()) })

/** What the list of conversations shows of an item that it has no words for. */
const line = (kind: string, fields: object) => kind === 'position' && 'title' in fields && { text: fields.title }

/**
 * Whoever has signed minutes that are changed now stands as one who signed before. A service that knows this does it by itself, and takes
 * nobody's word for it.
 */
async function noteSigners(peer: UiPeer, meeting: Meeting): Promise<void> {
  // The store of signatures knows them only while a card of the meeting is on the screen.
  const [row] = await MessagesDB(peer.key).getMessages([meeting.rid])
  const guests = featureState<MeetingsState>(peer.id).getState()?.guests ?? []
  const signers = [
    ...signersOf(row?.reactions).map(String),
    ...guests.flatMap(({ rid, meetingId, hasSigned }) => (meetingId === meeting.rid && hasSigned ? rid : [])),
  ]
  const signedBefore = [...new Set([...meeting.signedBefore, ...signers])]
  if (signedBefore.length > meeting.signedBefore.length)
    await changeItem(peer, meeting.rid, toWire('meeting', { signedBefore }), { knew: CLOSED })
}

function tellSigners(peer: UiPeer, meeting: Meeting | undefined): void {
  if (meeting?.isFinalized) noteSigners(peer, meeting).catch((error) => console.warn('Nobody reads whose signature is older', error))
}

/** Adds an item, to a meeting if it belongs to one. It shows at once, also without a connection. */
export function add<Kind extends keyof Given>(
  peer: UiPeer,
  kind: Kind,
  fields: Given[Kind],
  meeting?: Meeting,
): ReturnType<typeof addItem> {
  const added = addItem(peer, KINDS[kind], { ...toWire(kind, fields), ...newKey(), ...line(kind, fields) })
  tellSigners(peer, meeting)
  if (meeting?.isFinalized) writeStored(MEANT, JSON.stringify([...meant(), added.rid].slice(-100)))
  return added
}

/** `seen` is what the person saw of the same fields, `meeting` the one that the item belongs to. */
export const change = <Kind extends keyof Given>(
  peer: UiPeer,
  kind: Kind,
  rid: string,
  fields: Partial<Given[Kind]>,
  { seen, meeting }: { seen?: Partial<Given[Kind]>; meeting?: Meeting | undefined } = {},
): Promise<void> => {
  tellSigners(peer, meeting)
  return changeItem(
    peer,
    rid,
    { ...toWire(kind, fields), ...line(kind, fields) },
    { ...(seen && { seen: toWire(kind, seen) }), ...(meeting?.isFinalized && { knew: CLOSED }) },
  )
}

export const setStatus = (peer: UiPeer, rid: string, status: Status): void => attempt(change(peer, 'meeting', rid, { status }))

export interface MeetingChanges extends Partial<MeetingFields> {
  /** Only those that were changed: somebody else may be marking who came at the same time. */
  standings?: Readonly<Record<string, Standing>>
}

/** The people of a meeting as they travel. Guests of the meeting stand in both lists: programs read one or the other. */
export function peopleToWire(meeting: Meeting, { members = meeting.members, standings = {} }: MeetingChanges, guests: readonly string[]) {
  const of = (id: number | string) => standings[String(id)] ?? standingOf(meeting, id)
  return {
    member_user_ids: members,
    guest_user_ids: members.filter((id) => of(id).role === 'GUEST'),
    user_info: [...members, ...guests].map((id) => ({ id, roles: of(id).role, presence_status: of(id).presence })),
  }
}

/** `before`: the fields from which new ones were made. */
export async function updateMeeting(
  peer: UiPeer,
  meeting: Meeting,
  changes: MeetingChanges,
  guests: readonly string[],
  before: Partial<MeetingFields> = {},
): Promise<void> {
  tellSigners(peer, meeting)
  const { members, standings, ...fields } = changes
  const people = members || (standings && Object.keys(standings).length > 0)
  const shown: Partial<MeetingFields> = { ...meeting, ...before }
  const seen = {
    ...toWire('meeting', Object.fromEntries(Object.keys(fields).map((name) => [name, shown[name as keyof MeetingFields]]))),
    ...(people && peopleToWire(meeting, {}, guests)),
  }
  const next = { ...toWire('meeting', fields), ...(people && peopleToWire(meeting, changes, guests)) }
  await changeItem(peer, meeting.rid, next, { seen, ...(meeting.isFinalized && { knew: CLOSED }) })
  const isRaised = (uid: number) => {
    const role = standings?.[String(uid)]?.role ?? 'GUEST'
    return role !== 'GUEST' && role !== standingOf(meeting, uid).role
  }
  await empower(peer.id, (members ?? meeting.members).filter(isRaised))
}

/** Who keeps the minutes must be able to write in the group. Where that is refused the role in the meeting stands all the same. */
async function empower(gid: number, uids: readonly number[]): Promise<void> {
  const group = Api.getGroup(gid)
  if (!group || uids.length === 0) return
  try {
    const plain = (await membersAmong(group, uids)).filter(({ isAdmin, isModerator }) => !isAdmin && !isModerator)
    await Promise.all(plain.map(({ peerInfo }) => Api.makeModerator(gid, peerInfo.peer.id)))
  } catch (error) {
    console.warn('Not everybody who keeps the minutes was made a moderator', error)
  }
}

/** Closes the minutes: from now on they can be signed. */
export const finalize = (peer: UiPeer, meeting: Meeting): Promise<void> =>
  changeItem(peer, meeting.rid, { status: DONE, isFinalized: true })

export const sign = (peer: UiPeer, meeting: Meeting): Promise<void> => Api.addReaction(peer, meeting.rid, SIGNATURE)

export const addExternalMember = (
  peer: UiPeer,
  meetingId: string,
  { name, phone, email }: { name: string; phone: string; email: string },
): Promise<void> => {
  const colors = ['lblue', 'blue', 'purple', 'red', 'orange', 'yellow', 'green']
  const avatar_placeholder = colors[Math.floor(Math.random() * colors.length)]
  const fields = { ...newKey(), text: name, name, phone_number: phone, email: email || null, avatar_placeholder }
  return addItem(peer, 'admin_guest', fields, { parent: meetingId }).sent
}

/** Takes an item away, with everything that hangs on it. */
export function deleteMeetingItem(peer: UiPeer, state: MeetingsState, rid: string): void {
  const part = [...state.agendas, ...state.approvals, ...state.guests].find((item) => item.rid === rid)
  tellSigners(
    peer,
    state.meetings.find((meeting) => meeting.rid === part?.meetingId),
  )
  removeItems(peer, getDependencies(state, rid))
}

type Signatures = Readonly<Record<string, readonly number[]>>

/** Signatures are reactions to the meeting's message, so they come from the messages and not from the items. */
const signatures = followEach<string, Signatures>((peerKey) =>
  follow<Signatures>(
    (deliver) => {
      const items = featureState<MeetingsState>(stringToPeer(peerKey).id)
      const closed = () => (items.getState()?.meetings ?? []).flatMap(({ isFinalized, rid }) => (isFinalized ? rid : []))
      const { want, end } = followMessages(
        peerKey,
        closed(),
        (row) => signersOf(row.reactions),
        (signers) => deliver(Object.fromEntries(signers)),
      )
      const unsubscribe = items.subscribe(() => want(closed()))
      return {
        unbind() {
          unsubscribe()
          end()
        },
      }
    },
    () => ({}),
  ),
)

const NOBODY: readonly number[] = []

/** Who has signed the minutes of a meeting. */
export const useSigners = (peer: UiPeer, rid: string): readonly number[] => useSelected(signatures(peer.key), (all) => all[rid] ?? NOBODY)
