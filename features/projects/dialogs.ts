import { dialogs } from '../../ui/main/modals/dialog'
import type { TaskForm } from './task/form'

declare module '../../app/modals' {
  interface Modals {
    /** A stored task, or a new one in a list. */
    task: {
      gid: number
      taskId?: string
      listId?: string /** What was written in a task that the service refused. */
      draft?: Partial<TaskForm>
    }
    projectFilter: { gid: number }
    simpleCardRecommender: { gid: number }
    projectStatus: { gid: number }
    projectTiming: { gid: number }
    projectLists: { gid: number }
    projectTags: { gid: number }
    projectAdvancedOptions: { gid: number }
    projectCustomFields: { gid: number }
    /** One list, tag or field; a new one without its id or place. */
    projectList: { gid: number; listId?: string }
    projectTag: { gid: number; tagId?: string }
    projectCustomField: { gid: number; index?: number }
  }
}

export default dialogs({
  task: () => import('./task/TaskModal'),
  projectFilter: () => import('./board/FilterModal'),
  simpleCardRecommender: () => import('./board/SimpleCardModal'),
  projectStatus: () => import('./settings/StatusModal'),
  projectTiming: () => import('./settings/TimingModal'),
  projectLists: () => import('./settings/ListsModal'),
  projectTags: () => import('./settings/TagsModal'),
  projectAdvancedOptions: () => import('./settings/AdvancedOptionsModal'),
  projectCustomFields: () => import('./settings/CustomFieldsModal'),
  projectList: () => import('./settings/ListModal'),
  projectTag: () => import('./settings/TagModal'),
  projectCustomField: () => import('./settings/CustomFieldModal'),
})
