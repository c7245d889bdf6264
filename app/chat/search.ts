import { Api, type JsMessageResult, type JsPeerResult } from '../../api'
import { answerNow, Offline, whenConnected } from '../account/online'
import { reasonOf } from '../failures'
import { createValue, type Store } from '../state'
import { latinDigits } from '../texts'
import { conversation } from './conversation'

interface SearchState<Result> {
  query: string
  results: readonly Result[]
  isSearching: boolean
  /** Why there is no answer, as a text id. */
  failure: string | null
}

export interface Search<Result> extends Store<SearchState<Result>> {
  setQuery(query: string): void
  clear(): void
}

const AFTER = 100
const AT_MOST = 300

/** A search that keeps up with typing: it waits for a pause, and drops answers to what is no longer asked. */
export function createSearch<Result>(find: (query: string) => Promise<readonly Result[]>): Search<Result> {
  const empty: SearchState<Result> = { query: '', results: [], isSearching: false, failure: null }
  const store = createValue<SearchState<Result>>(empty)
  const set = (fields: Partial<SearchState<Result>>) => store.change((state) => ({ ...state, ...fields }))
  let timer: ReturnType<typeof setTimeout> | undefined
  let waitingSince: number | null = null

  async function run(): Promise<void> {
    waitingSince = null
    const { query } = store.getState()
    const isCurrent = () => store.getState().query === query
    try {
      const results = await answerNow(find(query))
      if (isCurrent()) set({ results, isSearching: false, failure: null })
    } catch (error) {
      console.warn('A search failed', error)
      if (isCurrent()) set({ results: [], isSearching: false, failure: reasonOf(error) })
      // The words still stand there.
      if (error instanceof Offline) void whenConnected().then(() => (isCurrent() ? run() : undefined))
    }
  }

  return {
    getState: store.getState,
    subscribe: store.subscribe,
    addListener: store.addListener,
    setQuery(query) {
      clearTimeout(timer)
      if (!query.trim()) return set({ ...empty, query })
      set({ query, isSearching: true })
      waitingSince ??= performance.now()
      timer = setTimeout(run, Math.max(0, Math.min(AFTER, waitingSince + AT_MOST - performance.now())))
    },
    clear() {
      clearTimeout(timer)
      set(empty)
    },
  }
}

/** People and groups by their names, and people by their numbers, with whatever digits these are typed. */
export const findPeers = (query: string): Promise<readonly JsPeerResult[]> => Api.findPeers(latinDigits(query))

/** What the side bar's field finds. */
export const peerSearch: Search<JsPeerResult> = createSearch(findPeers)

/** Texts of the open conversation. */
export const messageSearch: Search<JsMessageResult> = createSearch(async (query) => {
  const target = conversation.target()
  return target ? Api.findAllText(target.peer, query) : []
})
