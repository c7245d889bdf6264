/*
 * Shows a project's unarchived tasks as a chart, with a table beside it and a filter of lists in
 * the corner. Tasks pass through two filters, archived and hidden, before they become rows; the
 * maps by id are made from those same rows, for the side table to look up. Pressing a bar or a
 * table row opens the task's modal.
 */
import { useMemo, useState } from 'react'
import { openModal } from '../../../app/modals'
import { commaText, percentText } from '../../../app/texts'
import type { FeatureViewProps } from '../../../ui/conversation/page/feature-screen'
import { specialFields } from '../model'
import { useProject } from '../use-project'
import { GanttChart } from './chart/GanttChart'
import type { GanttOptions } from './chart/options'
import { describeDates } from './chart/popup'
import { spanOf } from './chart/tasks'
import { GanttListFilter } from './GanttListFilter'
import { TableHead, TableRow } from './GanttTaskTable'
import { laneOf, listsOf, toChartTask } from './rows'

const NONE: ReadonlySet<string> = new Set()

/**
 * Kept outside the component so that each render passes the same object.
 */
const OPTIONS: Partial<GanttOptions> = {
  bar_corner_radius: 8,
  bar_height: 34,
  container_height: 'fill',
  infinite_padding: false,
  // A press opens the task.
  popup_on: 'hover',
  view_mode_select: true,
}

/** The project's tasks over time. Their dates are changed in the task itself. */
export default function ProjectGanttPage({ group }: FeatureViewProps) {
  const project = useProject(group)
  const [mode, setMode] = useState('Week')
  const [hidden, setHidden] = useState(NONE)
  // Still holds the tasks of hidden lists, because the filter is given its lists from here and
  // must offer them for showing again. Empty while there is no project.
  const tasks = useMemo(() => project?.tasks.filter(({ isArchived }) => !isArchived) ?? [], [project])
  // Rows and byId come from the same shown tasks. The lookups in side count on a row's id being
  // the task's rid, and on finding an entry for it.
  const { rows, byId } = useMemo(() => {
    const shown = tasks.filter((task) => !hidden.has(laneOf(task)))
    const fields = specialFields(group)
    return { rows: shown.map((task) => toChartTask(task, fields)), byId: new Map(shown.map((task) => [task.rid, task])) }
  }, [tasks, hidden, group])
  const open = (taskId: string) => openModal('task', { gid: group.id, taskId })
  const progress = useMemo(() => new Map(rows.map((row) => [row.id, row.progress])), [rows])
  // Holds null for a row that has no bar, whether its dates are missing or refused.
  const spans = useMemo(() => new Map(rows.map((row) => [row.id, spanOf(row)])), [rows])
  return (
    <GanttChart
      tasks={rows}
      options={OPTIONS}
      mode={mode}
      onModeChange={setMode}
      onPress={open}
      corner={
        <>
          <GanttListFilter title={group.name} lists={listsOf(tasks)} hidden={hidden} onChange={setHidden} />
          <TableHead />
        </>
      }
      side={(id) => {
        const span = spans.get(id)
        // Without a span there are no facts. No excluded days are passed, so the count covers the
        // whole span.
        const facts = span ? commaText([describeDates(span), percentText(progress.get(id)!, 0)]) : undefined
        return <TableRow task={byId.get(id)!} facts={facts} onPress={() => open(id)} />
      }}
    />
  )
}
