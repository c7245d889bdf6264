/*
 * Draws an agenda as collapsible sections of cards under a row of filter buttons. One filter
 * value, held in WorkspaceFilters, decides which sections are rendered; the agenda itself comes
 * from the caller and is not changed here. Each Section keeps its own open state and number of
 * drawn cards, so a section that the filter takes away starts afresh when it comes back. Approvals
 * have no filter of their own and stand after the meetings in the same section.
 */
import { type ReactNode, useState } from 'react'
import { useIntl } from 'react-intl'
import { capital, localizeDigits } from '../../app/texts'
import { Button } from '../../ui/kit/components/Button'
import { cx } from '../../ui/kit/components/cx'
import { Panel } from '../../ui/kit/components/Panel'
import { BriefcaseIcon, EyeIcon, FlagIcon, MeetingIcon } from '../../ui/kit/icons'
import { MeetingCard } from '../meetings/card/MeetingCard'
import type { Agenda, MeetingEntry, TaskEntry } from './agenda'
import { ApprovalCard, useOpenEntry, WorkspaceTaskCard } from './Cards'

/**
 * The order here is the order of the buttons. Each value also ends a message id and a test id, as
 * in workspace.filters.tasks, so a new one needs its text as well as a section below.
 */
const FILTERS = ['all', 'meetings', 'tasks', 'supervision', 'start'] as const
type Filter = (typeof FILTERS)[number]

/** The month in sections, each with what it is about. Nothing is counted before all is there. */
export function WorkspaceFilters({ agenda, isWhole }: { agenda: Agenda; isWhole: boolean }) {
  const intl = useIntl()
  const [filter, setFilter] = useState<Filter>('all')
  const text = (id: string) => intl.formatMessage({ id: `workspace.${id}` })
  // With 'meetings' chosen only isShown('meetings') holds; with 'all' each section passes.
  const isShown = (own: Filter) => filter === 'all' || filter === own
  // The key joins group id and rid, so equal rids in two groups don't clash. The space keeps 1 and
  // 23 apart from 12 and 3.
  const tasks = (entries: readonly TaskEntry[], isSupervision = false) =>
    entries.map((entry) => <WorkspaceTaskCard key={`${entry.group.id} ${entry.task.rid}`} entry={entry} isSupervision={isSupervision} />)
  return (
    <div className="flex flex-col gap-3">
      <div role="group" aria-label={text('header.yourWorkspace')} className="no-scrollbar -mx-1 flex gap-2 overflow-x-auto p-1">
        {FILTERS.map((one) => (
          <button
            key={one}
            type="button"
            aria-pressed={one === filter}
            onClick={() => setFilter(one)}
            data-testid={`workspace-filter-${one}`}
            className={cx(
              'h-9 shrink-0 cursor-pointer rounded-full border px-4 text-sm outline-offset-2 transition-colors',
              one === filter
                ? 'border-primary bg-primary text-primary-contrastText'
                : 'border-dividerBorder text-typo-secondary hover:bg-background-backgroundDark',
            )}
          >
            {capital(text(`filters.${one}`))}
          </button>
        ))}
      </div>
      {isShown('tasks') && (
        <Section
          isWhole={isWhole}
          icon={<BriefcaseIcon />}
          title={text('teamProjects')}
          hint={text('teamProjectsDescription')}
          testId="team-projects"
        >
          {tasks(agenda.tasks)}
        </Section>
      )}
      {isShown('meetings') && (
        <Section isWhole={isWhole} icon={<MeetingIcon />} title={text('teamMeetings')} testId="team-meetings">
          {[
            ...agenda.meetings.map((entry) => <Meeting key={entry.meeting.rid} entry={entry} />),
            ...agenda.approvals.map((entry) => <ApprovalCard key={entry.approval.rid} entry={entry} />),
          ]}
        </Section>
      )}
      {isShown('supervision') && (
        <Section isWhole={isWhole} icon={<EyeIcon />} title={text('teamSupervisions')} testId="team-supervisions">
          {tasks(agenda.supervisions, true)}
        </Section>
      )}
      {isShown('start') && (
        <Section
          isWhole={isWhole}
          icon={<FlagIcon />}
          title={text('teamStartTasks')}
          hint={text('teamStartTasksDescription')}
          testId="team-start-tasks"
        >
          {tasks(agenda.starts)}
        </Section>
      )}
    </div>
  )
}

/** The card opens the meeting; the page goes to its group meanwhile. */
function Meeting({ entry: { meeting, group, state } }: { entry: MeetingEntry }) {
  const open = useOpenEntry()
  return (
    <div
      onClickCapture={({ target }) => {
        // Runs in the capture phase, so before the card's own click handlers and even if one of
        // them stops the event. Clicks outside a data-open element leave the group as it is.
        if (target instanceof Element && target.closest('[data-open]')) open.group(group)
      }}
    >
      <MeetingCard group={group} meeting={meeting} state={state} />
    </div>
  )
}

/**
 * Cards drawn at first and added by each press: of 45 entries 20 are seen, then 40, then all 45,
 * and the button goes.
 */
const PAGE = 20

/** Opens by itself when something comes into it, and closes when nothing is left. */
function Section({
  icon,
  title,
  hint,
  testId,
  isWhole,
  children,
}: {
  icon: ReactNode
  title: string
  hint?: string
  testId: string
  /**
   * While false, the number in the header is left out, but the cards known so far are drawn.
   */
  isWhole: boolean
  /**
   * Must be one flat array, since its length is the count and slice cuts the pages. Two lists side
   * by side in the JSX would arrive as an array of length 2, which is why meetings and approvals
   * are spread into one.
   */
  children: readonly ReactNode[]
}) {
  const intl = useIntl()
  const isFull = children.length > 0
  // What somebody chose holds until something comes into an empty section, or the last thing leaves it.
  const [chosen, setChosen] = useState({ isFull, isOpen: isFull })
  // Worked out while rendering, without an effect. A section that began empty holds isFull false;
  // the first card makes isFull true, the two differ, and it opens. If the user then closes it,
  // true is stored with the choice, and further cards leave it closed.
  const isOpen = chosen.isFull === isFull ? chosen.isOpen : isFull
  const [count, setCount] = useState(PAGE)
  return (
    <section data-testid={testId}>
      <Panel
        isOpen={isOpen}
        onChange={(next) => setChosen({ isFull, isOpen: next })}
        className="rounded-2xl bg-background-backgroundLight p-1.5"
        title={
          <span className="flex min-w-0 flex-1 items-center gap-3 py-0.5">
            <span className="flex size-10 shrink-0 items-center justify-center rounded-full bg-[color-mix(in_oklab,var(--color-primary)_12%,transparent)] [--icon-color:var(--color-primary)]">
              {icon}
            </span>
            <span className="flex min-w-0 flex-col">
              <span className="font-semibold text-sm text-typo-primary leading-6">{title}</span>
              {hint && <span className="font-normal text-typo-secondary text-xs leading-5">{hint}</span>}
            </span>
            <span className="ms-auto font-normal text-sm text-typo-secondary tabular-nums">
              {isWhole && localizeDigits(children.length)}
            </span>
          </span>
        }
      >
        <div className="flex flex-col gap-2.5">
          {children.slice(0, count)}
          {children.length > count && <Button onPress={() => setCount(count + PAGE)}>{capital(intl.formatMessage({ id: 'more' }))}</Button>}
        </div>
      </Panel>
    </section>
  )
}
