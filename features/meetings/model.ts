import { SIGNED_BEFORE } from '../../api/items'
import { flag, type JsonRecord, list, long, number, numberOrNull, people, record, timeOrNull } from '../../api/read'
import { ids, rows } from '../../app/features/fields'
import {
  at,
  called,
  type FieldsOf,
  last,
  list as listOf,
  merged,
  minutes,
  moment,
  namedFields,
  prose,
  readFields,
  said,
  text,
  whole,
} from '../../app/features/plain-items'
import { personName } from '../../app/peers/people'
import { answered, commaText, formatText } from '../../app/texts'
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

const amount = (value: unknown): number => Math.max(0, number(value))

const placeOf = (value: unknown): Place | null => {
  const { latitude, longitude } = record(value)
  const isPlace = [latitude, longitude].every((part) => numberOrNull(part) !== null)
  return isPlace ? { latitude: text(latitude), longitude: text(longitude) } : null
}

function standingsOf(value: unknown): Readonly<Record<string, Standing>> {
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

type Standings = ReturnType<typeof standingsOf>

/** What somebody has marked: "Sara: absent". */
const standingWords = (standings: Standings, before: Standings): string =>
  Object.entries(standings)
    .flatMap(([id, { role, presence }]) => {
      const news = [
        role !== before[id]?.role && formatText(`${TEXTS}.meetingMemberTypes.${role}`),
        presence !== before[id]?.presence && formatText(`${TEXTS}.${presence === 'UNSET' ? 'notMarked' : presence.toLowerCase()}`),
      ]
      return news.some(Boolean) ? answered(personName(Number(id)) || formatText(`${TEXTS}.guestTitle`), commaText(news)) : []
    })
    .join('\n')

const marks = merged(standingsOf, rows('id'))
const members = at('member_user_ids', merged(people, ids))

const TEXTS = 'modals.meeting'
const type = (value: unknown): number => (value === undefined ? ONLINE : number(value))

/** What people write in a meeting: each field, how it is read, and where it stands in the item if under another name. */
const meeting = {
  title: text,
  /** Null for a meeting without a date. */
  date: called(`${TEXTS}.date`, timeOrNull, moment),
  /** Minutes. */
  duration: called(`${TEXTS}.duration`, amount, minutes),
  location: called(`${TEXTS}.location`, text),
  place: at(
    'location_coordinates',
    called(`${TEXTS}.map`, whole(placeOf), (place) => (place ? `${place.latitude} ${place.longitude}` : '')),
  ),
  link: called(`${TEXTS}.meetingLinkLabel`, text),
  note: prose,
  status: last((value: unknown) => (number(value) in STATUSES ? number(value) : 0) as Status),
  /** 0 where people meet in one place, 1 online. */
  type: called(`${TEXTS}.meetingType`, type, (value) => formatText(`${TEXTS}.meetingTypes.${value}`)),
  tags: listOf(text),
  members,
}

export const FIELDS = {
  meeting: {
    ...meeting,
    /** Some programs list those who are guests of the meeting apart from the others. */
    guests: at('guest_user_ids', merged(people, ids)),
    /** By user id, for people from outside by the id of their invitation. Whoever has none is a guest who hasn't been marked. */
    standings: at('user_info', said(marks, standingWords)),
    /** The minutes are closed and can be signed. */
    isFinalized: last(flag),
    /** Who had signed them before they were changed once more; people from outside by the id of their invitation. */
    signedBefore: at(SIGNED_BEFORE, listOf(text)),
  },
  agenda: {
    meetingId: at('meeting_id', last(long)),
    title: text,
    description: prose,
    duration: called(`${TEXTS}.duration`, amount, minutes),
    members,
  },
  approval: {
    meetingId: at('meeting_id', last(long)),
    /** Empty when it belongs to no single point of the agenda. */
    agendaId: at('agenda_id', last(long)),
    title: text,
    description: prose,
    dueDate: at('due_date', called('modals.meetingApproval.dueDateFieldLabel', timeOrNull, moment)),
    members,
  },
  tag: { title: text, color: last((value) => /^#[\da-f]{6}$/i.exec(stripAlpha(text(value)))?.[0] ?? '') },
  /** A role that the group has made up itself. */
  position: { title: text, isCustom: at('is_custom', last(flag)) },
  /** Somebody from outside the group, invited to one meeting. */
  guest: {
    name: text,
    phone: at('phone_number', called('profile.phone', text)),
    email: called('profile.email', text),
    placeholder: at('avatar_placeholder', last(text)),
    hasSigned: last(flag),
  },
}

export type MeetingFields = FieldsOf<typeof meeting>
export type Meeting = ItemBase & Omit<FieldsOf<typeof FIELDS.meeting>, 'guests'>
export type Agenda = ItemBase & FieldsOf<typeof FIELDS.agenda>
export type Approval = ItemBase & FieldsOf<typeof FIELDS.approval>
export type Tag = ItemBase & FieldsOf<typeof FIELDS.tag>
export type Position = ItemBase & FieldsOf<typeof FIELDS.position>
export type Guest = ItemBase & FieldsOf<typeof FIELDS.guest> & { meetingId: string }

/** The items of a group, each kind in the order in which it was made. */
export interface MeetingsState {
  meetings: readonly Meeting[]
  agendas: readonly Agenda[]
  approvals: readonly Approval[]
  tags: readonly Tag[]
  positions: readonly Position[]
  guests: readonly Guest[]
}

export function readMeeting(data: JsonRecord): Omit<Meeting, keyof ItemBase> {
  const { guests, ...fields } = readFields(FIELDS.meeting, data)
  return { ...fields, members: [...new Set([...fields.members, ...guests])] }
}

/** Fields under the names that travel. What is empty on purpose becomes null, which takes it out of the item. */
export function toWire(kind: keyof typeof FIELDS, fields: object): Record<string, unknown> {
  const { date, agendaId }: { date?: number | null; agendaId?: string } = fields
  return namedFields(FIELDS[kind], { ...fields, ...(date && { date: String(date) }), ...(agendaId === '' && { agendaId: null }) })
}
