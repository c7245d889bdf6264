/*
 * Draws one lane of the board: its header, a strip of statuses, its cards page by page and the
 * button for a new task. A drop is turned into a place among the drawn cards, then into the task
 * that follows that place, and handed to the caller, who does the moving. Copying begins in the
 * lane's menu, which puts the header into choosing; the chosen tasks then wait in CopiedStore
 * until a lane's menu pastes them as new tasks. Cards reach the lane's order and its moves through
 * a ref in a context.
 */
import { type DragEvent, useCallback, useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { serviceNow } from '../../../app/account/service-time'
import { ask, openModal } from '../../../app/modals'
import { useStore } from '../../../app/state'
import { localizeDigits } from '../../../app/texts'
import type { FeatureViewProps } from '../../../ui/conversation/page/feature-screen'
import { Button } from '../../../ui/kit/components/Button'
import { cx } from '../../../ui/kit/components/cx'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { MovingRows } from '../../../ui/kit/components/MovingRows'
import { AddIcon, CloseIcon, MoreVerticalIcon } from '../../../ui/kit/icons'
import { cutOff } from '../../../ui/kit/text/cut-off'
import { EmojiText } from '../../../ui/kit/text/EmojiText'
import { useKitTexts } from '../../../ui/kit/texts'
import { openMenu } from '../../../ui/main/menus/menu'
import { archiveList, deleteList } from '../deleting'
import { type CompiledTask, canCreateTask, PROJECT_STATUS_ORDER, STATUS_COLORS } from '../model'
import { CopiedStore, copyTasks, type Filters } from '../view'
import { addTask, attempt } from '../writes'
import { type Dragged, scrollAtEdge, useDragSource, useDropTarget } from './drag'
import { type Moves, MovesContext } from './moves'
import { TaskCard } from './TaskCard'

/** The lane of tasks whose list is gone. */
export const TEMPORARY_LANE_ID = '1'
/**
 * How many cards are drawn at first and how many each further step adds. With 30 tasks the limit
 * goes 12, 24, 36; at 36 nothing is left to ask for and the slice simply ends at 30.
 */
const PAGE = 12

export interface LaneProps extends FeatureViewProps {
  rid: string
  title: string
  /** What the lane shows, in its order. */
  shown: readonly CompiledTask[]
  /** Not all tasks are here yet. */
  isIncomplete: boolean
  /** Nor are all that are in use: the lane has no number yet. */
  isFilling: boolean
  /**
   * An archived lane takes no drops, can't be dragged and offers no new task; its menu keeps only
   * copying, unarchiving and deleting.
   */
  inArchive: boolean
  isSimple: boolean
  /** What is looked for: with another search the lane begins at its top again. */
  filters: Filters
  /** The task that this person has added last: the lane shows it, wherever it was scrolled to. */
  lastAdded: string | undefined
  /** Puts a task before another one of this lane, or last for null. */
  onPlace: (task: string, before: string | null) => void
  /** The other lists, and the way of a task to the top of one of them. */
  others: readonly { id: string; title: string }[]
  onPlaceIn: (list: string, task: string) => void
  /** Moves the list itself by one place; null where there is none. */
  onMove?: { earlier: (() => void) | null; later: (() => void) | null }
}

/** The task that was brought into view last: once is enough, whatever list others put it in. */
let revealed: string | undefined

/** One list of the board. */
export function ProjectListColumn(props: LaneProps) {
  const { rid, title, shown, group, isAdmin, isGuest, inArchive, isSimple, onPlace } = props
  const intl = useIntl()
  const text = useKitTexts()
  // This lane stands for no list of its own, so it has no menu, can't be dragged and gets no
  // button for new tasks.
  const isTemporary = rid === TEMPORARY_LANE_ID
  // Null means that nobody is choosing. An empty set means that choosing has begun with nothing
  // picked yet: the other header is there, but its copy button is disabled.
  const [chosen, setChosen] = useState<ReadonlySet<string> | null>(null)
  const [limit, setLimit] = useState(PAGE)
  const [filters, setFilters] = useState(props.filters)
  // Compared by identity, so the caller has to keep the same object while the search stays the
  // same, or the lane falls back to its first page. Setting state during the render makes React
  // start over before it draws; an effect would first show the new search with the old limit.
  if (filters !== props.filters) {
    setFilters(props.filters)
    setLimit(PAGE)
  }
  const cards = useRef<HTMLDivElement>(null)
  const moves = useRef<Moves>(null!)
  // Written anew at each render while the ref itself stays the same. So a card's menu reads the
  // present order when it opens, and a change of order alone doesn't redraw the memoised cards
  // through the context.
  moves.current = { shown, place: onPlace, lists: props.others, placeIn: props.onPlaceIn }
  // Undefined in a lane that doesn't show the task, so only the lane that has it scrolls.
  const added = shown.find((task) => task.rid === props.lastAdded)?.rid
  useEffect(() => {
    if (!added || added === revealed) return
    revealed = added
    // The rid is escaped because it becomes part of a selector. With 'nearest' a card that is
    // already in full view doesn't make the lane jump.
    cards.current?.querySelector(`[data-rid="${CSS.escape(added)}"]`)?.scrollIntoView({ block: 'nearest' })
  }, [added])
  const end = useRef<HTMLSpanElement>(null)
  const hasMore = limit < shown.length
  // biome-ignore lint/correctness/useExhaustiveDependencies: a page that doesn't fill the lane asks for the next
  useEffect(() => {
    if (!hasMore) return
    // An observer reports only when the crossing changes. If the end mark is still within 800
    // pixels after a page was added, the old observer would stay silent; a new one for each limit
    // reports once at its start and so goes on until the lane is filled.
    const observer = new IntersectionObserver(
      (entries) => entries.some((entry) => entry.isIntersecting) && setLimit((before) => before + PAGE),
      {
        root: cards.current,
        rootMargin: '800px',
      },
    )
    observer.observe(end.current!)
    return () => observer.disconnect()
  }, [hasMore, limit])
  // Only the beginning is drawn, but the number in the header and the strip of statuses count all
  // that is shown.
  const drawn = shown.slice(0, limit)

  // Keeps its identity between renders, so that choosing one card redraws that card and not its
  // memoised neighbours. The set is copied because React would take the same set for no change.
  const choose = useCallback((task: string) => {
    setChosen((before) => {
      const next = new Set(before)
      // Deleting tells whether the task was in the set; if it wasn't, this press picks it.
      if (!next.delete(task)) next.add(task)
      return next
    })
  }, [])

  /** The place between the cards at which the pointer stands. */
  const placeAt = (event: DragEvent): number => {
    // The first card whose middle lies below the pointer. For a card from 100 to 180 the middle is
    // 140: at 130 the place is before it, at 150 the search goes on to the next card.
    const found = [...cards.current!.querySelectorAll('[data-rid]')].findIndex((card) => {
      const { top, height } = card.getBoundingClientRect()
      return event.clientY < top + height / 2
    })
    // Below all the middles, or in an empty lane, the place is after the last drawn card.
    return found < 0 ? drawn.length : found
  }
  // Tasks can be put in another order within the temporary lane, but none can be brought into it
  // from elsewhere.
  const accepts = ({ kind, rid: task }: Dragged) => kind === 'task' && !inArchive && (!isTemporary || shown.some(({ rid }) => rid === task))
  // The drawn cards are the beginning of what is shown, so a place among them is also an index
  // there. With 12 of 30 drawn, a drop at the very end gives 12 and the task goes before the
  // thirteenth; with all drawn there is no such task and null puts it last.
  const drop = useDropTarget(accepts, placeAt, (dragged, place) => onPlace(dragged.rid, shown[place]?.rid ?? null))
  const drag = useDragSource({ kind: 'list', rid }, isAdmin && !inArchive && !isTemporary)

  const copyChosen = () => {
    // Filtering what is shown keeps the lane's order, whatever the order of picking, and leaves
    // out a chosen task that the lane no longer shows.
    void copyTasks(shown.filter(({ rid }) => chosen?.has(rid)))
    setChosen(null)
  }
  return (
    <section
      {...drop.props}
      data-lane={rid}
      data-testid={`project-list-${title}`}
      className={cx(
        'flex max-h-full w-[min(350px,calc(100vw-3rem))] shrink-0 snap-center flex-col rounded-2xl bg-background-backgroundDark/70 transition-opacity dark:bg-background-backgroundLight',
        drag.isDragging && 'opacity-40',
      )}
    >
      {chosen ? (
        <header className="flex h-13 shrink-0 items-center gap-1 ps-1.5 pe-3">
          <IconButton aria-label={text('close')} onPress={() => setChosen(null)}>
            <CloseIcon />
          </IconButton>
          <span className="flex-1 text-sm text-typo-secondary">{localizeDigits(chosen.size)}</span>
          <Button disabled={chosen.size === 0} onPress={copyChosen}>
            {intl.formatMessage({ id: 'contextmenu.projectList.copySimple' })}
          </Button>
        </header>
      ) : (
        <header {...drag.props} className={cx('flex h-13 shrink-0 items-center gap-2 ps-4 pe-1.5', drag.props.draggable && 'cursor-grab')}>
          <h3 className={cx(cutOff(title), 'min-w-0 font-medium text-sm text-typo-primary')} title={title} dir="auto">
            <EmojiText text={title} />
          </h3>
          <span className="flex-1 text-typo-secondary text-xs">{!props.isFilling && localizeDigits(shown.length)}</span>
          {isAdmin && !isTemporary && <LaneMenu {...props} startCopy={() => setChosen(new Set())} />}
        </header>
      )}
      {shown.length > 0 && <StatusStrip tasks={shown} />}
      <MovingRows list={cards} rows={shown} />
      <div
        ref={cards}
        onDragOverCapture={scrollAtEdge}
        className="flex min-h-16 flex-col gap-2 overflow-y-auto overscroll-contain px-2 py-2"
      >
        <MovesContext value={moves}>
          {drawn.map((task, index) => (
            <div key={task.rid} className="relative">
              {drop.edge === index && <Mark className="-top-1.5" />}
              <TaskCard
                task={task}
                group={group}
                isGuest={isGuest}
                isSimple={isSimple}
                inArchive={inArchive}
                {...(chosen && { isChosen: chosen.has(task.rid), onChoose: choose })}
              />
              {drop.edge === drawn.length && index === drawn.length - 1 && <Mark className="-bottom-1.5" />}
            </div>
          ))}
        </MovesContext>
        <span ref={end} className="h-px shrink-0" />
        {drawn.length === 0 && drop.edge !== null && <div className="h-12 rounded-xl border-2 border-primary border-dashed opacity-60" />}
      </div>
      {!inArchive && !isTemporary && canCreateTask(group, isGuest) && (
        <div className="shrink-0 px-2 pb-2">
          <Button
            fullWidth
            color="secondary"
            className="justify-start"
            startIcon={<AddIcon className="w-5" />}
            data-testid="addTaskToList"
            onPress={() => openModal('task', { gid: group.id, listId: rid })}
          >
            {intl.formatMessage({ id: 'entities.project.addTask' })}
          </Button>
        </div>
      )}
    </section>
  )
}

/**
 * The line where a dragged card would land. It takes no pointer events, so it doesn't come between
 * the pointer and the cards under it.
 */
const Mark = ({ className }: { className: string }) => (
  <span className={cx('pointer-events-none absolute inset-x-1 z-1 h-1 rounded-full bg-primary', className)} />
)

/** How many tasks of the lane stand where. */
function StatusStrip({ tasks }: { tasks: readonly CompiledTask[] }) {
  // The counts become flex shares: six tasks under way and two done give three quarters and one
  // quarter of the strip. A status without tasks draws nothing, which also spares its gap.
  const counts = new Map<string, number>()
  for (const { status } of tasks) counts.set(status, (counts.get(status) ?? 0) + 1)
  return (
    <div className="mx-4 flex h-0.5 shrink-0 gap-0.5 overflow-hidden rounded-full" data-testid="list-task-statuses">
      {PROJECT_STATUS_ORDER.map(
        (status) =>
          counts.has(status) && <span key={status} style={{ flex: counts.get(status), backgroundColor: STATUS_COLORS[status] }} />,
      )}
    </div>
  )
}

/**
 * What a copy loses if its task has a related one. The dates go together with the link; a task
 * without a link keeps its own.
 */
const FROM_PARENT = [
  ...['relatedTaskId', 'relationshipType', 'timeRelationshipType', 'timeRelationshipDuration', 'approximateTime'],
  ...['startDate', 'dueDate'],
]

/** A copy begins without people and without anybody's consent; another task that the first one followed may not be there. */
function copyOf({ tags, memberIds: _, senderId: __, rid: ___, isAccepted: ____, ...task }: CompiledTask) {
  const left = task.relatedTaskId ? FROM_PARENT : []
  // The cast keeps the full type although the fields just left out are really missing in the
  // result.
  const kept = Object.fromEntries(Object.entries(task).filter(([name]) => !left.includes(name))) as typeof task
  return { ...kept, tags: tags.map(({ rid }) => rid) }
}

function LaneMenu({ rid, title, isIncomplete, shown, peer, inArchive, onMove, startCopy }: LaneProps & { startCopy: () => void }) {
  const copied = useStore(CopiedStore)
  const text = useKitTexts()
  const paste = () => {
    // Read once for all tasks, so their keys lie exactly 100 apart. If it is 1000, three tasks get
    // -1000, -1100 and -1200, and the lowest key stands first.
    const now = serviceNow()
    // The last copied one comes to stand on top.
    for (const [place, task] of copied.entries()) attempt(addTask(peer, rid, { ...copyOf(task), sortKey: String(-(now + 100 * place)) }))
  }
  // Put together at each press, so the menu goes by what the lane and the copied tasks are at that
  // moment. A command that doesn't apply leaves a false in its place.
  const commands = () => [
    !inArchive && {
      textId: 'contextmenu.projectList.edit',
      icon: 'Edit',
      run: () => openModal('addOrUpdateList', { gid: peer.id, listId: rid }),
    },
    ...(['earlier', 'later'] as const).map((way) => {
      const run = onMove?.[way]
      return (
        !!run && !inArchive && { textId: `contextmenu.projectList.${way}`, icon: way === 'earlier' ? 'ArrowBack' : 'ArrowForward', run }
      )
    }),
    shown.length > 0 && { textId: 'contextmenu.projectList.copy', icon: 'Copy', run: startCopy },
    !inArchive && copied.length > 0 && { textId: 'contextmenu.projectList.pasteTasks', icon: 'Paste', run: paste },
    {
      textId: `contextmenu.projectList.${inArchive ? 'unarchive' : 'archive'}`,
      icon: 'Archive',
      // Until all is here nobody knows what goes with it.
      isDisabled: isIncomplete,
      // The last argument is the state to reach: true archives a list in use, false brings an
      // archived one back. Nothing is written unless the question was confirmed.
      run: async () =>
        (await ask(`modals.confirm.${inArchive ? 'unarchiveList' : 'archiveList'}`, { what: title })) && archiveList(peer, rid, !inArchive),
    },
    {
      textId: 'contextmenu.projectList.delete',
      icon: 'Delete',
      isDanger: true,
      isDisabled: isIncomplete,
      run: () => void deleteList(peer, rid, inArchive),
    },
  ]
  return (
    <IconButton
      size="small"
      color="secondary"
      aria-label={`${text('more')}: ${title}`}
      tooltip={false}
      aria-haspopup="menu"
      data-testid="list-dots"
      onPress={(event) => openMenu(event.target, commands())}
    >
      <MoreVerticalIcon />
    </IconButton>
  )
}
