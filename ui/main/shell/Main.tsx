import { Suspense } from 'react'
import { useLocation } from 'react-router'
import { useRouteState } from '../../../app/frame/route-state'
import { peerFromPath } from '../../../app/peers/routes'
import { useAppState } from '../../../app/state'
import { FullHeight } from '../../kit/components/FullHeight'
import { SplitPanel } from '../../kit/components/SplitPanel'
import { useBreakpoint } from '../../kit/hooks/layout'
import { nameToColor } from '../../kit/theme/palettes'
import { MenuHost } from '../menus/MenuHost'
import { ModalHost } from '../modals/ModalHost'
import { SidebarTabs } from '../rail/SidebarTabs'
import { Sidebar } from '../sidebar/Sidebar'
import { ConnectionStateBar } from './ConnectionStateBar'
import { useHostMessages } from './host-messages'
import { MainArea, Showcase } from './MainArea'
import { Residents } from './Residents'
import { useSidebarWidth } from './sidebar-width'
import { useVisibilityReports } from './visibility'

/** The screen that a logged-in person lives in: tabs, list of conversations, and the open one. */
export default function Main() {
  useRouteState(nameToColor)
  useHostMessages()
  useVisibilityReports()
  return (
    <FullHeight fullWidth>
      <div className="main relative flex h-full w-full flex-col bg-background-background text-typo-primary">
        <Panes />
        <ConnectionStateBar />
      </div>
      <ModalHost />
      <MenuHost />
      <Residents />
    </FullHeight>
  )
}

function Panes() {
  const breakpoint = useBreakpoint()
  const isDialogShown = useAppState((state) => state.ui.isDialogShown)
  const isShowcase = useAppState((state) => state.sidebar.sidebarSelectedTab === 'showcase')
  const isWorkspace = useAppState((state) => state.sidebar.sidebarSelectedTab === 'workspace')
  const isConversation = peerFromPath(useLocation().pathname) !== null
  const [width, setWidth] = useSidebarWidth()

  // With little room the list and the conversation take turns.
  if (breakpoint === 'mobile' || breakpoint === 'tablet') {
    const isAreaShown = isDialogShown || isWorkspace
    const pane = (
      <>
        {/* Stays, so that the way back leads to the same place of the list. */}
        <div className={isAreaShown ? 'hidden' : 'h-full'}>
          <Sidebar />
        </div>
        {isAreaShown && <MainArea />}
      </>
    )
    if (breakpoint === 'tablet')
      return (
        <div className="flex min-h-0 flex-1">
          <SidebarTabs />
          <div className="min-w-0 flex-1">{pane}</div>
        </div>
      )
    return (
      <>
        <div className="min-h-0 flex-1">{pane}</div>
        {!isConversation && <SidebarTabs isBottomBar />}
      </>
    )
  }
  return (
    <div className="flex min-h-0 flex-1">
      <SidebarTabs />
      {isWorkspace ? (
        <div className="min-w-0 flex-1">
          <MainArea />
        </div>
      ) : (
        <SplitPanel position={width} onResize={setWidth} className="flex-1">
          {isShowcase && isConversation ? (
            <Suspense>
              <Showcase />
            </Suspense>
          ) : (
            <Sidebar />
          )}
          <MainArea />
        </SplitPanel>
      )}
    </div>
  )
}
