import { Api, type JsGroup } from '../../api'
import { useFeatureState } from '../../app/features/group-items'
import { useUpToDate } from '../../app/history/up-to-date'
import { groupPeer } from '../../app/peers/peer'
import { resolveTaskDependencyDates } from './dependencies'
import {
  type CompiledTask,
  isConfidentialProjectGroup,
  isTaskVisibleToUser,
  type ProjectListRow,
  type ProjectState,
  type ProjectTagRow,
  type ProjectTask,
} from './model'

export interface Project {
  /** In their order, archived ones too. */
  lists: readonly ProjectListRow[]
  tags: readonly ProjectTagRow[]
  /** Those that the own user may see, in their order, archived ones too, with the dates that follow from their parents. */
  tasks: readonly CompiledTask[]
}

/** What a task was last shown as. It stays the same record as long as nothing of it has changed, so that its card isn't drawn again. */
const shown = new WeakMap<ProjectTask, { tags: readonly ProjectTagRow[]; task: CompiledTask }>()

export function compileProject(state: ProjectState, group: JsGroup, uid: number): Project {
  const names = new Map(state.lists.map(({ rid, title }) => [rid, title]))
  const isConfidential = isConfidentialProjectGroup(group)
  const resolved = resolveTaskDependencyDates(state.tasks)
  const tasks = state.tasks.flatMap((task, index): CompiledTask[] => {
    if (isConfidential && !isTaskVisibleToUser(task, group.canEditAdmins, uid)) return []
    const { startDate, dueDate } = resolved[index]!
    const list = names.get(task.listId ?? '')
    const { tags, task: known } = shown.get(task) ?? {}
    if (known && tags === state.tags && known.listName === list && known.startDate === startDate && known.dueDate === dueDate)
      return [known]
    const ownTags = state.tags.filter(({ rid }) => task.tags.includes(rid))
    const next = { ...resolved[index]!, tags: ownTags, ...(list !== undefined && { listName: list }) }
    shown.set(task, { tags: state.tags, task: next })
    return [next]
  })
  return { lists: state.lists, tags: state.tags, tasks }
}

let last: { inputs: readonly unknown[]; project: Project } | null = null

/** A project as the own user sees it; null until it was read. Board, cards and dialogs of one project share the work. */
export function useProject(group: JsGroup): Project | null {
  const state = useFeatureState<ProjectState>(group)
  if (!state) return null
  const inputs = [state, group.id, group.canEditAdmins, group.isNotificationTextHidden]
  if (!last?.inputs.every((input, index) => input === inputs[index])) last = { inputs, project: compileProject(state, group, Api.getUid()) }
  return last.project
}

/** The same for what can be opened without the project itself: whatever isn't on this device yet is fetched. */
export function useWholeProject(group: JsGroup): { project: Project | null; isLoading: boolean } {
  const isLoading = useUpToDate(groupPeer(group.id)) === 'loading'
  return { project: useProject(group), isLoading }
}
