import { dialogs } from '../../ui/main/modals/dialog'
import type { Media } from './rules'

declare module '../../app/modals' {
  interface Modals {
    showcaseAddSection: { gid: number; pageId: string }
    showcaseEditImageItem: { gid: number; itemId: string }
    /** Title of a banner or slider; title, description and entries of a list. */
    showcaseEditRow: { gid: number; rowId: string }
    /** `callback` gets the unique id of who was chosen. */
    showcaseCategoryItemAdd: { callback(uid: string): void }
    /** `text`: the item that has it. */
    showcaseMedia: { text?: { gid: number; rid: string }; stream?: string; media?: Media }
  }
}

export default dialogs({
  showcaseAddSection: () => import('./edit/ShowcaseAddSectionModal'),
  showcaseEditImageItem: () => import('./edit/ShowcaseEditImageItemModal'),
  showcaseEditRow: () => import('./edit/RowModal'),
  showcaseCategoryItemAdd: () => import('./edit/ShowcaseCategoryItemAddModal'),
  showcaseMedia: () => import('./MediaModal'),
})
