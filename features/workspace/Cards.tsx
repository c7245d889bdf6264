/*
 * Draws tasks and approvals of the workspace as cards, and knows the way from such an entry to its
 * group. A card is pressed through its title, whose area is stretched over the whole card, while
 * the menu of a task lies above that area. Task cards look up the live group of their entry, since
 * the rights shown in the menu depend on it. Which groups were already asked for is remembered
 * once for all cards.
 */
import { type ReactNode, useEffect, useId } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsGroup } from '../../api'
import { useIsPending } from '../../app/bridge/pending'
import { openModal } from '../../app/modals'
import { isGuest } from '../../app/peers/group'
import { useGroup } from '../../app/peers/live'
import { groupPeer } from '../../app/peers/peer'
import { localizeDigits } from '../../app/texts'
import { ChipLabel } from '../../ui/kit/components/ChipLabel'
import { cx } from '../../ui/kit/components/cx'
import { DynamicLabels } from '../../ui/kit/components/DynamicLabels'
import { IconButton } from '../../ui/kit/components/IconButton'
import { UNDER_WAY } from '../../ui/kit/components/Spinner'
import { useNavigateKeepSearch } from '../../ui/kit/hooks/router'
import { CalendarIcon, ClockIcon, LockIcon, MoreVerticalIcon } from '../../ui/kit/icons'
import { cutOff } from '../../ui/kit/text/cut-off'
import { EmojiText } from '../../ui/kit/text/EmojiText'
import { openMenu } from '../../ui/main/menus/menu'
import { TaskStatusChip } from '../projects/board/TaskStatusChip'
import { taskCommands } from '../projects/board/task-commands'
import { isTaskOverdue, normalizeColor, taskRights } from '../projects/model'
import type { ApprovalEntry, TaskEntry } from './agenda'
import { clock, longDay, shortDay } from './date-texts'

/** Goes to the group that something belongs to, and opens it there. */
export function useOpenEntry() {
  // Keeps the search part of the address while the path changes to that of the group.
  const go = useNavigateKeepSearch()
  return {
    group: ({ id }: JsGroup) => void go(`/im/g${id}`),
    // Takes only group and task, so that callers without a whole entry can use it too. The
    // navigation isn't waited for: the task opens over whatever is shown at that moment, and the
    // group comes up beneath it.
    task({ group, task }: Pick<TaskEntry, 'group' | 'task'>) {
      void go(`/im/g${group.id}`)
      openModal('task', { gid: group.id, taskId: task.rid })
    },
  }
}

/**
 * `relative` is needed by `OPENER`: its stretched area is placed against the nearest positioned
 * ancestor. Without it a press beside the card could open the task.
 */
const CARD =
  'relative flex flex-col gap-2.5 rounded-2xl border border-dividerBorder bg-background-backgroundPaper p-4 transition-[border-color,box-shadow] duration-150 hover:border-primary/45 hover:shadow-2'

/** The name fills its card, so that a press anywhere opens it; what can be pressed by itself lies above. */
export const OPENER =
  'min-w-0 flex-1 text-start outline-none after:absolute after:inset-0 after:rounded-[inherit] focus-visible:after:outline-2 focus-visible:after:outline-primary'

/**
 * Text and icon get their colour together, the icon through `--icon-color`, so a late date turns
 * red as a whole.
 */
const Fact = ({ icon, isLate, children }: { icon: ReactNode; isLate?: boolean; children: ReactNode }) => (
  <span
    className={cx(
      'inline-flex items-center gap-1.5',
      isLate ? 'text-error [--icon-color:var(--color-error)]' : 'text-typo-secondary [--icon-color:var(--color-text-secondary)]',
    )}
  >
    {icon}
    {children}
  </span>
)

/**
 * Ids of the groups asked for since the page was loaded. It lives outside the components, so that
 * ten tasks of one group ask once and not ten times, also after the cards were unmounted and came
 * back.
 */
const asked = new Set<number>()

/** A group that wasn't opened since the start may lack what the own user may do in it. */
function useRights(known: JsGroup): JsGroup {
  // The copy that came with the entry serves until a live group is there, so a card never waits
  // for its group.
  const group = useGroup(known.id) ?? known
  useEffect(() => {
    // The id is noted before the call, so that the other cards of the same group, whose effects
    // run right after this one, already find it.
    if (asked.has(known.id)) return
    asked.add(known.id)
    Api.onUserVisible(groupPeer(known.id))
  }, [known.id])
  return group
}

/**
 * A task with its tags, its state and its date. The button for the menu has `z-1` because the
 * opener's area covers the card: without it a press on the menu would open the task instead.
 * Guests get no menu at all.
 */
export function WorkspaceTaskCard({
  entry,
  isSupervision,
  isConfidential,
}: {
  entry: TaskEntry
  /**
   * The own user only supervises this task. It gets a chip that says so, and its date isn't
   * coloured as late.
   */
  isSupervision?: boolean
  /** Says above the task that few may see it. */
  isConfidential?: boolean
}) {
  const intl = useIntl()
  const open = useOpenEntry()
  // `isDay` says that the time stands for a day as a whole. Only the date is shown then, as an
  // hour would claim more than is known.
  const { task, time, isDay } = entry
  const group = useRights(entry.group)
  // While something about the task is pending, the card is dimmed by `UNDER_WAY` and reported as
  // busy to screen readers.
  const isPending = useIsPending(task.rid)
  // The same task may stand there twice: to be done, and to be supervised.
  const facts = useId()
  // Worked out from the live group and not from the entry's copy, so the commands in the menu
  // follow once the group has been brought up to date.
  const rights = taskRights(task, group, isGuest(group), Api.getUid())
  return (
    <article className={cx(CARD, isPending && UNDER_WAY)} aria-busy={isPending} data-testid="workspace-task">
      {isConfidential && (
        <p className="-mx-4 -mt-4 flex items-center gap-2 rounded-t-2xl bg-typo-primary px-4 py-2 text-background-backgroundPaper text-xs [--icon-color:var(--color-background-paper)]">
          <LockIcon className="w-4 shrink-0" />
          {intl.formatMessage({ id: 'workspace.task.confidentialNotice' })}
        </p>
      )}
      <div className="flex items-start gap-1">
        <button type="button" onClick={() => open.task(entry)} className={OPENER} aria-describedby={facts}>
          <span className="line-clamp-2 font-medium text-sm text-typo-primary leading-6 [overflow-wrap:anywhere]">
            {task.number !== undefined && (
              <span className="me-1.5 text-typo-secondary">
                <bdi dir="ltr">#{localizeDigits(task.number)}</bdi>
              </span>
            )}
            <bdi>
              <EmojiText text={task.title} />
            </bdi>
          </span>
          <span className="sr-only">{intl.formatMessage({ id: 'workspace.task.open' })}</span>
        </button>
        {!isGuest(group) && (
          <IconButton
            size="small"
            className="relative z-1 -me-2 -mt-1.5"
            aria-label={intl.formatMessage({ id: 'more' })}
            tooltip={false}
            aria-haspopup="menu"
            data-testid="workspace-task-menu"
            onPress={({ target }) => openMenu(target, taskCommands(task, group, rights))}
          >
            <MoreVerticalIcon color="secondary" fontSize="small" />
          </IconButton>
        )}
      </div>
      {task.description && (
        <p className="line-clamp-2 text-sm text-typo-secondary leading-6 [overflow-wrap:anywhere]" dir="auto">
          <EmojiText text={task.description} />
        </p>
      )}
      {task.tags.length > 0 && (
        <DynamicLabels
          items={task.tags.map((tag) => ({ id: tag.rid, data: tag }))}
          height={60}
          renderItems={({ title, color }) => <ChipLabel text={title} backgroundColor={normalizeColor(color)} />}
          renderReminder={({ reminder }) => (
            <ChipLabel text={`+ ${intl.formatMessage({ id: 'modals.meeting.moreTags' }, { count: reminder })}`} />
          )}
        />
      )}
      <div id={facts} className="flex flex-wrap items-center gap-x-3 gap-y-1.5 text-xs leading-5">
        <TaskStatusChip status={task.status} isAccepted={task.isAccepted} showTitle />
        {isSupervision && <ChipLabel text={intl.formatMessage({ id: 'workspace.supervisor' })} />}
        <Fact icon={<CalendarIcon className="w-4" />} isLate={!isSupervision && isTaskOverdue(task)}>
          {isDay ? shortDay(time) : `${shortDay(time)} – ${clock(time)}`}
        </Fact>
        <GroupName group={group} />
      </div>
    </article>
  )
}

/**
 * `bdi` keeps a name written in the other direction from disturbing the date beside it, and
 * `min-w-0` lets a long name shrink within its row instead of pushing the others out.
 */
export const GroupName = ({ group }: { group: JsGroup }) => (
  <bdi className={cx(cutOff(group.name), 'min-w-0 max-w-48 text-typo-secondary text-xs')}>
    <EmojiText text={group.name} />
  </bdi>
)

/**
 * An approval is opened by going to its group, as there is no modal for it here. Nothing else on
 * the card can be pressed, so it needs no menu and no `z-1`. Day and hour are two facts, each with
 * its own icon, where a task joins them into one.
 */
export function ApprovalCard({ entry: { approval, group, time } }: { entry: ApprovalEntry }) {
  const intl = useIntl()
  const open = useOpenEntry()
  return (
    <article className={CARD} data-testid="workspace-approval">
      <div className="flex items-start gap-2">
        <button type="button" onClick={() => open.group(group)} className={OPENER}>
          <span className="line-clamp-2 font-medium text-sm text-typo-primary leading-6 [overflow-wrap:anywhere]">
            <bdi>
              <EmojiText text={approval.title} />
            </bdi>
          </span>
        </button>
        <ChipLabel text={intl.formatMessage({ id: 'modals.meeting.approval' })} className="shrink-0" />
      </div>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1.5 text-xs leading-5">
        <Fact icon={<CalendarIcon className="w-4" />}>{longDay(time)}</Fact>
        <Fact icon={<ClockIcon className="w-4" />}>{clock(time)}</Fact>
        <GroupName group={group} />
      </div>
    </article>
  )
}
