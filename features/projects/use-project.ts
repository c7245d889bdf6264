import { useMemo } from 'react'
import { Api, type JsGroup } from '../../api'
import { useFeatureState } from '../../app/features/group-items'
import { groupPeer } from '../../app/peers/peer'
import { equal, useStore } from '../../app/state'
import { useWhole } from '../../ui/elements/use-whole'
import { resolveTaskDependencyDates } from './dependencies'
import {
  bySortKey,
  type CompiledTask,
  isConfidentialProjectGroup,
  isTaskVisibleToUser,
  type ProjectListRow,
  type ProjectState,
  type ProjectTagRow,
} from './model'
import { ChangesStore } from './writes'

export interface Project {
  /** In their order, archived ones too. */
  lists: readonly ProjectListRow[]
  tags: readonly ProjectTagRow[]
  /** Those that the own user may see, in their order, archived ones too, with the dates that follow from their parents. */
  tasks: readonly CompiledTask[]
}

type Changes = Readonly<Record<string, object>>

export function compileProject(state: ProjectState, changes: Changes, group: JsGroup, uid: number): Project {
  const changed = <Row extends { RANDOM_ID: string }>(row: Row): Row =>
    changes[row.RANDOM_ID] ? { ...row, ...changes[row.RANDOM_ID] } : row
  const lists = state.lists.map(changed).sort(bySortKey)
  const tags = [...state.tags].sort(bySortKey)
  const names = new Map(lists.map(({ RANDOM_ID, TITLE }) => [RANDOM_ID, TITLE]))
  const isConfidential = isConfidentialProjectGroup(group)
  const tasks = resolveTaskDependencyDates(state.tasks.map(changed))
    .filter((task) => !isConfidential || isTaskVisibleToUser(task, group.canEditAdmins, uid))
    .map((task): CompiledTask => {
      const LIST_NAME = names.get(task.LIST_ID ?? '')
      return { ...task, TAGS: tags.filter(({ RANDOM_ID }) => task.TAGS.includes(RANDOM_ID)), ...(LIST_NAME !== undefined && { LIST_NAME }) }
    })
    .sort(bySortKey)
  return { lists, tags, tasks }
}

interface Compiled {
  inputs: readonly unknown[]
  project: Project
}
let last: Compiled | null = null

/** What hasn't changed stays the same record, so that its card isn't drawn again. */
function keep<Row extends { RANDOM_ID: string }>(next: readonly Row[], before: readonly Row[]): readonly Row[] {
  const known = new Map(before.map((row) => [row.RANDOM_ID, row]))
  const rows = next.map((row) => {
    const old = known.get(row.RANDOM_ID)
    return old && equal(old, row) ? old : row
  })
  return rows.length === before.length && rows.every((row, index) => row === before[index]) ? before : rows
}

/** A project as the own user sees it; null until it was read. Board, cards and dialogs of one project share the work. */
export function useProject(group: JsGroup): Project | null {
  const state = useFeatureState<ProjectState>(group)
  const changes = useStore(ChangesStore)
  if (!state) return null
  const inputs = [state, changes, group.id, group.canEditAdmins, group.isNotificationTextHidden]
  if (last?.inputs.every((input, index) => input === inputs[index])) return last.project
  const next = compileProject(state, changes, group, Api.getUid())
  const before = last?.inputs[2] === group.id ? last.project : null
  const project = before
    ? { lists: keep(next.lists, before.lists), tags: keep(next.tags, before.tags), tasks: keep(next.tasks, before.tasks) }
    : next
  last = { inputs, project }
  return project
}

/** The same for what can be opened without the project itself: whatever isn't on this device yet is fetched. */
export function useWholeProject(group: JsGroup): { project: Project | null; isLoading: boolean } {
  const { isLoading } = useWhole(useMemo(() => groupPeer(group.id), [group.id]))
  return { project: useProject(group), isLoading }
}
