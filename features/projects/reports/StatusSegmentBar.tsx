/*
 * Draws the tasks as one row of coloured segments, each as wide as its status has tasks, in the
 * order of PROJECT_STATUS_ORDER. The title of a segment is its tooltip, and all titles joined are
 * what a screen reader says.
 */
import { useIntl } from 'react-intl'
import { commaText, localizeDigits } from '../../../app/texts'
import { cx } from '../../../ui/kit/components/cx'
import { PROJECT_STATUS_LABELS, PROJECT_STATUS_ORDER, type ProjectTaskStatus, STATUS_COLORS } from '../model'

/** How many tasks are in which state, as a thin bar. */
export function StatusSegmentBar({
  counts,
  total,
  className,
}: {
  counts: Record<ProjectTaskStatus, number>
  total: number
  className?: string
}) {
  const intl = useIntl()
  // Empty statuses go first, or each would still add a gap to the row. With 3 tasks DOING and 1
  // DONE, the flex values 3 and 1 split the width into three quarters and one quarter.
  const segments = PROJECT_STATUS_ORDER.filter((status) => counts[status] > 0).map((status) => ({
    status,
    title: `${localizeDigits(counts[status])} ${intl.formatMessage({ id: PROJECT_STATUS_LABELS[status] })}`,
  }))
  return (
    <div
      role="progressbar"
      aria-valuemin={0}
      aria-valuemax={total}
      aria-valuenow={counts.DONE}
      aria-valuetext={commaText(segments.map(({ title }) => title))}
      aria-label={intl.formatMessage({ id: 'project.reports.tasksReportByStatus' })}
      className={cx('flex h-1.5 gap-px overflow-hidden rounded-full', className)}
    >
      {segments.map(({ status, title }) => (
        <span key={status} title={title} style={{ flex: counts[status], backgroundColor: STATUS_COLORS[status] }} />
      ))}
    </div>
  )
}
