/*
 * Lays out a project's lists as columns and sorts its tasks into them. The board view gives the
 * filters, the choice of the archive and the tasks just added; from these each lane gets the tasks
 * it shows and all it holds. Dragging and menu commands both end in placeTask or placeList, which
 * turn a place into new sort keys and send them. Tasks without a drawn list gather in a temporary
 * lane before the others, and this shifts the places of lists by one while dragging.
 */
import { type DragEvent, useDeferredValue, useEffect, useMemo, useRef } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { useUpToDate } from '../../../app/history/up-to-date'
import { openModal } from '../../../app/modals'
import { allows } from '../../../app/peers/group'
import { BoardSkeleton } from '../../../ui/conversation/page/FeatureSkeleton'
import type { FeatureViewProps } from '../../../ui/conversation/page/feature-screen'
import { StillLoading } from '../../../ui/elements/StillLoading'
import { Button } from '../../../ui/kit/components/Button'
import { cx } from '../../../ui/kit/components/cx'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { AddIcon, ProjectIcon } from '../../../ui/kit/icons'
import type { CompiledTask } from '../model'
import type { Project } from '../use-project'
import { filterBy, useBoardView, useSimpleCards } from '../view'
import { addList, attempt, moveList, updateTask } from '../writes'
import { suggestSimpleCards } from './advice'
import { scrollAtEdge, useDropTarget } from './drag'
import { placeBefore } from './drop'
import { filterProjectTasks } from './filter'
import { ProjectListColumn, TEMPORARY_LANE_ID } from './ProjectListColumn'

/** The project's lists side by side, each with its tasks. `isFilling`: some that are in use are still on their way to this device. */
export function ProjectBoard({ project, isFilling, ...props }: FeatureViewProps & { project: Project; isFilling: boolean }) {
  const { group, peer, isAdmin } = props
  const intl = useIntl()
  // `added` holds the `rid`s of tasks that stay visible even where the filters would hide them.
  const { onlyMine, added, ...view } = useBoardView(group.id)
  const [hasSimpleCards] = useSimpleCards(group.id)
  // Whoever is no administrator any more has no way out of the archive.
  const showsArchive = view.showsArchive && isAdmin
  // Typing comes first, the cards follow.
  const filters = useDeferredValue(view.filters)
  // The archive shows a skeleton until this is over. The open board is drawn meanwhile, and its
  // columns are told.
  const isIncomplete = useUpToDate(peer) === 'loading'

  // Nobody could take away a tag that was deleted: the filter no longer shows it.
  const { tags } = view.filters
  // With tags a and b chosen and b deleted, `[a]` is written; the next run finds 1 < 1 false and
  // stops. Without that comparison each run would write a new array and start the effect again.
  useEffect(() => {
    const left = tags.filter((rid) => project.tags.some((tag) => tag.rid === rid))
    if (left.length < tags.length) filterBy(group.id, { tags: left })
  }, [tags, project.tags, group.id])

  const archived = project.tasks.filter(({ isArchived }) => isArchived).length
  const isSuggested = !allows(group, 'meta-show-simple-card') && !hasSimpleCards
  useEffect(() => {
    if (isSuggested) suggestSimpleCards(group.id, archived)
  }, [isSuggested, archived, group.id])

  // `!!` turns a missing mark into false, so that it can be compared with `showsArchive`. The memo
  // keeps the same array between renders, on which the lanes below depend.
  const lists = useMemo(() => project.lists.filter(({ isArchived }) => !!isArchived === showsArchive), [project.lists, showsArchive])
  const lanes = useMemo(() => {
    const ids = new Set(lists.map(({ rid }) => rid))
    const uid = Api.getUid()
    const here = project.tasks.filter(({ isArchived }) => !!isArchived === showsArchive)
    const passing = new Set(filterProjectTasks(here, filters, { isAdmin, uid }).filter((task) => !onlyMine || task.memberIds.includes(uid)))
    const byList = new Map<string, { shown: CompiledTask[]; all: CompiledTask[] }>()
    // A task without a list, or with one that isn't among those drawn, falls into the temporary
    // lane.
    const laneOf = (task: CompiledTask) => (ids.has(task.listId ?? '') ? task.listId! : TEMPORARY_LANE_ID)
    // Makes a lane when it is first asked for. A list without tasks therefore has no entry, and
    // readers need a fallback; the temporary lane exists only if some task fell into it.
    const at = (lane: string) => {
      const found = byList.get(lane) ?? { shown: [], all: [] }
      byList.set(lane, found)
      return found
    }
    // Filters play no part here: new places are reckoned among hidden tasks too, or a card could
    // land wrongly once the filters are gone.
    for (const task of here) at(laneOf(task)).all.push(task)
    const isShown = (task: CompiledTask) => passing.has(task) || added.includes(task.rid)
    // Tasks whose list was deleted are shown whatever is filtered: somebody has to find them a new one. In the archive nobody can.
    const isLeft = (task: CompiledTask) => !showsArchive && laneOf(task) === TEMPORARY_LANE_ID
    // Goes through the tasks in the same order as above, so `shown` is `all` with gaps. An added
    // task that fails the filter gets in by its `rid`.
    for (const task of here) if (isLeft(task) || isShown(task)) at(laneOf(task)).shown.push(task)
    return byList
  }, [lists, project.tasks, showsArchive, filters, onlyMine, added, isAdmin])

  // Takes the lane first, so that each column gets a function that knows where it is. `before` is
  // the task to stand in front of, or null for the end.
  const placeTask = (lane: string) => (rid: string, before: string | null) => {
    const { all = [] } = lanes.get(lane) ?? {}
    const task = project.tasks.find(({ rid: id }) => id === rid)
    if (!task) return
    // Moving from list A to B also sends `listId: B`; within A just the sort key changes. The
    // temporary lane is no real list, so its id is never written to a task.
    const isMoved = lane !== TEMPORARY_LANE_ID && task.listId !== lane
    const keys = placeBefore(all, rid, before)
    // There may be several pairs, as neighbours can need new keys as well. The list goes only with
    // the task that was moved.
    for (const [id, sortKey] of keys) attempt(updateTask(peer, id, { sortKey, ...(id === rid && isMoved && { listId: lane }) }))
  }

  const placeList = (rid: string, before: string | null) => {
    for (const [id, sortKey] of placeBefore(lists, rid, before)) attempt(moveList(peer, id, sortKey))
  }

  const row = useRef<HTMLDivElement>(null)
  // Finds the first lane whose middle lies beyond the pointer. With lanes 300 wide at 0 and 312,
  // the middles are 150 and 462, so 200 gives place 1. From right to left the comparison turns
  // round.
  const laneAt = (event: DragEvent): number => {
    const isRtl = getComputedStyle(row.current!).direction === 'rtl'
    const found = [...row.current!.querySelectorAll('[data-lane]')].findIndex((lane) => {
      const { left, width } = lane.getBoundingClientRect()
      return isRtl ? event.clientX > left + width / 2 : event.clientX < left + width / 2
    })
    // Past the last middle it is the place after all lanes. `offset` is declared further down,
    // which works because this runs on a drag, after the render has finished.
    return found < 0 ? lists.length + offset : found
  }
  // Whoever adds a list sees it, also where only one has room.
  const awaited = useRef(0)
  // `awaited` is the number of lists to wait for, 0 for none. It is reset before scrolling, so
  // that lists which arrive later don't move the board.
  useEffect(() => {
    if (!awaited.current || lists.length < awaited.current) return
    awaited.current = 0
    const drawn = row.current?.querySelectorAll('[data-lane]')
    drawn?.[drawn.length - 1]?.scrollIntoView({ inline: 'center', block: 'nearest' })
  }, [lists.length])
  // Before all is here their lists may only be on their way.
  const temporary = isFilling ? undefined : lanes.get(TEMPORARY_LANE_ID)
  // The temporary lane takes place 0 on screen but isn't in `lists`.
  const offset = temporary ? 1 : 0
  const drop = useDropTarget(
    ({ kind }) => kind === 'list' && !showsArchive,
    laneAt,
    ({ rid }, place) => {
      // With a temporary lane, place 2 means `lists[1]`. Place 0, in front of that lane, becomes
      // the first list, and a place past the end finds none and gives null.
      const before = lists[Math.max(0, place - offset)]?.rid ?? null
      placeList(rid, before)
    },
  )
  // Puts the task on top of another list, before its first task even if that one is hidden; in an
  // empty list there is none and it gets null.
  const placeIn = (lane: string, rid: string) => placeTask(lane)(rid, lanes.get(lane)?.all[0]?.rid ?? null)
  const othersOf = (lane: string) => lists.filter(({ rid }) => rid !== lane).map(({ rid: id, title }) => ({ id, title }))
  // In A, B, C, moving A later means standing before C, hence `index + 2`; for B that is past the
  // end and gives null. The first and last list get null for the direction they can't go.
  const movesOf = (index: number) => {
    const to = (before: number) => () => placeList(lists[index]!.rid, lists[before]?.rid ?? null)
    return { earlier: index > 0 ? to(index - 1) : null, later: index < lists.length - 1 ? to(index + 2) : null }
  }
  const isEmpty = lists.length === 0 && !temporary
  // What the temporary lane and the real ones have in common. `lastAdded` is undefined as long as
  // nothing was added.
  const shared = {
    ...props,
    isIncomplete,
    isFilling,
    inArchive: showsArchive,
    isSimple: hasSimpleCards,
    filters,
    lastAdded: added.at(-1),
  }
  return (
    <div className="relative flex min-h-0 flex-1 flex-col" data-testid="project-subsystem">
      {showsArchive && isIncomplete ? (
        <StillLoading peer={peer} outline={<BoardSkeleton />} />
      ) : isEmpty ? (
        <EmptyScreen
          picture={<ProjectIcon className="w-20 opacity-80" />}
          text={intl.formatMessage({ id: 'menu.projectFilter.nothingToShow' })}
          action={
            isAdmin &&
            !showsArchive && (
              <Button
                variant="contained"
                size="large"
                startIcon={<AddIcon className="w-5" />}
                data-testid="addItemButton"
                onPress={() => {
                  // Pressed twice, it still makes one.
                  if (awaited.current) return
                  // It blocks a second press and also makes the effect above scroll to the list
                  // when it arrives.
                  awaited.current = 1
                  attempt(addList(peer, intl.formatMessage({ id: 'entities.project.newListDefault' })))
                }}
              >
                {intl.formatMessage({ id: 'entities.project.newListBtn' })}
              </Button>
            )
          }
        />
      ) : (
        <div
          ref={row}
          {...drop.props}
          onDragOverCapture={scrollAtEdge}
          className="flex min-h-0 flex-1 items-start gap-3 overflow-x-auto px-4 pt-1 pb-4 max-tablet:snap-x max-tablet:snap-mandatory max-tablet:px-6"
        >
          {temporary && (
            <ProjectListColumn
              {...shared}
              rid={TEMPORARY_LANE_ID}
              title={intl.formatMessage({ id: 'entities.project.temporary' })}
              shown={temporary.shown}
              onPlace={placeTask(TEMPORARY_LANE_ID)}
              others={othersOf(TEMPORARY_LANE_ID)}
              onPlaceIn={placeIn}
            />
          )}
          {lists.map(({ rid, title }, index) => (
            <div key={rid} className="relative flex max-h-full shrink-0">
              {drop.edge === index + offset && <Mark className="-start-2" />}
              <ProjectListColumn
                {...shared}
                rid={rid}
                title={title}
                shown={lanes.get(rid)?.shown ?? []}
                onPlace={placeTask(rid)}
                others={othersOf(rid)}
                onPlaceIn={placeIn}
                onMove={movesOf(index)}
              />
              {drop.edge === lists.length + offset && index === lists.length - 1 && <Mark className="-end-2" />}
            </div>
          ))}
          {isAdmin && !showsArchive && (
            <Button
              color="secondary"
              className="mt-1.5 shrink-0 snap-center px-4 max-tablet:w-[calc(100vw-3rem)]"
              startIcon={<AddIcon className="w-5" />}
              data-testid="add-list"
              onPress={() => {
                // With three lists it waits for four. A ref is enough, as nothing drawn depends on
                // it.
                awaited.current = lists.length + 1
                openModal('addOrUpdateList', { gid: group.id })
              }}
            >
              {intl.formatMessage({ id: 'entities.project.newListBtn' })}
            </Button>
          )}
        </div>
      )}
    </div>
  )
}

/**
 * Shows where a dragged list would land. It takes no pointer events, so it can't get between the
 * pointer and the lanes.
 */
const Mark = ({ className }: { className: string }) => (
  <span className={cx('pointer-events-none absolute inset-y-0 z-1 w-1 rounded-full bg-primary', className)} />
)
