/*
 * Lays out the main screen and starts the work that lasts while it is mounted. Main runs three
 * hooks for the route, the host and visibility, then draws the bars and panes, with modals, menus
 * and residents beside them. Panes works out from the width, the store and the address which half
 * of the split is seen. Both the JSX and the report to the engine follow from that one answer.
 */
import { Suspense, useEffect } from 'react'
import { useLocation } from 'react-router'
import { Api } from '../../../api'
import { useRouteState } from '../../../app/frame/route-state'
import { SidebarStore } from '../../../app/frame/sidebar'
import { UiStore } from '../../../app/frame/ui'
import { peerFromPath } from '../../../app/peers/routes'
import { useSelected } from '../../../app/state'
import { useAnyFullscreen } from '../../elements/Fullscreen'
import { cx } from '../../kit/components/cx'
import { FullHeight } from '../../kit/components/FullHeight'
import { StandingBars } from '../../kit/components/SnackBar'
import { SplitPanel } from '../../kit/components/SplitPanel'
import { useBreakpoint } from '../../kit/hooks/layout'
import { nameToColor } from '../../kit/theme/palettes'
import { MenuHost } from '../menus/MenuHost'
import { ModalHost } from '../modals/ModalHost'
import { SidebarTabs } from '../rail/SidebarTabs'
import { Sidebar } from '../sidebar/Sidebar'
import { ConnectionStateBar, useConnectionTold } from './ConnectionStateBar'
import { useHostMessages } from './host-messages'
import { MainArea, Showcase } from './MainArea'
import { Residents } from './Residents'
import { useSidebarWidth } from './sidebar-width'
import { useVisibilityReports } from './visibility'

/** The screen that a logged-in person lives in: tabs, list of conversations, and the open one. */
export default function Main() {
  // These hooks return nothing that is drawn. They sit here and not in Panes, so that a change of
  // width or tab, which redraws Panes, doesn't run them again.
  useRouteState(nameToColor)
  useHostMessages()
  useVisibilityReports()
  return (
    <FullHeight fullWidth>
      <div className="main relative flex h-full w-full flex-col bg-background-background text-typo-primary">
        <StandingBars />
        <Panes />
      </div>
      <ModalHost />
      <MenuHost />
      <Residents />
    </FullHeight>
  )
}

/** One tree for all widths: turning a phone or tablet changes what is beside what, and nothing in it begins anew. */
function Panes() {
  const breakpoint = useBreakpoint()
  const isDialogShown = useSelected(UiStore, (state) => state.isDialogShown)
  const isShowcase = useSelected(SidebarStore, (state) => state.sidebarSelectedTab === 'showcase')
  const isWorkspace = useSelected(SidebarStore, (state) => state.sidebarSelectedTab === 'workspace')
  // This comes from the address, while isDialogShown comes from the store. The address decides
  // whether a phone hides its tabs and whether the showcase may stand in the list's place.
  const isConversation = peerFromPath(useLocation().pathname) !== null
  const [width, setWidth] = useSidebarWidth()

  const isPhone = breakpoint === 'mobile'
  // With little room the list and the conversation take turns.
  const isNarrow = isPhone || breakpoint === 'tablet'
  // The workspace takes the whole width on any screen. Otherwise a tablet with an open dialog
  // gives 'second', a tablet without one 'first', and a wide screen 'both'.
  const shown = isWorkspace || (isNarrow && isDialogShown) ? 'second' : isNarrow ? 'first' : 'both'
  const isShowcaseBeside = isShowcase && isConversation && !isNarrow
  const isFullscreen = useAnyFullscreen()
  // Being in the layout isn't enough: the showcase in its place or anything fullscreen also counts
  // as the list not being seen.
  const isListShown = shown !== 'second' && !isShowcaseBeside && !isFullscreen
  useEffect(() => Api.onListShown(isListShown), [isListShown])
  // Made once and placed by `shown`: above the panes when only the list is there, otherwise over
  // the main area. The two conditions exclude each other, so it is never drawn twice.
  const connection = <ConnectionStateBar shown={useConnectionTold()} />
  return (
    <div className={cx('flex min-h-0 flex-1', isPhone && 'flex-col-reverse')}>
      {shown === 'first' && connection}
      {!(isPhone && isConversation) && <SidebarTabs isBottomBar={isPhone} />}
      <SplitPanel position={width} onResize={setWidth} shown={shown} className={isPhone ? 'min-h-0 flex-1' : 'flex-1'}>
        {isShowcaseBeside ? (
          <Suspense>
            <Showcase />
          </Suspense>
        ) : (
          <Sidebar />
        )}
        {/* Over what is open, and not on the border of the list. */}
        {shown !== 'first' && (
          <div className="relative h-full">
            <MainArea />
            {connection}
          </div>
        )}
      </SplitPanel>
    </div>
  )
}
