import { useEffect, useMemo, useState } from 'react'
import { Api, type JsGroup } from '../../api'
import { useConversations } from '../../app/chat/dialogs'
import { featureState } from '../../app/features/group-items'
import { dayHere, getLanguage, isKeptDay } from '../../app/texts'
import type { Approval, Meeting, MeetingsState } from '../meetings/model'
import { approvalsBetween, meetingsBetween } from '../meetings/rules'
import type { CompiledTask, ProjectState } from '../projects/model'
import { compileProject } from '../projects/use-project'
import { conventionsOf, isIn, monthAround, normalizeEpochMs, type Span } from './calendar'

/** Something of the own user's, at its time. */
export interface TaskEntry {
  task: CompiledTask
  group: JsGroup
  /** Noon, where it is the day that counts. */
  time: number
  isDay: boolean
}
export interface MeetingEntry {
  meeting: Meeting
  state: MeetingsState
  group: JsGroup
  time: number
}
export interface ApprovalEntry {
  approval: Approval
  group: JsGroup
  time: number
}

export interface Agenda {
  tasks: readonly TaskEntry[]
  supervisions: readonly TaskEntry[]
  starts: readonly TaskEntry[]
  meetings: readonly MeetingEntry[]
  approvals: readonly ApprovalEntry[]
}

const inTime = <Entry extends { time: number }>(entries: Entry[]): Entry[] => entries.sort((a, b) => a.time - b.time)

type Tasks = Pick<Agenda, 'tasks' | 'supervisions' | 'starts'>

/** What somebody has to do, look after and begin in a span of time. Archived tasks are over. */
export function tasksIn(projects: readonly { group: JsGroup; tasks: readonly CompiledTask[] }[], span: Span, uid: number): Tasks {
  const all = projects.flatMap(({ group, tasks }) => tasks.filter(({ isArchived }) => !isArchived).map((task) => ({ group, task })))
  const pick = (date: 'dueDate' | 'supervisionDate' | 'startDate', people: 'memberIds' | 'supervisorIds') =>
    inTime(
      all.flatMap((entry) => {
        const kept = normalizeEpochMs(entry.task[date])
        const time = kept && dayHere(kept)
        return isIn(span, time) && entry.task[people].includes(uid) ? [{ ...entry, time, isDay: isKeptDay(kept!) }] : []
      }),
    )
  return {
    tasks: pick('dueDate', 'memberIds'),
    supervisions: pick('supervisionDate', 'supervisorIds'),
    starts: pick('startDate', 'memberIds'),
  }
}

export function meetingsIn(groups: readonly { group: JsGroup; state: MeetingsState }[], { from, to }: Span, uid: number) {
  return {
    meetings: inTime(
      groups.flatMap(({ group, state }) =>
        meetingsBetween(state, from, to)
          // Also for the person who called the meeting.
          .filter(({ members, senderId }) => members.includes(uid) || senderId === uid)
          .map((meeting): MeetingEntry => ({ meeting, state, group, time: meeting.date! })),
      ),
    ),
    approvals: inTime(
      groups.flatMap(({ group, state }) =>
        approvalsBetween(state, from, to)
          .filter(({ members }) => members.includes(uid))
          .map((approval): ApprovalEntry => ({ approval, group, time: approval.dueDate! })),
      ),
    ),
  }
}

/** The groups of a type that the user has, wherever they lie. The same ones as long as none comes or goes, whatever is written there. */
export function useGroups(type: 'project' | 'meeting'): readonly JsGroup[] {
  const ids = useConversations(type)
    .map(({ peer }) => peer.peer.id)
    .sort((a, b) => a - b)
    .join()
  return useMemo(
    () =>
      ids.split(',').flatMap((id) => {
        const group = id ? Api.getGroup(Number(id)) : null
        // One that the user was taken out of stays in the list, but nothing more can be learnt of it.
        return group?.isMember ? [group] : []
      }),
    [ids],
  )
}

type States<State> = Readonly<Record<number, State>>

/** What each of the groups holds, as far as it was read. */
function useStates<State extends object>(groups: readonly JsGroup[]): States<State> {
  const [states, setStates] = useState<States<State>>({})
  useEffect(() => {
    const ends = groups.map(({ id }) => {
      const store = featureState<State>(id)
      const take = () => {
        const state = store.getState()
        if (state) setStates((all) => (all[id] === state ? all : { ...all, [id]: state }))
      }
      const end = store.subscribe(take)
      take()
      return end
    })
    return () => {
      for (const end of ends) end()
    }
  }, [groups])
  return states
}

/** What the page showed last. It stands there again at once, until the groups are read. */
let last: { uid: number; from: number; agenda: Agenda } | null = null
/** So long the page waits for all groups, so that it is drawn once and not group by group. */
const PATIENCE = 1000

/** The own user's month around a day, over all projects and meeting groups; null until they are read. */
export function useWorkspaceData(projects: readonly JsGroup[], meetingGroups: readonly JsGroup[], day: number): Agenda | null {
  const projectStates = useStates<ProjectState>(projects)
  const meetingStates = useStates<MeetingsState>(meetingGroups)
  const uid = Api.getUid()
  const { from, to } = monthAround(day, conventionsOf(getLanguage()).calendar)
  const compiled = useMemo(
    () =>
      projects.flatMap((group) => {
        const state = projectStates[group.id]
        return state ? [{ group, tasks: compileProject(state, group, uid).tasks }] : []
      }),
    [projects, projectStates, uid],
  )
  const tasks = useMemo(() => tasksIn(compiled, { from, to }, uid), [compiled, from, to, uid])
  const meetings = useMemo(() => {
    const known = meetingGroups.flatMap((group) => (meetingStates[group.id] ? [{ group, state: meetingStates[group.id]! }] : []))
    return meetingsIn(known, { from, to }, uid)
  }, [meetingGroups, meetingStates, from, to, uid])
  const agenda = useMemo(() => ({ ...tasks, ...meetings }), [tasks, meetings])
  const [isLate, setLate] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setLate(true), PATIENCE)
    return () => clearTimeout(timer)
  }, [])
  const isRead = isLate || (projects.every(({ id }) => projectStates[id]) && meetingGroups.every(({ id }) => meetingStates[id]))
  useEffect(() => {
    if (isRead) last = { uid, from, agenda }
  }, [isRead, uid, from, agenda])
  if (isRead) return agenda
  return last?.uid === uid && last.from === from ? last.agenda : null
}
