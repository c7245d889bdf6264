import { Api } from '../../api'
import { copyText } from '../../app/clipboard'
import { tell } from '../../app/notices'
import { allows } from '../../app/peers/group'
import { useGroup } from '../../app/peers/live'
import { createValue, useSelected } from '../../app/state'
import type { CompiledTask, ProjectTaskStatus } from './model'

export interface Filters {
  text: string
  tags: readonly string[]
  persons: readonly number[]
  status: readonly ProjectTaskStatus[]
  /** Days, as epoch milliseconds; null for no bound. */
  fromCreation: number | null
  untilCreation: number | null
  fromDue: number | null
  untilDue: number | null
  showMine: boolean
  showOnlyExpired: boolean
  showConfidential: boolean
}

export const NO_FILTERS: Filters = {
  text: '',
  tags: [],
  persons: [],
  status: [],
  fromCreation: null,
  untilCreation: null,
  fromDue: null,
  untilDue: null,
  showMine: false,
  showOnlyExpired: false,
  showConfidential: false,
}

/** How the open project is looked at: nothing of it is stored but the choice of small cards. */
export interface BoardView {
  gid: number
  filters: Filters
  showsArchive: boolean
  onlyMine: boolean
  /** Null for whoever hasn't chosen: he sees the cards as the project has them. */
  hasSimpleCards: boolean | null
  /** Tasks that were added while something was looked for: whoever adds one sees it, whether it fits or not. */
  added: readonly string[]
}

const simpleCards = (gid: number) => `meta-show-simple-card_${gid}`

function fresh(gid: number): BoardView {
  const chosen = Api.preferencesGetString(simpleCards(gid))
  const group = Api.getGroup(gid)
  // Whoever is back at what the project has follows it.
  const isOwn = chosen !== null && group !== null && (chosen === 'true') !== allows(group, 'meta-show-simple-card')
  return {
    gid,
    filters: NO_FILTERS,
    showsArchive: false,
    onlyMine: false,
    hasSimpleCards: isOwn ? chosen === 'true' : null,
    added: [],
  }
}

const views = createValue<Readonly<Record<number, BoardView>>>({})

const untouched = new Map<number, BoardView>()
const viewOf = (state: Readonly<Record<number, BoardView>>, gid: number): BoardView => {
  const known = state[gid] ?? untouched.get(gid)
  if (known) return known
  const view = fresh(gid)
  untouched.set(gid, view)
  return view
}

export const useBoardView = (gid: number): BoardView => useSelected(views, (state) => viewOf(state, gid))

/** Small cards show the number and title alone: a choice of each user for each project. */
export function useSimpleCards(gid: number): readonly [isOn: boolean, change: (isOn: boolean) => void] {
  const group = useGroup(gid)
  const usual = allows(group, 'meta-show-simple-card')
  const isOn = useBoardView(gid).hasSimpleCards ?? usual
  const change = (isWanted: boolean) => {
    Api.preferencesPutBool(simpleCards(gid), String(isWanted) as 'true' | 'false')
    look(gid, { hasSimpleCards: isWanted === usual ? null : isWanted })
  }
  return [isOn, change]
}

export const look = (gid: number, changes: Partial<Omit<BoardView, 'gid'>>): void =>
  views.change((state) => ({ ...state, [gid]: { ...(state[gid] ?? fresh(gid)), added: [], ...changes } }))

export const keepInSight = (gid: number, rid: string): void => look(gid, { added: [...viewOf(views.getState(), gid).added, rid] })

/** Opening a project again shows its tasks, without the archive or filter of the last time. */
export const lookAfresh = (gid: number): void => look(gid, { filters: NO_FILTERS, showsArchive: false, onlyMine: false })

export const filterBy = (gid: number, changes: Partial<Filters>): void =>
  look(gid, { filters: { ...viewOf(views.getState(), gid).filters, ...changes } })

export const hasFilters = ({ text: _, ...filters }: Filters): boolean =>
  Object.values(filters).some((value) => (Array.isArray(value) ? value.length > 0 : value !== null && value !== false))

/** Copied tasks, to be pasted into a list of any project. */
export const CopiedStore = createValue<readonly CompiledTask[]>([])

/** Elsewhere their titles are pasted, a line each. */
export async function copyTasks(tasks: readonly CompiledTask[]): Promise<void> {
  CopiedStore.set(tasks)
  if (await copyText(tasks.map(({ title }) => title).join('\n'))) tell('contextmenu.projectList.copied')
}
