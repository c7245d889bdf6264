/*
 * Draws the workspace: calendar and occasion, the agenda as cards or a timeline, and the notes.
 * The selected day comes from a shared store and shapes the agenda, the span of the notes and the
 * occasion, while the view is kept in the address, so it survives a reload. Two effects act
 * without a click: one moves the selection to the new day, the other starts loading when groups
 * are missing.
 */
import { useEffect, useMemo, useRef } from 'react'
import { useIntl } from 'react-intl'
import { useSearchParams } from 'react-router'
import { useToday } from '../../app/state'
import { capital } from '../../app/texts'
import { BrandLogo } from '../../ui/kit/components/BrandLogo'
import { cx } from '../../ui/kit/components/cx'
import { IconButton } from '../../ui/kit/components/IconButton'
import { Panel } from '../../ui/kit/components/Panel'
import { SkeletonRows } from '../../ui/kit/components/Skeleton'
import { useBreakpoint } from '../../ui/kit/hooks/layout'
import { CardViewIcon, ListIcon } from '../../ui/kit/icons'
import { WorkspaceNotes } from '../notes/WorkspaceNotes'
import { type Agenda, useGroups, useWorkspaceData } from './agenda'
import { dayAround } from './calendar'
import { chosenDay } from './date-texts'
import { useWorkspaceSync } from './loading'
import { useOccasion } from './occasions'
import { SyncButton } from './SyncButton'
import { isSelected, selectDay, useSelectedDay } from './selected-day'
import { WorkspaceCalendar } from './WorkspaceCalendar'
import { WorkspaceFilters } from './WorkspaceFilters'
import { WorkspaceTimeline } from './WorkspaceTimeline'

/** What a person has to do, over all projects and meetings, and the notes of the day. */
export default function Workspace() {
  const intl = useIntl()
  const day = useSelectedDay()
  const projects = useGroups('project')
  const meetingGroups = useGroups('meeting')
  const agenda = useWorkspaceData(projects, meetingGroups, day)
  // The memo keeps the same array between drawings while both lists are unchanged, so the sync
  // hook doesn't get a new one each time.
  const sync = useWorkspaceSync(useMemo(() => [...projects, ...meetingGroups], [projects, meetingGroups]))
  const [search, setSearch] = useSearchParams()
  // Whatever the address says other than "list", or nothing, means the grid.
  const view = search.get('view') === 'list' ? 'list' : 'grid'
  const today = useToday()
  const span = dayAround(day)
  const breakpoint = useBreakpoint()
  const isNarrow = breakpoint === 'mobile' || breakpoint === 'tablet'
  // A breakpoint that is neither narrow nor wide gets two columns, with the notes below the
  // calendar. Wide screens give the notes a third column, and narrow ones stack them last.
  const isWide = breakpoint === 'desktop' || breakpoint === 'large-desktop'
  // A page that shows today goes along when the next day begins.
  const shown = useRef<number | null>(null)
  useEffect(() => {
    // The first run finds null and selects today. Later runs compare the selection with the
    // previous value of today, so someone who has picked another day stays there when midnight
    // passes.
    if (shown.current === null || isSelected(shown.current)) selectDay(Date.now())
    // This has to follow the check, which still needs the day before.
    shown.current = today
  }, [today])
  const { state, load } = sync
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each group that is missing, not for each drawing
  useEffect(() => {
    // Depending on the state alone means that a new load function doesn't start another load. A
    // failed state isn't retried here; that is left to the button in the header.
    if (state === 'needed') load()
  }, [state])
  // The state 'needed' counts as coming because the effect above starts the load right after the
  // drawing. Placeholders show only while the agenda is still empty, so entries that are there
  // already stay visible during a sync.
  const isComing = state === 'loading' || state === 'needed'
  const column = 'min-w-0 flex flex-col gap-6 px-4 py-5 laptop:px-6'
  const notes = <WorkspaceNotes from={span.from} to={span.to} isToday={span.from === today} />
  return (
    <div className="flex h-full flex-col" data-testid="workspace">
      <header className="flex h-16 shrink-0 items-center gap-1 border-dividerBorder border-b bg-background-backgroundPaper px-4">
        <BrandLogo isNight={false} className="me-auto h-8 min-w-0 object-contain object-left rtl:object-right dark:hidden" />
        <BrandLogo isNight className="me-auto hidden h-8 min-w-0 object-contain object-left dark:block rtl:object-right" />
        <WorkspaceViewToggle view={view} onChange={(next) => setSearch({ view: next }, { replace: true })} />
        <SyncButton state={sync.state} load={sync.load} />
      </header>
      <div
        className={cx(
          'min-h-0 flex-1 overflow-y-auto bg-background-background',
          !isNarrow && 'grid items-start',
          isWide ? 'grid-cols-[2fr_3fr_2fr]' : !isNarrow && 'grid-cols-[1.5fr_2fr]',
        )}
      >
        <div className={cx(column, !isNarrow && 'sticky top-0')}>
          <WorkspaceCalendar day={day} marked={agenda ? timesOf(agenda) : []} />
          <OccasionPanel day={day} />
          {!isWide && !isNarrow && notes}
        </div>
        <div className={cx(column, !isNarrow && 'min-h-full border-dividerBorder border-s', isWide && 'border-e')}>
          <div className="flex flex-col gap-1">
            <h1 className="font-bold text-typo-primary text-xl leading-8">
              {intl.formatMessage({ id: 'workspace.header.yourWorkspace' })}
            </h1>
            <p className="text-sm text-typo-secondary leading-6">{intl.formatMessage({ id: 'workspace.header.description' })}</p>
          </div>
          {!agenda || (isComing && isEmpty(agenda)) ? (
            <SkeletonRows count={4} />
          ) : view === 'grid' ? (
            <WorkspaceFilters agenda={agenda} isWhole={state === 'complete'} />
          ) : (
            <WorkspaceTimeline agenda={agenda} day={day} />
          )}
        </div>
        {(isWide || isNarrow) && <div className={column}>{notes}</div>}
      </div>
    </div>
  )
}

/**
 * One entry in one list is enough to make the agenda count as filled.
 */
const isEmpty = (agenda: Agenda) => Object.values(agenda).every((entries) => entries.length === 0)
/**
 * These times mark days in the calendar. Starts and approvals are left out, though the timeline
 * lists them.
 */
const timesOf = ({ tasks, meetings, supervisions }: Agenda): number[] => [...tasks, ...meetings, ...supervisions].map(({ time }) => time)

/**
 * The order matters: the sliding background rests under the first button and moves by its own
 * width for 'list', so 'grid' has to come first.
 */
const VIEWS = [
  { id: 'grid', Icon: CardViewIcon },
  { id: 'list', Icon: ListIcon },
] as const

function WorkspaceViewToggle({ view, onChange }: { view: 'grid' | 'list'; onChange: (view: 'grid' | 'list') => void }) {
  const intl = useIntl()
  return (
    <div className="relative flex rounded-full bg-background-backgroundDark p-0.5">
      <span
        className={cx(
          'absolute start-0.5 top-0.5 size-9 rounded-full bg-background-backgroundPaper shadow-1 transition-transform duration-200',
          view === 'list' && 'translate-x-full rtl:-translate-x-full',
        )}
      />
      {VIEWS.map(({ id, Icon }) => (
        <IconButton
          key={id}
          size="small"
          aria-label={intl.formatMessage({ id: id === 'grid' ? 'workspace.teamProjects' : 'workspace.timeline.moreEvents' })}
          aria-pressed={view === id}
          className="relative z-1"
          onPress={() => onChange(id)}
          data-testid={`workspace-view-${id}`}
        >
          <Icon color={view === id ? 'primary' : 'secondary'} fontSize="small" />
        </IconButton>
      ))}
    </div>
  )
}

/**
 * The key changes with the occasion, so React mounts a fresh panel instead of carrying its inner
 * state from one occasion to the next. While the list loads, or on a day without a name, the panel
 * is closed and holds the fallback text, which also stands in for an empty description.
 */
function OccasionPanel({ day }: { day: number }) {
  const intl = useIntl()
  const occasion = useOccasion(day)
  return (
    <Panel
      key={occasion?.id ?? 'none'}
      isOpen={!!occasion}
      className="mx-auto w-full max-w-96 rounded-2xl bg-background-backgroundLight p-1"
      title={chosenDay(day)}
    >
      <p className="text-sm text-typo-secondary leading-6" dir="auto">
        {capital(occasion?.persianDescription || intl.formatMessage({ id: 'workspace.noOccasion' }))}
      </p>
    </Panel>
  )
}
