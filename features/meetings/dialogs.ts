import type { PickablePeer } from '../../ui/kit/components/fields/PeoplePicker'
import { dialogs } from '../../ui/main/modals/dialog'

export interface AgendaPoint {
  title: string
  description: string
  /** Epoch milliseconds. */
  date: number | null
  people: readonly PickablePeer[]
}

declare module '../../app/modals' {
  interface Modals {
    /** A meeting to see and change, or a new one for `null`. */
    meeting: { gid: number; rid: string | null }
    /** A point of a meeting's agenda, or something that was decided there; a new one for `null`. */
    meetingItem: { gid: number; meetingId: string; kind: 'agenda' | 'approval'; rid: string | null }
    /** Only the form for a point to talk about: whoever opens it says what becomes of it, and closes it. */
    meetingAgenda: Partial<AgendaPoint> & { onSubmit: (point: AgendaPoint) => void }
    /** The group's tags. With `onChoose` some of them can be ticked. */
    meetingTags: { gid: number; chosen?: readonly string[]; onChoose?: (rids: readonly string[]) => void }
    /** Who takes part. People from outside can be invited once the meeting exists. */
    meetingInvite: { gid: number; meetingId: string | null; members: readonly number[]; onChoose: (uids: readonly number[]) => void }
    /** The roles that the group has made up itself. */
    meetingRoles: { gid: number }
    /** The last question before minutes are closed or signed. */
    meetingMinutes: { gid: number; rid: string; step: 'finalize' | 'sign' }
  }
}

export default dialogs({
  meeting: () => import('./editor/MeetingModal'),
  meetingAgenda: () => import('./editor/MeetingAgendaModal'),
  meetingInvite: () => import('./people/InviteModal'),
  meetingItem: () => import('./editor/ItemModal'),
  meetingMinutes: () => import('./editor/MinutesModal'),
  meetingRoles: () => import('./people/MeetingRolesModal'),
  meetingTags: () => import('./editor/TagsModal'),
})
