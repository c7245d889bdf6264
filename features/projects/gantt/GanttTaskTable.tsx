/*
 * Draws the head and the rows of the table beside the chart. Both use the same grid classes, which
 * is what keeps the headings above their cells, so a change of the columns has to fit both. A row
 * is one single button, with the name, the members and the status inside it.
 */
import { useIntl } from 'react-intl'
import { localizeDigits } from '../../../app/texts'
import { cx } from '../../../ui/kit/components/cx'
import { EmojiText } from '../../../ui/kit/text/EmojiText'
import { PersonAvatar } from '../board/Person'
import { TaskStatusChip } from '../board/TaskStatusChip'
import type { CompiledTask } from '../model'

// The columns beside the chart. Where there is little room the names keep it.
const COLUMNS =
  'grid w-full grid-cols-[minmax(0,1fr)] items-center gap-1 ps-4 pe-2 text-start laptop:grid-cols-[minmax(0,1fr)_3.75rem_2.75rem]'
/**
 * Below the laptop width these cells are not displayed at all and take no place in the grid, which
 * then has one column for the name. Their number has to match the two fixed widths above.
 */
const WIDE = 'hidden laptop:flex'

export function TableHead() {
  const intl = useIntl()
  return (
    <div className={cx(COLUMNS, 'h-9 text-typo-secondary text-xs')}>
      <span className="truncate">{intl.formatMessage({ id: 'gantt.taskName' })}</span>
      <span className={cx(WIDE, 'justify-center')}>{intl.formatMessage({ id: 'gantt.members' })}</span>
      <span className={cx(WIDE, 'justify-center')}>{intl.formatMessage({ id: 'gantt.status' })}</span>
    </div>
  )
}

/** `facts` are what its bar shows, for those who don't see it. */
export function TableRow({ task, facts, onPress }: { task: CompiledTask; facts: string | undefined; onPress: () => void }) {
  // The first member gets the picture and the rest become a number: four members show one avatar
  // and +3. With no members `person` is undefined and the cell stays empty.
  const [person, ...others] = task.memberIds
  return (
    <button type="button" onClick={onPress} data-testid={`gantt-row-${task.title}`} className={cx(COLUMNS, 'h-full outline-offset-[-2px]')}>
      <span className="flex min-w-0 text-sm text-typo-primary" title={task.title}>
        <span dir="auto" className="truncate">
          <EmojiText text={task.title} />
        </span>
        {facts && <span className="sr-only"> ({facts})</span>}
      </span>
      <span className={cx(WIDE, 'items-center justify-center gap-1')}>
        {others.length > 0 && (
          <bdi dir="ltr" className="rounded-full bg-primary px-1.5 text-primary-contrastText text-xs leading-5">
            +{localizeDigits(others.length)}
          </bdi>
        )}
        {person !== undefined && <PersonAvatar uid={person} />}
      </span>
      <span className={cx(WIDE, 'justify-center')}>
        <TaskStatusChip status={task.status} isAccepted={task.isAccepted} />
      </span>
    </button>
  )
}
