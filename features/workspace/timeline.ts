import type { JsGroup } from '../../api'
import type { Agenda } from './agenda'
import { isIn, type Span } from './calendar'

export type Tag = 'project' | 'start' | 'meeting' | 'approval'

export interface TimelineEvent {
  id: string
  title: string
  time: number
  /** Its hour says nothing. */
  isDay?: boolean
  tag: Tag
  group: JsGroup
  /** Given for what a dialog shows. */
  taskId?: string
  meetingId?: string
}

/** What happens within a span of time, in order. */
export function eventsOf(agenda: Agenda, span: Span): TimelineEvent[] {
  const tasks = (tag: Tag, entries: Agenda['tasks']): TimelineEvent[] =>
    entries.map(({ task, group, time, isDay }) => ({
      id: `${tag} ${task.rid} ${time}`,
      title: task.title,
      time,
      isDay,
      tag,
      group,
      taskId: task.rid,
    }))
  return [
    ...tasks('project', agenda.tasks),
    ...tasks('project', agenda.supervisions),
    ...tasks('start', agenda.starts),
    ...agenda.meetings.map(
      ({ meeting: { rid, title }, group, time }): TimelineEvent => ({ id: rid, title, time, tag: 'meeting', group, meetingId: rid }),
    ),
    ...agenda.approvals.map(
      ({ approval: { rid, title }, group, time }): TimelineEvent => ({ id: rid, title, time, tag: 'approval', group }),
    ),
  ]
    .filter(({ time }) => isIn(span, time))
    .sort((a, b) => a.time - b.time || a.title.localeCompare(b.title))
}

/** How many cards stand side by side in an hour, always at least one. */
export const capacityOf = (width: number): number => Math.max(1, Math.floor((width - 16) / 300))
