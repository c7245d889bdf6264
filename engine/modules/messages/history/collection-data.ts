/*
 * Finds out whether a form needs the collections of the account, and loads them in pages. The
 * check reads the form's schema and a stored flag; the load sets that flag once the last page is
 * through. Data and progress both leave through `tell`, progress as a JSON record taken from one
 * shared `state`. A load ends with a complete, failed or cancel report, and the last two come with
 * a rejected promise.
 */
import { type Json, parseJson, writeJson } from '../../../../api/exact-json'
import { type Peer, uniqueId } from '../../../model/peer'
import { gunzip } from '../../../runtime/gzip'
import { type CollectionData, CollectionDataCount, LoadCollectionData } from '../../../schema'
import { decode } from '../../../schema/codec'
import type { Modules } from '../../container/modules'
import { requestWithRetries } from './load-page'

const LOADED = 'collection_data_loaded'
/**
 * Also the divisor that turns the count of items into pages, so both must use the same number.
 */
const PAGE = 2000
const TYPE = 1
/** Fields of forms: one that offers a collection, and one that holds fields of its own. */
const COLLECTION_FIELD = 21
const FIELD_GROUP = 20

/** Whether the forms of this group offer answers from collections that aren't here yet. They belong to the account, not to the group. */
export function needsCollectionData({ preferences, groups }: Modules, peer: Peer): boolean {
  const group = peer.peerType === 'GROUP' ? groups.get(peer.peerId) : null
  // Only forms ask for collections, and once the flag is set no form does.
  if (group?.groupType !== 'FORM' || preferences.getBool(LOADED, false)) return false
  const schema = group.ext?.items.find(({ key }) => key === 'meta-schema')?.value
  if (schema?.$ !== 'StringValue') return false
  try {
    return hasCollection(parseJson(schema.text))
  } catch {
    // Whatever it is, it isn't the form that asks for collections.
    return false
  }
}

/**
 * Looks at the top fields and one level into field groups; a group within a group isn't searched.
 */
const hasCollection = (fields: Json): boolean =>
  Array.isArray(fields) &&
  fields.some((field) => {
    // A `null` among the fields counts as one without a type.
    const { type, schema } = (field ?? {}) as { type?: Json; schema?: Json }
    return type === COLLECTION_FIELD || (type === FIELD_GROUP && Array.isArray(schema) && schema.some((one) => isCollection(one)))
  })
const isCollection = (field: Json): boolean => (field as { type?: Json } | null)?.type === COLLECTION_FIELD

type ReportKind = 'collectionprogress' | 'collectioncomplete' | 'collectionfailed' | 'collectioncancel'

export type CollectionEvent =
  | { readonly kind: ReportKind; readonly rawHistory: string }
  | { readonly kind: 'collectiondataload'; readonly data: readonly CollectionData[]; readonly type: number }

/** Loads everything, page after page, until one is empty. */
export async function loadCollectionData(
  modules: Modules,
  peer: Peer,
  tell: (event: CollectionEvent) => void,
  signal: AbortSignal,
): Promise<void> {
  const state = {
    afterId: null as number | null,
    messageCount: null as number | null,
    loadedCount: null as number | null,
    loadCompleted: false,
  }
  const report = (kind: ReportKind) => {
    const { afterId, messageCount, loadedCount, loadCompleted } = state
    const record = {
      peerUniqueId: uniqueId(peer),
      type: TYPE,
      adjustedLastLoadedFlag: afterId ?? 0,
      lastLoadedFlag: afterId,
      messageCount,
      loadedCount,
      lastRequestId: null,
      tries: 0,
      loadCompleted,
      cancelled: signal.aborted,
    }
    // The peer's id is a bigint, on which `JSON.stringify` would throw.
    tell({ kind, rawHistory: writeJson(record) })
  }
  // A request that is called off ends in nothing, so nobody else would tell.
  const onCancel = () => report('collectioncancel')
  signal.addEventListener('abort', onCancel)
  try {
    report('collectionprogress')
    const { value: count } = await requestWithRetries(modules, CollectionDataCount({ type: TYPE }), signal)
    // Whole pages, not items: 5000 items give 2.
    state.messageCount = Math.trunc(count / PAGE)
    for (;;) {
      report('collectionprogress')
      // The first page starts after 0, later ones after the id of the last item received.
      const request = LoadCollectionData({ afterId: state.afterId ?? 0, type: TYPE, limit: PAGE, zip: true })
      const answer = await requestWithRetries(modules, request, signal)
      const { items } = answer.zipped?.length ? decode(LoadCollectionData.answer, gunzip(answer.zipped)) : answer
      const last = items.at(-1)
      // A short page doesn't end the load, only an empty one does, so one more request follows the
      // last data.
      if (!last) break
      state.afterId = last.id
      state.loadedCount = (state.loadedCount ?? 0) + 1
      tell({ kind: 'collectiondataload', data: items, type: TYPE })
    }
    // Set only after everything has come. A load that breaks off leaves it unset, and the next
    // begins at the first page, as `state` lives only for this call.
    modules.preferences.putBool(LOADED, true)
    // Levels the two numbers for the closing reports: 5000 items came in 3 pages, while
    // `messageCount` is 2.
    Object.assign(state, { loadedCount: state.messageCount, loadCompleted: true })
    report('collectionprogress')
    report('collectioncomplete')
  } catch (failure) {
    // After a cancel the listener has already reported, and a second report would call it a
    // failure.
    if (!signal.aborted) report('collectionfailed')
    throw failure
  } finally {
    // Otherwise an abort after the end would still report a cancel.
    signal.removeEventListener('abort', onCancel)
  }
}
