import type { TabName } from '../../../app/frame/sidebar'
import type { Hotkey } from '../hotkeys'
import { HotkeyDefinitions } from '../hotkeys'

const { home, showcase, workspace } = HotkeyDefinitions.global.hotkeys

export interface MainTab {
  name: TabName
  path: string
  titleId: string
  icon: string
  testId: string
  shortcut: Hotkey
}

export const MAIN_TABS: readonly MainTab[] = [
  { name: 'home', path: '/im', titleId: 'menu.home', icon: 'ChatBubbles', testId: 'tabs-home', shortcut: home },
  { name: 'showcase', path: '/im/showcase', titleId: 'menu.showcase', icon: 'Star', testId: 'tabs-showcase', shortcut: showcase },
  { name: 'workspace', path: '/im/workspace', titleId: 'menu.desktop', icon: 'Calendar', testId: 'tabs-workSpace', shortcut: workspace },
]
