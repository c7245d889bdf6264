/*
 * Renders the summary of a project's report: a ring of statuses, a card with the timeline and a
 * card that lists the statuses with their shares. The counts come from one call of `figuresOf`, so
 * the ring and both cards agree with each other. The caller passes `now`, and the overdue tasks,
 * the remaining days and the deadline are all measured against that same moment. Nothing is kept
 * in state, so new tasks or a new `now` simply give new figures.
 */
import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { setting } from '../../../app/peers/group'
import { dayHere, percentText, unitText } from '../../../app/texts'
import { Doughnut } from '../../../ui/elements/Doughnut'
import { ChartIcon, ClockIcon, ProjectReportIcon } from '../../../ui/kit/icons'
import { blackOrWhiteText } from '../../../ui/kit/theme/color'
import { StatusIcon } from '../board/TaskStatusChip'
import { daysBetween } from '../days'
import { type CompiledTask, PROJECT_STATUS_LABELS, PROJECT_STATUS_ORDER, STATUS_COLORS } from '../model'
import { figuresOf, formatReportDate, percentOf, REPORT_STATUSES, remainingDays } from './figures'
import { Fact, Heading } from './parts'

/** The whole project: a ring of states, its dates, and how many tasks are in which state. */
export function Overview({ tasks, group, now }: { tasks: readonly CompiledTask[]; group: JsGroup; now: number }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // `counts` is looked up by status in two places: the ring goes through `PROJECT_STATUS_ORDER`,
  // the last card through `REPORT_STATUSES`. A status added to either needs its colour and label
  // in the model too. `total` is the whole that the percentages refer to.
  const { counts, total, done, overdue } = figuresOf(tasks, now)
  // The number goes into the message instead of being put before it, so that each language can
  // place it and form its own plural.
  const works = (count: number) => intl.formatMessage({ id: 'project.common.work' }, { count })
  return (
    <section className="flex flex-col gap-4 rounded-2xl border border-dividerBorder p-4">
      <Heading icon={<ChartIcon />}>{text('project.reports.projectOverviewReport')}</Heading>
      <div className="mx-auto aspect-square w-full max-w-72">
        <Doughnut
          name={text('project.reports.tasksReportByStatus')}
          fontSize={11}
          slices={PROJECT_STATUS_ORDER.map((status) => ({
            id: status,
            value: counts[status],
            color: STATUS_COLORS[status],
            textColor: blackOrWhiteText(STATUS_COLORS[status]),
            text: works(counts[status]),
            title: `${text(PROJECT_STATUS_LABELS[status])}: ${works(counts[status])}`,
          }))}
        />
      </div>
      <Card>
        <Heading icon={<ClockIcon />}>{text('project.reports.projectTimelineReport')}</Heading>
        <dl className="flex flex-col gap-2.5">
          <Fact name={text('project.reports.completedTasksOnDueDate')}>{works(done)}</Fact>
          <Fact name={text('project.reports.overdueTasks')}>{works(overdue)}</Fact>
          <Deadline group={group} now={now} />
          <Fact name={text('project.reports.requiredDurationToFinishProject')}>{unitText(remainingDays(tasks, now), 'day')}</Fact>
        </dl>
      </Card>
      <Card>
        <Heading icon={<ProjectReportIcon />}>{text('project.reports.tasksReportByStatus')}</Heading>
        <dl className="flex flex-col gap-2.5">
          {REPORT_STATUSES.map((status) => (
            <Fact
              key={status}
              color={STATUS_COLORS[status]}
              icon={<StatusIcon status={status} />}
              name={text(PROJECT_STATUS_LABELS[status])}
            >
              {works(counts[status])} <span className="text-typo-secondary">({percentText(percentOf(counts[status], total))})</span>
            </Fact>
          ))}
        </dl>
      </Card>
    </section>
  )
}

const Card = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-col gap-4 rounded-xl bg-background-backgroundLight p-4">{children}</div>
)

/** Until when the project is to be finished, if somebody said so. */
function Deadline({ group, now }: { group: JsGroup; now: number }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // The setting falls back to 0, and a deadline that comes out as zero or null leaves the row out.
  const deadline = dayHere(setting(group, 'meta-due-date', 0))
  if (!deadline) return null
  // Negative once the deadline has passed. With -1 the date stands alone in the colour of errors,
  // with 0 the text for today follows it, and with 3 the message for days to come, with 3 as its
  // count. The conditions exclude each other, so at most one text is added.
  const days = daysBetween(now, deadline)
  return (
    <Fact name={text('project.reports.projectDeadline')}>
      <span className={days < 0 ? 'text-error' : undefined}>{formatReportDate(deadline)}</span>
      {days === 0 && ` - ${text('project.reports.dueToday')}`}
      {days > 0 && ` - ${intl.formatMessage({ id: 'project.common.dayLater' }, { count: days })}`}
    </Fact>
  )
}
