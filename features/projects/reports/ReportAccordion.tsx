/*
 * Renders a collapsible panel that splits one list of tasks among owners and shows the figures of
 * each under a header that the caller draws. The caller holds the open state and the time, while
 * the typed search lives here. On each render groupTasks narrows the owners by that search and
 * pairs them with their tasks, and TaskFigures turns each such list into a bar and a few facts
 * through figuresOf.
 */
import { type ReactNode, useState } from 'react'
import { useIntl } from 'react-intl'
import { percentText, unitText } from '../../../app/texts'
import { Panel } from '../../../ui/kit/components/Panel'
import { SearchBar } from '../../../ui/kit/components/SearchBar'
import type { CompiledTask } from '../model'
import { figuresOf, formatReportDate, groupTasks } from './figures'
import { Fact, Heading } from './parts'
import { StatusSegmentBar } from './StatusSegmentBar'

/** The tasks of each person, or of each tag, with a search for its name. */
export function ReportAccordion<Owner extends { id: string; name: string }>({
  kind,
  icon,
  title,
  owners,
  tasks,
  belongs,
  header,
  isOpen,
  onToggle,
  now,
}: {
  /**
   * Becomes part of the message ids for an empty list, such as project.reports.noTagFound, so a
   * further kind needs both of its messages. Member also selects the wording around the share of
   * done tasks.
   */
  kind: 'Member' | 'Tag'
  icon: ReactNode
  title: string
  owners: readonly Owner[]
  tasks: readonly CompiledTask[]
  /**
   * Asked for each pair of task and owner, so a task that fits two owners is counted under both.
   */
  belongs: (task: CompiledTask, owner: Owner) => boolean
  header: (owner: Owner) => ReactNode
  isOpen: boolean
  onToggle: () => void
  now: number
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const [search, setSearch] = useState('')
  // Owners without tasks are missing here as well as those that the search hides, so an empty
  // result has two causes. The trimmed search decides below which of the two texts is shown.
  const groups = groupTasks(owners, tasks, belongs, search)
  return (
    <Panel
      isOpen={isOpen}
      onChange={onToggle}
      title={<Heading icon={icon}>{title}</Heading>}
      className="rounded-2xl border border-dividerBorder p-2"
    >
      <SearchBar value={search} onChange={setSearch} placeholder={text('project.common.search')} className="mb-3" />
      <ul className="-me-2 flex max-h-100 flex-col gap-3 overflow-y-auto [scrollbar-gutter:stable]">
        {groups.map(({ owner, tasks: own }) => (
          <li key={owner.id} className="flex flex-col gap-3 rounded-xl bg-background-backgroundLight p-4">
            {header(owner)}
            <TaskFigures tasks={own} isPerson={kind === 'Member'} now={now} />
          </li>
        ))}
        {groups.length === 0 && (
          <li className="py-8 text-center text-sm text-typo-secondary">
            {text(search.trim() ? `project.reports.no${kind}SearchResult` : `project.reports.no${kind}Found`)}
          </li>
        )}
      </ul>
    </Panel>
  )
}

function TaskFigures({ tasks, isPerson, now }: { tasks: readonly CompiledTask[]; isPerson: boolean; now: number }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // The deadline is null only if no task has a due date; a dash then stands for it and
  // requiredDays is 0.
  const { counts, total, donePercent, deadline, overdue, requiredDays } = figuresOf(tasks, now)
  const works = (count: number) => intl.formatMessage({ id: 'project.common.work' }, { count })
  const share = percentText(donePercent)
  return (
    <>
      <StatusSegmentBar counts={counts} total={total} />
      <dl className="flex flex-col gap-2">
        <Fact name={text('project.reports.totalTasks')}>
          {works(total)} ({isPerson ? intl.formatMessage({ id: 'project.statuses.shareDone' }, { share }) : share})
        </Fact>
        <Fact name={text('project.reports.tasksDeadline')}>{deadline === null ? '—' : formatReportDate(deadline)}</Fact>
        <Fact name={text('project.reports.overdueTasks')}>{works(overdue)}</Fact>
        <Fact name={text('project.reports.requiredDurationToFinishTasks')}>{unitText(requiredDays, 'day')}</Fact>
      </dl>
    </>
  )
}
