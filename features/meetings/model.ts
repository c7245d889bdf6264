import type { Json } from '../../api/exact-json'
import { flag, type JsonRecord, list, long, number, people, record, text, timeOrNull } from '../../api/read'
import { stripAlpha } from '../../ui/kit/theme/color'

// What a meeting group holds, and how each piece of it travels. Ids and sort keys are decimal texts, times epoch milliseconds.

export const STATUSES = ['NOT_STARTED', 'DOING', 'CANCELED', 'DONE'] as const
/** Index into `STATUSES`. */
export type Status = 0 | 1 | 2 | 3
export const DONE: Status = 3

export const ONLINE = 1

/** Highest first. */
export const ROLES = ['ADMIN', 'SECRETARY', 'GUEST'] as const
export type Role = (typeof ROLES)[number]

export type Presence = 'PRESENT' | 'ABSENT' | 'UNSET'

/** What somebody is in one meeting, and whether they came. */
export interface Standing {
  role: Role
  presence: Presence
}

export interface Place {
  latitude: string
  longitude: string
}

/** Where the map begins until somebody has chosen a place. */
export const DEFAULT_PLACE: Place = { latitude: '32.6539', longitude: '51.6660' }

/** Sends invitations to people from outside. It has to belong to the group for that. */
export const INVITATION_BOT = 544977440

export interface ItemBase {
  rid: string
  sortKey: string
  senderId: number
  sentAt: number
  /** Still on its way to the service. */
  isNew: boolean
}

export interface MeetingFields {
  title: string
  /** Null for a meeting without a date. */
  date: number | null
  /** Minutes. */
  duration: number
  location: string
  place: Place | null
  link: string
  note: string
  status: Status
  /** 0 where people meet in one place, 1 online. */
  type: number
  tags: readonly string[]
  members: readonly number[]
}

export interface Meeting extends ItemBase, MeetingFields {
  /** By user id, for people from outside by the id of their invitation. Whoever has none is a guest who hasn't been marked. */
  standings: Readonly<Record<string, Standing>>
  /** The minutes are closed and can be signed. */
  isFinalized: boolean
}

export interface Agenda extends ItemBase {
  meetingId: string
  title: string
  description: string
  duration: number
  members: readonly number[]
}

export interface Approval extends ItemBase {
  meetingId: string
  /** Empty when it belongs to no single point of the agenda. */
  agendaId: string
  title: string
  description: string
  dueDate: number | null
  members: readonly number[]
}

export interface Tag extends ItemBase {
  title: string
  color: string
}

/** A role that the group has made up itself. */
export interface Position extends ItemBase {
  title: string
  isCustom: boolean
}

/** Somebody from outside the group, invited to one meeting. */
export interface Guest extends ItemBase {
  meetingId: string
  name: string
  phone: string
  email: string
  placeholder: string
  hasSigned: boolean
}

/** The items of a group, each kind in the order in which it was made. */
export interface MeetingsState {
  meetings: readonly Meeting[]
  agendas: readonly Agenda[]
  approvals: readonly Approval[]
  tags: readonly Tag[]
  positions: readonly Position[]
  guests: readonly Guest[]
}

const amount = (value: unknown): number => Math.max(0, number(value))

const placeOf = (value: Json | undefined): Place | null => {
  const { latitude, longitude } = record(value)
  const isPlace = [latitude, longitude].every((part) => text(part) !== '' && Number.isFinite(Number(part)))
  return isPlace ? { latitude: text(latitude), longitude: text(longitude) } : null
}

function standingsOf(value: Json | undefined): Record<string, Standing> {
  const entries = list(value).map(record)
  return Object.fromEntries(
    entries.map(({ id, roles, presence_status }) => [
      text(id),
      {
        role: ROLES.find((role) => role === roles) ?? 'GUEST',
        presence: presence_status === 'PRESENT' || presence_status === 'ABSENT' ? presence_status : 'UNSET',
      },
    ]),
  )
}

export const read = {
  meeting: (data: JsonRecord) => ({
    title: text(data.title),
    date: timeOrNull(data.date),
    duration: amount(data.duration),
    location: text(data.location),
    place: placeOf(data.location_coordinates),
    link: text(data.link),
    note: text(data.note),
    status: (Number(data.status) in STATUSES ? Number(data.status) : 0) as Status,
    type: data.type === undefined ? ONLINE : number(data.type),
    tags: list(data.tags).map(text),
    // Some programs list those who are guests of the meeting apart from the others.
    members: [...new Set([...people(data.member_user_ids), ...people(data.guest_user_ids)])],
    standings: standingsOf(data.user_info),
    isFinalized: flag(data.isFinalized),
  }),
  agenda: (data: JsonRecord) => ({
    meetingId: text(data.meeting_id),
    title: text(data.title),
    description: text(data.description),
    duration: amount(data.duration),
    members: people(data.member_user_ids),
  }),
  approval: (data: JsonRecord) => ({
    meetingId: text(data.meeting_id),
    agendaId: long(data.agenda_id),
    title: text(data.title),
    description: text(data.description),
    dueDate: timeOrNull(data.due_date),
    members: people(data.member_user_ids),
  }),
  tag: (data: JsonRecord) => ({ title: text(data.title), color: /^#[\da-f]{6}$/i.exec(stripAlpha(text(data.color)))?.[0] ?? '' }),
  position: (data: JsonRecord) => ({ title: text(data.title), isCustom: flag(data.is_custom) }),
  guest: (data: JsonRecord) => ({
    name: text(data.name),
    phone: text(data.phone_number),
    email: text(data.email),
    placeholder: text(data.avatar_placeholder),
    hasSigned: flag(data.hasSigned),
  }),
}

const WIRE = {
  date: 'date',
  place: 'location_coordinates',
  dueDate: 'due_date',
  meetingId: 'meeting_id',
  agendaId: 'agenda_id',
  members: 'member_user_ids',
  isCustom: 'is_custom',
} as const

/** Fields under the names that travel. What is empty on purpose becomes null, which takes it out of the item. */
export const toWire = (fields: object): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(fields).map(([name, value]) => [
      WIRE[name as keyof typeof WIRE] ?? name,
      name === 'date' && value !== null ? String(value) : name === 'agendaId' && value === '' ? null : value,
    ]),
  )
