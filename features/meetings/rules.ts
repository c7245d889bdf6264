import { Api, type JsGroup } from '../../api'
import { isGuest } from '../../app/peers/group'
import { latinDigits } from '../../app/texts'
import { isForeignPhone } from '../../ui/elements/foreign-phone'
import type { Approval, Meeting, MeetingsState, Role, Standing } from './model'
import { ROLES } from './model'

/** What somebody is in a meeting. Until the roles say otherwise, whoever called it manages it. */
export const standingOf = ({ standings, senderId }: Pick<Meeting, 'standings' | 'senderId'>, id: number | string): Standing =>
  standings[String(id)] ?? { role: String(senderId) === String(id) ? 'ADMIN' : 'GUEST', presence: 'UNSET' }

export interface Viewer {
  uid: number
  /** Administers the group. */
  isAdmin: boolean
  /** Only looks on in the group: the service takes nothing from guests. */
  isGuest: boolean
}

export const viewerOf = (group: JsGroup): Viewer => ({ uid: Api.getUid(), isAdmin: group.canEditAdmins, isGuest: isGuest(group) })

/** What somebody may do with a meeting. */
export function rightsIn(meeting: Pick<Meeting, 'standings' | 'senderId' | 'isFinalized'>, { uid, isAdmin, isGuest }: Viewer) {
  const { role } = standingOf(meeting, uid)
  const mayAct = !isGuest && (isAdmin || (role !== 'GUEST' && !meeting.isFinalized))
  return {
    /** Its fields, people, agenda and approvals. Closed minutes are open to administrators of the group alone. */
    canEdit: mayAct,
    canMove: mayAct && (isAdmin || role === 'ADMIN'),
    canDelete: mayAct && (isAdmin || meeting.senderId === uid),
  }
}

/** The roles that somebody may give to a person of this role: the own one and those below it. */
export function rolesToGive(own: Role, theirs: Role, isAdmin: boolean): readonly Role[] {
  if (isAdmin) return ROLES
  const allowed = ROLES.slice(ROLES.indexOf(own))
  return allowed.includes(theirs) ? allowed : []
}

/** Those without a date first, the newest on top; then the others, the latest on top. */
export const inOrder = <Shown extends Pick<Meeting, 'date' | 'sentAt'>>(meetings: readonly Shown[]): Shown[] =>
  [...meetings].sort((a, b) => {
    if (a.date === null || b.date === null) return a.date === b.date ? b.sentAt - a.sentAt : a.date === null ? -1 : 1
    return b.date - a.date
  })

/** The approvals of a meeting, also those that only name a point of its agenda. */
export function approvalsOf({ agendas, approvals }: Pick<MeetingsState, 'agendas' | 'approvals'>, meetingId: string): Approval[] {
  const points = new Set(agendas.filter((agenda) => agenda.meetingId === meetingId).map(({ rid }) => rid))
  return approvals.filter((approval) => approval.meetingId === meetingId || points.has(approval.agendaId))
}

/** An item and whatever makes no sense without it. */
export function getDependencies(state: MeetingsState, rid: string): string[] {
  const ids = (items: readonly { rid: string }[]) => items.map((item) => item.rid)
  if (state.agendas.some((agenda) => agenda.rid === rid)) return [rid, ...ids(state.approvals.filter(({ agendaId }) => agendaId === rid))]
  return [
    rid,
    ...ids(state.agendas.filter(({ meetingId }) => meetingId === rid)),
    ...ids(approvalsOf(state, rid)),
    ...ids(state.guests.filter(({ meetingId }) => meetingId === rid)),
  ]
}

/** What else goes with an item, for the question before it is deleted. */
export function goingWith(state: MeetingsState, rid: string): (readonly [effect: string, count: number])[] {
  const gone = new Set(getDependencies(state, rid).filter((one) => one !== rid))
  const count = (items: readonly { rid: string }[]) => items.filter((item) => gone.has(item.rid)).length
  return [
    ['agendas', count(state.agendas)],
    ['approvals', count(state.approvals)],
  ]
}

/** What happens between two moments, both included. */
export const meetingsBetween = ({ meetings }: Pick<MeetingsState, 'meetings'>, from: number, to: number): Meeting[] =>
  meetings.filter(({ date }) => date !== null && date >= from && date <= to)
export const approvalsBetween = ({ approvals }: Pick<MeetingsState, 'approvals'>, from: number, to: number): Approval[] =>
  approvals.filter(({ dueDate }) => dueDate !== null && dueDate >= from && dueDate <= to)

const MOBILE = /^(?:\+98|0098|0)?(9\d{9})$/

/** A phone number as guests are invited with it: an Iranian one in one form, any other as it was written. Null for anything else. */
export function phoneOf(typed: string): string | null {
  const digits = latinDigits(typed).replace(/[\s()-]/g, '')
  const iranian = MOBILE.exec(digits)?.[1]
  return iranian ? `0${iranian}` : isForeignPhone(digits) ? digits : null
}

export const isEmail = (typed: string): boolean => /^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/.test(typed)
