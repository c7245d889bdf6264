import { dialogs } from '../../ui/main/modals/dialog'

declare module '../../app/modals' {
  interface Modals {
    /** `sectionId`: the section in which the new subject is made; there are none inside one. */
    forumAddItemTypeSelect: { gid: number; sectionId?: string | undefined }
    /** A new item of a kind, or with `rid` one that is there. */
    forumAddOrUpdateItem: { gid: number; rid?: string; kind?: 'section' | 'subject'; sectionId?: string | undefined }
  }
}

export default dialogs({
  forumAddItemTypeSelect: () => import('./ForumAddItemTypeSelectModal'),
  forumAddOrUpdateItem: () => import('./ForumAddOrUpdateItemModal'),
})
