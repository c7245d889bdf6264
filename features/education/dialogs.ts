import { dialogs } from '../../ui/main/modals/dialog'

declare module '../../app/modals' {
  interface Modals {
    /** `sectionId`: where a new lesson is put at first. */
    educationAddItemTypeSelect: { gid: number; sectionId?: string | undefined }
    /** A new item of a kind, or with `rid` one that is there. */
    educationAddOrUpdateItem: { gid: number; rid?: string; kind?: 'section' | 'lesson'; sectionId?: string | undefined }
    educationStudentList: { gid: number }
  }
}

export default dialogs({
  educationAddItemTypeSelect: () => import('./EducationAddItemTypeSelectModal'),
  educationAddOrUpdateItem: () => import('./EducationAddOrUpdateItemModal'),
  educationStudentList: () => import('./EducationStudentListModal'),
})
