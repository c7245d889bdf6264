/*
 * Puts a project on the screen as a board, a Gantt chart or a report, chosen by the end of the
 * path alone. ProjectScreen works out whether enough tasks have arrived for the chosen view and
 * shows an outline until then. Bar and the commands at the end switch views by navigating, and
 * change what the board shows through the view state kept under the group's id. Since that state
 * is shared, the commands and the bar need no direct link to the board.
 */
import { type ReactNode, Suspense, useEffect } from 'react'
import { useIntl } from 'react-intl'
import { useLocation } from 'react-router'
import { useUpToDate } from '../../app/history/up-to-date'
import { useUnreadChat } from '../../app/messages/threads'
import { openModal } from '../../app/modals'
import { reportScreenView } from '../../app/start/metrics'
import { BoardSkeleton } from '../../ui/conversation/page/FeatureSkeleton'
import type { FeatureScreen, FeatureViewProps } from '../../ui/conversation/page/feature-screen'
import { Fullscreen, fullscreenCommand, leaveFullscreen, useFullscreen } from '../../ui/elements/Fullscreen'
import { MoreComing, StillLoading } from '../../ui/elements/StillLoading'
import { UnreadComments } from '../../ui/elements/UnreadComments'
import { cx } from '../../ui/kit/components/cx'
import { IconButton } from '../../ui/kit/components/IconButton'
import { SearchBar } from '../../ui/kit/components/SearchBar'
import { useBreakpoint } from '../../ui/kit/hooks/layout'
import { useNavigateKeepSearch } from '../../ui/kit/hooks/router'
import { CornersIcon, FilterLinesIcon, ListIcon, TimeTrackIcon } from '../../ui/kit/icons'
import { lazyUnit } from '../../ui/kit/lazy-unit'
import { ConfidentialNotice } from './board/ConfidentialNotice'
import { ProjectBoard } from './board/ProjectBoard'
import { exportCommands } from './export/commands'
import { isConfidentialProjectGroup } from './model'
import { ProjectProgressSetting } from './settings/ProjectProgressSetting'
import { type Project, useProject } from './use-project'
import { filterBy, hasFilters, look, lookAfresh, useBoardView, useSimpleCards } from './view'

/**
 * Both views come in through dynamic imports, so a visit to the board does not wait for their
 * code. The Suspense in ProjectScreen shows the skeleton while one is fetched.
 */
const Gantt = lazyUnit(() => import('./gantt/page'))
const Reports = lazyUnit(() => import('./reports/page'))

function ProjectScreen(props: FeatureViewProps) {
  const gid = props.group.id
  const { pathname } = useLocation()
  const project = useProject(props.group)
  // The address is the only record of which view is open, so links and the back button work
  // without further state. A path with neither ending means the board.
  const isReport = pathname.endsWith('/report')
  const isGantt = pathname.endsWith('/gantt')
  // The report also counts the archive.
  const isIncomplete = useUpToDate(props.peer, isReport ? 'all' : 'in use') === 'loading'
  // The board shows what has come. A plan without the parents of its tasks would be wrong.
  const isLoading = isIncomplete && (isReport || isGantt || !hasCards(project))
  // Runs once per mount. The import is only there to have the module loaded early, so its result
  // is dropped and a failure is merely logged.
  useEffect(() => {
    // Nearly everybody opens a task next: it then opens at once, also when the connection is lost meanwhile.
    const timer = setTimeout(
      () => void import('./task/TaskModal').catch((error) => console.warn('The task editor is fetched later', error)),
      800,
    )
    // Whoever leaves within 800 ms does not fetch the editor.
    return () => clearTimeout(timer)
  }, [])
  // Only the cleanup matters here: it runs when the screen goes and when gid changes, and then
  // still with the id of the project that is being left.
  useEffect(() => () => lookAfresh(gid), [gid])
  const isNarrow = useIsNarrow()
  // Made once and placed in one of two spots: inside the bar on a wide screen, below the notice on
  // a narrow one. The report shows it in neither.
  const unread = project && (
    <UnreadComments
      peer={props.peer}
      items={project.tasks}
      open={(taskId) => openModal('task', { gid, taskId, isTalk: true })}
      isInRow={!isNarrow}
    />
  )
  return (
    <Fullscreen gid={props.group.id} className="bg-background-backgroundPaper">
      {!isReport && (
        <Bar {...props} isGantt={isGantt}>
          {!isNarrow && unread}
        </Bar>
      )}
      {!isReport && !isGantt && project && !isLoading && isConfidentialProjectGroup(props.group) && <ConfidentialNotice />}
      {/* It hangs from what stands above, and would cover the notice. */}
      {!isReport && isNarrow && unread}
      {project && !isLoading ? (
        <Suspense fallback={<BoardSkeleton />}>
          {isReport ? (
            <Reports {...props} />
          ) : isGantt ? (
            <Gantt {...props} />
          ) : (
            <>
              <ProjectBoard {...props} project={project} isFilling={isIncomplete} />
              {isIncomplete && <MoreComing peer={props.peer} />}
            </>
          )}
        </Suspense>
      ) : (
        <StillLoading peer={props.peer} outline={<BoardSkeleton />} />
      )}
    </Fullscreen>
  )
}

/**
 * Phones and tablets count as narrow. There the unread comments move out of the bar, and the
 * fullscreen command is not offered.
 */
const useIsNarrow = () => ['mobile', 'tablet'].includes(useBreakpoint())

/** Whether there is a list with a task. */
function hasCards(project: Project | null): boolean {
  // Without a project the Set is built from undefined, which gives an empty one.
  const lists = new Set(project?.lists.map(({ rid }) => rid))
  // A task counts only once its list is there too. If the tasks arrive before their lists, the
  // answer is still false and the outline stays, instead of a board with nothing on it. Archived
  // tasks do not count, as a project with nothing else would otherwise pass as filled.
  return project?.tasks.some(({ listId, isArchived }) => !isArchived && listId && lists.has(listId)) ?? false
}

/** Which view is shown, and what of the tasks. */
function Bar({ group, isGantt, children }: FeatureViewProps & { isGantt: boolean; children: ReactNode }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const { pathname } = useLocation()
  const navigate = useNavigateKeepSearch()
  const { filters } = useBoardView(group.id)
  const isFullscreen = useFullscreen(group.id)
  // Only the Gantt ending has to be cut off, because ProjectScreen leaves the bar out on the
  // report. From a path ending in /gantt the two buttons thus lead to the path without it and back
  // to the same one.
  const board = pathname.replace(/\/gantt$/, '')
  return (
    <div className="flex shrink-0 items-center gap-2 px-4 py-3">
      <div className="flex shrink-0 rounded-xl bg-background-backgroundLight p-0.5">
        {[
          { id: 'entities.project.listView', icon: <ListIcon />, isOn: !isGantt, to: board },
          { id: 'entities.project.ganttView', icon: <TimeTrackIcon />, isOn: isGantt, to: `${board}/gantt` },
        ].map(({ id, icon, isOn, to }) => (
          <IconButton
            key={id}
            size="small"
            aria-label={text(id)}
            aria-pressed={isOn}
            color={isOn ? 'primary' : 'secondary'}
            className={cx('rounded-[10px] transition-[background-color,box-shadow]', isOn && 'bg-background-backgroundPaper shadow-1')}
            onPress={() => navigate(to)}
          >
            {icon}
          </IconButton>
        ))}
      </div>
      {!isGantt && (
        <>
          <SearchBar
            value={filters.text}
            onChange={(typed) => {
              // filters.text is still the value from before this change, so the search is reported
              // when typing starts in an empty field and not for each further letter. Clearing the
              // field and typing again reports it once more. The check has to stay ahead of
              // filterBy.
              if (!filters.text) reportScreenView('toolbar_search')
              filterBy(group.id, { text: typed })
            }}
            placeholder={text('menu.projectFilter.search')}
            className="h-10 min-w-0 max-w-72 flex-1"
            testId="project-search"
          />
          <IconButton
            aria-label={text('tooltip.toolbar.addFilters')}
            color={hasFilters(filters) ? 'primary' : 'secondary'}
            className={cx(hasFilters(filters) && 'bg-background-backgroundLight')}
            data-testid="project-filter"
            onPress={() => openModal('projectFilter', { gid: group.id })}
          >
            <FilterLinesIcon />
          </IconButton>
        </>
      )}
      <div className="ms-auto flex shrink-0 items-center gap-2">
        {children}
        {isFullscreen && (
          <IconButton aria-label={text('button.close')} color="secondary" onPress={leaveFullscreen}>
            <CornersIcon />
          </IconButton>
        )}
      </div>
    </div>
  )
}

export default {
  View: ProjectScreen,
  // The hooks all run before the list is built, whatever the rights of the user, so their order is
  // the same on each render.
  useCommands({ peer, group, isAdmin }) {
    const { pathname } = useLocation()
    const navigate = useNavigateKeepSearch()
    const { showsArchive, onlyMine } = useBoardView(group.id)
    const [hasSimpleCards, changeSimpleCards] = useSimpleCards(group.id)
    const unread = useUnreadChat(peer.key)
    const isFullscreen = useFullscreen(group.id)
    const isNarrow = useIsNarrow()
    const isReport = pathname.endsWith('/report')
    // Both endings are cut here, unlike in Bar, since the commands are also used on the report.
    const board = pathname.replace(/\/(report|gantt)$/, '')
    /** What changes the board is done where it is seen. */
    const onBoard = (run: () => void) => () => {
      // From the report or the Gantt chart this goes to the board first; on the board itself only
      // run acts. The change is kept by group id and not in the board, so it does not matter that
      // the board may not be rendered yet.
      if (pathname !== board) navigate(board)
      run()
    }
    // A command that does not apply is false in its place: the archive for those who are not
    // admins, the chat for them if the group hides its notification texts, and fullscreen on a
    // narrow screen.
    return [
      isAdmin && {
        textId: `tooltip.toolbar.${showsArchive ? 'showUnarchive' : 'showArchive'}`,
        icon: 'Archive',
        isOn: showsArchive,
        testId: 'project-archive',
        run: onBoard(() => look(group.id, { showsArchive: !showsArchive })),
      },
      {
        textId: 'tooltip.toolbar.report',
        icon: 'ProjectReport',
        isOn: isReport,
        testId: 'project-report',
        // Works as a switch, but its way back is always the board: opened from the Gantt chart, a
        // second press does not return there.
        run: () => navigate(isReport ? board : `${board}/report`),
      },
      {
        textId: 'modals.projectAdvancedOptions.showSimpleCard',
        icon: 'CardView',
        isOn: hasSimpleCards,
        testId: 'project-simple-cards',
        run: onBoard(() => changeSimpleCards(!hasSimpleCards)),
      },
      (isAdmin || !group.isNotificationTextHidden) && {
        textId: 'message.rootChat',
        icon: 'ChatBubbles',
        testId: 'project-chat',
        badge: unread,
        run: () => openModal('rootChat'),
      },
      {
        textId: `tooltip.toolbar.${onlyMine ? 'allTasks' : 'myTasks'}`,
        icon: 'Person',
        isOn: onlyMine,
        testId: 'project-my-tasks',
        run: onBoard(() => look(group.id, { onlyMine: !onlyMine })),
      },
      !isNarrow && fullscreenCommand(group.id, isFullscreen),
    ]
  },
  // Guests get nothing, and that is asked first, so it outweighs the other flags. Other members
  // who are not admins may only export, while admins get the settings and then the same export
  // commands. No hook is called in here, which is what allows the early returns; one added later
  // has to stand above them.
  useInfoCommands({ group, isAdmin, isGuest }) {
    const gid = group.id
    if (isGuest) return []
    if (!isAdmin) return exportCommands(gid)
    return [
      { textId: 'modals.dialogInfo.group.project.status', icon: 'Flag', run: () => openModal('projectStatus', { gid }) },
      { textId: 'modals.dialogInfo.group.project.timing', icon: 'Timing', run: () => openModal('projectTiming', { gid }) },
      {
        textId: 'modals.dialogInfo.group.project.lists',
        icon: 'List',
        testId: 'group-info-project-lists',
        run: () => openModal('projectLists', { gid }),
      },
      {
        textId: 'modals.dialogInfo.group.project.tags',
        icon: 'Tag',
        testId: 'open-project-tags-modal',
        run: () => openModal('projectTags', { gid }),
      },
      {
        textId: 'modals.dialogInfo.group.project.advancedOptions',
        icon: 'Settings',
        testId: 'open-project-advanced-options',
        run: () => openModal('projectAdvancedOptions', { gid }),
      },
      ...exportCommands(gid),
    ]
  },
  InfoSection: ProjectProgressSetting,
} satisfies FeatureScreen
