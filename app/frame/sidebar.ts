import type { WhitebrandValues } from '../../buildAssets'
import { getWhitebrandValues } from '../brand'
import { createValue } from '../state'

export type TabName = WhitebrandValues['defaultTab']

/** Lists of conversations that a person can choose; a group's type or one of four others. */
export type DialogCategory = 'all' | 'unread' | 'chat' | (string & {})

export interface SidebarState {
  sidebarSelectedTab: TabName
  mainCategory: DialogCategory
  networkCategory: DialogCategory
}

export const SidebarStore = createValue<SidebarState>({
  sidebarSelectedTab: getWhitebrandValues().defaultTab,
  mainCategory: 'all',
  networkCategory: 'all',
})
