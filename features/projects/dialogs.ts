/*
 * Ties the name of each project modal to the properties it takes and to the component that draws
 * it. The types are added to the app's own Modals, and the same names lead to dynamic imports, so
 * that opening needs both halves: a new modal gets an entry in each under one name.
 */
import { dialogs } from '../../ui/main/modals/dialog'

/**
 * An interface declared again is merged, so these entries join the ones that Modals already has.
 */
declare module '../../app/modals' {
  interface Modals {
    /** A stored task, or a new one in a list. */
    task: {
      gid: number
      taskId?: string
      listId?: string
      /** Begins with its comments. */
      isTalk?: boolean
    }
    projectFilter: { gid: number }
    simpleCardRecommender: { gid: number }
    projectStatus: { gid: number }
    projectTiming: { gid: number }
    projectLists: { gid: number }
    projectTags: { gid: number }
    projectAdvancedOptions: { gid: number }
    projectCustomFields: { gid: number }
    /** One list, tag or field; a new one without its id. */
    addOrUpdateList: { gid: number; listId?: string }
    addOrUpdateTag: { gid: number; tagId?: string }
    addOrUpdateCustomField: { gid: number; fieldId?: string }
  }
}

/**
 * The imports stand inside functions, since a bare import() would begin to load at once.
 */
export default dialogs({
  task: () => import('./task/TaskModal'),
  projectFilter: () => import('./board/FilterModal'),
  simpleCardRecommender: () => import('./board/SimpleCardRecommenderModal'),
  projectStatus: () => import('./settings/ProjectStatusModal'),
  projectTiming: () => import('./settings/ProjectTimingModal'),
  projectLists: () => import('./settings/ProjectListsModal'),
  projectTags: () => import('./settings/ProjectTagsModal'),
  projectAdvancedOptions: () => import('./settings/ProjectAdvancedOptionsModal'),
  projectCustomFields: () => import('./settings/ProjectCustomFieldsModal'),
  addOrUpdateList: () => import('./settings/AddOrUpdateListModal'),
  addOrUpdateTag: () => import('./settings/AddOrUpdateTagModal'),
  addOrUpdateCustomField: () => import('./settings/AddOrUpdateCustomFieldModal'),
})
