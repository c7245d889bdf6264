import type { WhitebrandValues } from '../../buildAssets'
import { getWhitebrandValues } from '../brand'
import { createSlice } from '../state'

export type TabName = WhitebrandValues['defaultTab']

/** Lists of conversations that a person can choose; a group's type or one of four others. */
export type DialogCategory = 'all' | 'unread' | 'chat' | (string & {})

export interface SidebarSlice {
  sidebarSelectedTab: TabName
  mainCategory: DialogCategory
  networkCategory: DialogCategory
}

declare module '../state/app-store' {
  interface Slices {
    sidebar: SidebarSlice
  }
  interface SliceActions {
    SIDEBAR_TAB_SELECT: { sidebarSelectedTab: TabName }
    FILTERS_BAR_MAIN_CATEGORY_SELECT: { category: DialogCategory }
    FILTERS_BAR_NETWORK_CATEGORY_SELECT: { category: DialogCategory }
  }
}

createSlice('sidebar', {
  initial: { sidebarSelectedTab: getWhitebrandValues().defaultTab, mainCategory: 'all', networkCategory: 'all' },
  reduce(state, action) {
    switch (action.type) {
      case 'SIDEBAR_TAB_SELECT':
        return state.sidebarSelectedTab === action.payload.sidebarSelectedTab ? state : { ...state, ...action.payload }
      case 'FILTERS_BAR_MAIN_CATEGORY_SELECT':
        return state.mainCategory === action.payload.category ? state : { ...state, mainCategory: action.payload.category }
      case 'FILTERS_BAR_NETWORK_CATEGORY_SELECT':
        return state.networkCategory === action.payload.category ? state : { ...state, networkCategory: action.payload.category }
      default:
        return state
    }
  },
})
