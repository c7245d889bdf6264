import { Api, type JsContent, type JsDialogSearchItem, type JsMessageResult, type JsPeerResult } from '../../api'
import { ContentHeader } from '../../api/headers'
import { answerNow, Offline, whenConnected } from '../account/online'
import { serviceNow } from '../account/service-time'
import { reasonOf } from '../failures'
import { toItem } from '../messages/content'
import { loadPeople, personName } from '../peers/people'
import { createValue, type Store } from '../state'
import { formatDateByLocale, getLanguage, latinDigits } from '../texts'
import { conversation } from './conversation'

interface SearchState<Result> {
  query: string
  /** The first ones; `findMore` gets the next. */
  results: readonly Result[]
  /** How many there are. */
  count: number
  isSearching: boolean
  /** Why there is no answer, as a text id. */
  failure: string | null
}

export interface Search<Result> extends Store<SearchState<Result>> {
  setQuery(query: string): void
  /** Resolves when more are there, or there are none. */
  findMore(): Promise<void>
  clear(): void
}

interface Page<Result> {
  results: readonly Result[]
  count: number
}

const AFTER = 100
const AT_MOST = 300

/**
 * A search that keeps up with typing: it waits for a pause, and drops answers to what is no longer asked. What it finds first is there at
 * once; `findAfter` tells how many there are, and what follows.
 */
export function createSearch<Result>(
  find: (query: string) => Promise<readonly Result[]>,
  findAfter?: (query: string, known: readonly Result[]) => Promise<Page<Result>>,
): Search<Result> {
  const empty: SearchState<Result> = { query: '', results: [], count: 0, isSearching: false, failure: null }
  const store = createValue<SearchState<Result>>(empty)
  const set = (fields: Partial<SearchState<Result>>) => store.change((state) => ({ ...state, ...fields }))
  let timer: ReturnType<typeof setTimeout> | undefined
  let waitingSince: number | null = null
  /** What the results are for, also while somebody types on. */
  let found = ''
  let more: { after: readonly Result[]; coming: Promise<void> } | undefined

  async function addAfter(known: readonly Result[]): Promise<void> {
    const { results, count } = await answerNow(findAfter!(found, known))
    if (store.getState().results !== known) return
    const all = results.length > 0 ? [...known, ...results] : known
    // What was deleted meanwhile never comes.
    const isWhole = results.length === 0 || all.length >= count
    set({ results: all, count: isWhole ? all.length : count })
    if (isWhole) more = { after: all, coming: Promise.resolve() }
  }
  function findMore(): Promise<void> {
    const { results: after } = store.getState()
    if (!findAfter || after.length === 0) return Promise.resolve()
    if (more?.after !== after) {
      const coming = addAfter(after)
      more = { after, coming }
      // The next one who asks tries again.
      coming.catch(() => (more = undefined))
    }
    return more.coming
  }

  async function run(): Promise<void> {
    waitingSince = null
    const { query } = store.getState()
    const isCurrent = () => store.getState().query === query
    try {
      const results = await answerNow(find(query))
      if (!isCurrent()) return
      found = query
      set({ results, count: results.length, isSearching: false, failure: null })
      findMore().catch((error) => console.warn('Only the newest results are here', error))
    } catch (error) {
      console.warn('A search failed', error)
      if (isCurrent()) set({ results: [], count: 0, isSearching: false, failure: reasonOf(error) })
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
    findMore,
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

const PAGE = 200
/** So many are asked for again: what was deleted meanwhile has moved the others. */
const AGAIN = 10

/** Texts of the open conversation, the newest first. */
export const messageSearch: Search<JsMessageResult> = createSearch(
  async (query) => {
    const target = conversation.target()
    return target ? Api.findAllText(target.peer, query) : []
  },
  async (query, known) => {
    const target = conversation.target()
    if (!target) return { results: [], count: known.length }
    const { items, count } = await Api.searchInDialog(target.peer, query, Math.max(0, known.length - AGAIN), PAGE)
    const rids = new Set(known.map(({ rid }) => rid))
    const older = items.filter(({ rid }) => !rids.has(rid))
    await loadPeople(older.map(({ sender }) => sender.peer.id))
    return { results: older.map(toResult), count }
  },
)

/** The service gives older ones as plain text. */
function toResult({ rid, sender, date, content, messageType }: JsDialogSearchItem): JsMessageResult {
  const isItem = Number(messageType) === ContentHeader.JSON
  return {
    rid,
    sender: { ...sender, title: sender.title || personName(sender.peer.id) },
    date: dayText(date),
    // The same members as the engine's.
    content: (isItem ? toItem(content) : { content: 'text', text: content }) as JsContent,
  }
}

/** As the engine writes the days of the newest: without the year while it lasts. */
function dayText(time: number): string {
  const year = formatDateByLocale(serviceNow(), ' YYYY', ' jYYYY')
  const text = formatDateByLocale(time, 'D MMMM YYYY', 'jD jMMMM jYYYY')
  const day = text.endsWith(year) ? text.slice(0, -year.length) : text
  return getLanguage() === 'en' ? day.toUpperCase() : day
}
