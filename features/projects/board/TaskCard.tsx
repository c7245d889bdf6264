/*
 * Draws a task as a card, either small with status and title or with all its details, and takes
 * presses, keys, drags and the context menu. The rights worked out at each render decide both
 * whether the card can be dragged and what its menu offers. A press opens the task; once onChoose
 * is given it picks the task instead, and dragging and the menu are off. Commands that move the
 * task are made from the lane's ref only when the menu opens, so the memoised card needs no redraw
 * when its neighbours change.
 */
import { type MouseEvent, memo, use, useId, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsGroup } from '../../../api'
import { serviceNow } from '../../../app/account/service-time'
import { useIsPending } from '../../../app/bridge/pending'
import { useThreadCount } from '../../../app/messages/threads'
import { openModal } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import { capital, commaText, dayHere, formatDateByLocale, isKeptDay, localizeDigits, percentText } from '../../../app/texts'
import { UnreadBadge } from '../../../ui/elements/UnreadBadge'
import { ChipLabel } from '../../../ui/kit/components/ChipLabel'
import type { MenuAnchor } from '../../../ui/kit/components/CommandMenu'
import { cx } from '../../../ui/kit/components/cx'
import { DynamicLabels } from '../../../ui/kit/components/DynamicLabels'
import { ProgressLine } from '../../../ui/kit/components/EmptyScreen'
import { Tick } from '../../../ui/kit/components/fields/choices'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { useIsTouch } from '../../../ui/kit/hooks/layout'
import { AttachmentIcon, CalendarIcon, ChatIcon, CheckboxIcon, LockIcon, MoreVerticalIcon, TextLinesIcon } from '../../../ui/kit/icons'
import { EmojiText } from '../../../ui/kit/text/EmojiText'
import { useKitTexts } from '../../../ui/kit/texts'
import { openMenu } from '../../../ui/main/menus/menu'
import { daysBetween } from '../days'
import { getTaskEndDate } from '../dependencies'
import {
  type CompiledTask,
  isConfidentialProjectGroup,
  isTaskOverdue,
  normalizeColor,
  readChecklist,
  specialFields,
  taskProgress,
  taskRights,
} from '../model'
import { useDragSource } from './drag'
import { MovesContext, moveCommands } from './moves'
import { PersonAvatar } from './Person'
import { TaskStatusChip } from './TaskStatusChip'
import { taskCommands } from './task-commands'

/**
 * How many pictures a card shows before it counts the rest: 18 members give 15 pictures and a 3
 * with a plus.
 */
const MOST_PEOPLE = 15

/**
 * The memo compares these one by one by identity, so a task, a group or a callback that is made
 * anew at each render would redraw the card each time.
 */
export interface TaskCardProps {
  task: CompiledTask
  group: JsGroup
  isGuest: boolean
  isSimple: boolean
  inArchive: boolean
  /** Given while tasks are being chosen to be copied. */
  isChosen?: boolean
  /**
   * Its presence alone puts the card into choosing; isChosen only tells whether this one is
   * picked.
   */
  onChoose?: (rid: string) => void
}

/** One task of the board. */
export const TaskCard = memo(function TaskCard({ task, group, isGuest, isSimple, inArchive, isChosen, onChoose }: TaskCardProps) {
  const { rid, title, number } = task
  // Asked on a line of its own because a hook has to run at every render; behind the check of
  // isNew it would be skipped for new tasks.
  const isUnderWay = useIsPending(rid)
  const isPending = isUnderWay || !!task.isNew
  const rights = taskRights(task, group, isGuest, Api.getUid())
  const isTouch = useIsTouch()
  // Dragging is off while tasks are chosen, so that a press that slips a little doesn't move the
  // card.
  const drag = useDragSource({ kind: 'task', rid }, rights.canDrag && !inArchive && !onChoose)
  const moves = use(MovesContext)
  const [hasMenu, setHasMenu] = useState(false)
  const fields = specialFields(group)
  const press = () => (onChoose ? onChoose(rid) : openModal('task', { gid: group.id, taskId: rid }))
  // The right click and the button with the dots both go by this, so neither offers a menu that
  // the other one withholds.
  const canHaveMenu = !isGuest && !inArchive && !onChoose
  const showMenu = (at: MenuAnchor) => {
    setHasMenu(true)
    // The deeper shadow marks the card for 300 milliseconds, whether or not the menu is still open
    // by then.
    setTimeout(() => setHasMenu(false), 300)
    // The commands that move a task need the same right as dragging it. A card outside a lane
    // finds no moves in the context and gets none of them.
    const moving = rights.canDrag && moves?.current ? moveCommands(moves.current, rid, at) : []
    openMenu(at, taskCommands(task, group, rights, moving))
  }
  const menu = (event: MouseEvent) => {
    // Comes before the check, so the browser's own menu stays away even where the card has none to
    // offer.
    event.preventDefault()
    // By keyboard there is no point of the pointer.
    if (canHaveMenu) showMenu(event.clientX || event.clientY ? { x: event.clientX, y: event.clientY } : event.currentTarget)
  }
  // Ties the title, which is the button, to the details below it, so that a screen reader reads
  // them as its description. A small card has no details, hence no reference to them.
  const facts = useId()
  return (
    // Its title is the button, and the one of the menu stands beside that: nobody reaches a button within a button.
    // biome-ignore lint/a11y/noStaticElementInteractions: a press anywhere does the same as one on the title
    <div
      data-rid={rid}
      data-testid={`project-task-${isPending ? 'pending-' : ''}${title}`}
      {...drag.props}
      onClick={press}
      onKeyDown={(event) => {
        // The focus is on the title and its keys bubble up to the card. The default is prevented
        // below because the space key would also scroll the lane.
        if (event.key !== 'Enter' && event.key !== ' ') return
        event.preventDefault()
        press()
      }}
      onContextMenu={menu}
      className={cx(
        'group/card relative flex shrink-0 cursor-pointer select-none flex-col gap-2.5 overflow-hidden rounded-xl border border-transparent bg-background-backgroundPaper p-3 text-start shadow-1 transition-[box-shadow,opacity,border-color] hover:shadow-3 dark:border-dividerBorder',
        drag.isDragging && 'opacity-40',
        hasMenu && 'shadow-3',
        isChosen && 'border-primary dark:border-primary',
      )}
    >
      {isPending && (
        <span className="absolute inset-x-0 top-0 h-0.5 overflow-hidden">
          <span className="block h-full w-full animate-pulse bg-primary" />
        </span>
      )}
      {isSimple && (
        <div className="flex items-center justify-between">
          <TaskStatusChip status={task.status} isAccepted={task.isAccepted} />
          <TaskUnreadBadge gid={group.id} rid={rid} />
        </div>
      )}
      {task.isConfidential && isConfidentialProjectGroup(group) && <Confidential />}
      <div className="flex items-start gap-2">
        {onChoose && <Tick isOn={!!isChosen} />}
        <div
          role="button"
          tabIndex={0}
          aria-pressed={onChoose && isChosen}
          aria-describedby={isSimple ? undefined : facts}
          className="line-clamp-3 min-w-0 flex-1 break-words font-medium text-sm text-typo-primary leading-5 outline-none after:pointer-events-none after:absolute after:inset-0 after:rounded-xl after:-outline-offset-2 focus-visible:after:outline-2 focus-visible:after:outline-primary"
        >
          {fields.has('taskNum') && number !== undefined && (
            <bdi dir="ltr" className="text-typo-secondary">
              #{localizeDigits(number)}
            </bdi>
          )}{' '}
          {/* On the button itself it would be read out twice. */}
          <bdi title={title}>
            <EmojiText text={title || '–'} />
          </bdi>
        </div>
        {/* Not every phone has a long press that opens menus, and few people try the right button. */}
        {canHaveMenu && <CardMenuButton name={title} isHidden={!isTouch} onOpen={showMenu} />}
      </div>
      {!isSimple && (
        <div id={facts} className="contents">
          <Details task={task} group={group} />
        </div>
      )}
    </div>
  )
})

/**
 * A hidden button is only transparent: it keeps its room, so the title doesn't wrap anew when the
 * pointer comes. It also leaves the tab order, so that the focus doesn't land on something unseen.
 */
function CardMenuButton({
  name,
  isHidden,
  onOpen,
}: {
  /**
   * Goes into the button's label, so that the menus of several cards can be told apart by ear.
   */
  name: string
  /** Until the pointer is on the card. */
  isHidden: boolean
  /**
   * Gets the button's element, so the menu is placed at the button and not at the pointer.
   */
  onOpen: (at: MenuAnchor) => void
}) {
  const text = useKitTexts()
  return (
    // A press on the button is none on the card.
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the events of its button
    <span
      className={cx('-me-2 -my-2 shrink-0', isHidden && 'opacity-0 group-hover/card:opacity-100')}
      onClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => event.stopPropagation()}
    >
      <IconButton
        size="small"
        aria-label={`${text('more')}: ${name}`}
        tooltip={false}
        // By keyboard the menu key opens it on the card itself.
        excludeFromTabOrder={isHidden}
        data-testid="task-menu"
        onPress={({ target }) => onOpen(target)}
      >
        <MoreVerticalIcon color="secondary" fontSize="small" />
      </IconButton>
    </span>
  )
}

/**
 * Drawn only if both the task is confidential and its group is of the kind that knows confidential
 * tasks; the mark on the task alone isn't enough.
 */
function Confidential() {
  const intl = useIntl()
  return (
    <p className="flex items-center gap-1.5 text-typo-secondary text-xs">
      <LockIcon color="secondary" className="w-4" />
      {intl.formatMessage({ id: 'workspace.task.confidentialNotice' })}
    </p>
  )
}

/**
 * Stands in the top row of a small card and otherwise in the first row of the details, so a card
 * has it once in either form.
 */
const TaskUnreadBadge = ({ gid, rid }: { gid: number; rid: string }) => (
  <UnreadBadge peer={groupPeer(gid)} rid={rid} className="bg-error text-(--color-error-contrast-text)" />
)

function Details({ task, group }: { task: CompiledTask; group: JsGroup }) {
  const intl = useIntl()
  // The end may be another one than the task's own dueDate. The check for overdue gets it in place
  // of dueDate, so that the colour and the day shown speak of the same date.
  const end = getTaskEndDate(task)
  // Null means that there is no progress to show. Zero is a value like others and draws an empty
  // line with its percentage.
  const progress = taskProgress(task, specialFields(group))
  // The row of people hides itself when it is empty. That works because the counters give null,
  // and not an empty element, when they have nothing to count.
  const people = task.memberIds
  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <TaskStatusChip status={task.status} isAccepted={task.isAccepted} showTitle />
        {end && <Due date={Number(end)} isOverdue={isTaskOverdue({ ...task, dueDate: end })} />}
        <span className="flex-1" />
        <TaskUnreadBadge gid={group.id} rid={task.rid} />
      </div>
      {task.tags.length > 0 && (
        <DynamicLabels
          items={task.tags.map((tag) => ({ id: tag.rid, data: tag }))}
          height={96}
          renderItems={({ title, color }) => <ChipLabel text={title} backgroundColor={normalizeColor(color)} />}
          renderReminder={({ reminder }) => (
            <ChipLabel
              text={`+${localizeDigits(reminder)}`}
              title={intl.formatMessage({ id: 'modals.meeting.moreTags' }, { count: reminder })}
            />
          )}
        />
      )}
      {progress !== null && (
        <div className="flex items-center gap-2" data-testid="task-progress">
          <span aria-hidden="true" className="flex-1">
            <ProgressLine value={progress} className="[--color-primary:var(--color-success)]" />
          </span>
          <span className="text-typo-secondary text-xs tabular-nums">{percentText(progress, 0)}</span>
        </div>
      )}
      <div className="flex min-h-7 flex-wrap items-center gap-1 empty:hidden">
        {people.slice(0, MOST_PEOPLE).map((uid) => (
          <PersonAvatar key={uid} uid={uid} className="not-first:-ms-2 ring-2 ring-background-backgroundPaper" />
        ))}
        {people.length > MOST_PEOPLE && <span className="text-typo-secondary text-xs">{localizeDigits(people.length - MOST_PEOPLE)}+</span>}
        <TaskCardCounters task={task} gid={group.id} />
      </div>
    </>
  )
}

function Due({ date, isOverdue }: { date: number; isOverdue: boolean }) {
  // The shown day and the count of days both use this time, while the check for a kept day needs
  // the date as it was stored.
  const time = dayHere(date)
  // Its hours are those of the local time zone. 00:00 and 23:00 count as a plain day, while 09:00
  // and 23:30 are shown with their hour, unless the stored date is a kept day.
  const at = new Date(time)
  // Other programs keep a day as one of its full hours at either end.
  const hasHour = !isKeptDay(date) && (at.getMinutes() !== 0 || ![0, 23].includes(at.getHours()))
  // What was due last January would read as if it were due next week.
  const hasYear = Math.abs(daysBetween(serviceNow(), time)) > 180
  // At a distance of 180 days the year is still left out, from 181 on it is there; the tooltip
  // names it in any case. Both calendars get their pattern here, so that they can't differ in
  // whether they show the year.
  const [day, jalaliDay] = hasYear ? ['DD MMMM YYYY', 'jDD jMMMM jYYYY'] : ['DD MMMM', 'jDD jMMMM']
  return (
    <span
      className={cx(
        'flex min-w-0 items-center gap-1 text-xs',
        isOverdue ? 'text-error [--icon-color:var(--color-error)]' : 'text-typo-secondary',
      )}
      title={formatDateByLocale(time, hasHour ? 'D MMMM YYYY, HH:mm' : 'D MMMM YYYY', hasHour ? 'jD jMMMM jYYYY، HH:mm' : 'jD jMMMM jYYYY')}
      data-testid="task-due"
    >
      <CalendarIcon className="w-4" />
      <span className="truncate">
        {formatDateByLocale(time, hasHour ? `${day}, HH:mm` : day, hasHour ? `${jalaliDay}، HH:mm` : jalaliDay)}
      </span>
    </span>
  )
}

/** What stands in the task besides: its discussion, its files, its checklist, its description. */
function TaskCardCounters({ task, gid }: { task: CompiledTask; gid: number }) {
  const intl = useIntl()
  // The discussion is found by the group's key together with the task's rid, the same two that the
  // unread badge goes by.
  const { messages, files } = useThreadCount(groupPeer(gid).key, task.rid)
  const items = readChecklist(task.checklist)
  // Three ticked entries of five become 3/5.
  const done = items.filter(({ checked }) => checked).length
  if (!task.description && messages === 0 && items.length === 0) return null
  const text = (id: string, values?: object) => intl.formatMessage({ id: `entities.project.card.${id}` }, { ...values })
  // What doesn't apply is false and is skipped when drawing. The title of the chat counter has
  // already been given its number, so isSaid keeps the tooltip from adding it again. The
  // description has nothing to count and shows its icon alone.
  const counters = [
    messages > 0 && { Icon: ChatIcon, title: text('hasChat', { number: localizeDigits(messages) }), value: messages, isSaid: true },
    files > 0 && { Icon: AttachmentIcon, title: capital(intl.formatMessage({ id: 'common.file' })), value: files },
    items.length > 0 && { Icon: CheckboxIcon, title: text('hasChecklist'), value: `${done}/${items.length}` },
    !!task.description && { Icon: TextLinesIcon, title: text('hasDescription'), value: '' },
  ]
  return (
    <span className="ms-auto flex items-center gap-2 text-typo-secondary text-xs [--icon-color:var(--color-text-secondary)]">
      {counters.map(
        (counter) =>
          counter && (
            <span
              key={counter.title}
              role="img"
              title={commaText([counter.title, !counter.isSaid && localizeDigits(counter.value)])}
              className="flex items-center gap-0.5"
              dir="ltr"
            >
              <counter.Icon className="w-4" />
              <span aria-hidden="true">{localizeDigits(counter.value)}</span>
            </span>
          ),
      )}
    </span>
  )
}
