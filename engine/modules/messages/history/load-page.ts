/*
 * Asks the service for a page of a conversation's messages and hands it over ready to be shown. A
 * request is tried up to three times, its answer is unzipped, and the people and groups that came
 * with it are stored before the page is returned. The loaders at the end go through the same path
 * with fixed filters and drop what is an EmptyMessage. No state is kept between calls.
 */
import { type Message, messageFromApi } from '../../../model/message'
import type { Peer } from '../../../model/peer'
import { unzipAnswer } from '../../../runtime/gzip'
import { asError, logWarning } from '../../../runtime/log'
import { type HistoryLoadMode, LoadHistory, type MessageContainer } from '../../../schema'
import type { Call } from '../../../schema/codec'
import type { Modules } from '../../container/modules'
import { DEFAULT_OPTIMIZATIONS as optimizations } from '../../container/optimizations'
import { known, outPeer } from '../../container/peers'
import type { HistoryFilter } from './load-store'

const TIMEOUT_MS = 10_000
const TRIES = 3

/**
 * The two ends of the signed 64-bit range, used as dates that leave one side open. The history
 * actor compares against them with ===, so a start must be exactly one of these values.
 */
export const NEWEST = 2n ** 63n - 1n
export const OLDEST = -(2n ** 63n)

/** The filter as requests name it. */
export const filterFields = ({ parentIds, dataTypes, justArchive, loadChildren, notDataTypes, randomIds }: HistoryFilter) => ({
  parentIds: parentIds ?? [],
  dataTypes: dataTypes ?? [],
  justArchive: justArchive ?? false,
  loadChildren: loadChildren ?? false,
  notDataType: notDataTypes ?? [],
  randomIds: randomIds ?? [],
})

/** Fails with the last of three failures. */
export async function requestWithRetries<A>(modules: Modules, call: Call<A>, signal?: AbortSignal): Promise<A> {
  for (let tries = 1; ; tries++) {
    try {
      return await modules.api.request(call, TIMEOUT_MS, signal)
    } catch (failure) {
      logWarning('HistoryActor', `${call.$} failed: ${asError(failure).message}`)
      // Once the signal is aborted the failure is thrown at once, even after the first try.
      if (tries === TRIES || signal?.aborted) throw failure
    }
  }
}

export interface Page {
  readonly messages: readonly MessageContainer[]
  readonly hasMore: boolean
}

/** Messages on one side of a date, and everybody they name. */
export async function loadPage(
  modules: Modules,
  peer: Peer,
  filter: HistoryFilter,
  page: { readonly date: bigint; readonly loadMode: HistoryLoadMode; readonly limit: number },
  signal?: AbortSignal,
): Promise<Page> {
  // The filter's own mode isn't sent: the direction is page.loadMode, so a load that began with
  // BOTH can go on BACKWARD under the same filter.
  const request = LoadHistory({ peer: known(outPeer(modules, peer)), zip: true, optimizations, ...page, ...filterFields(filter) })
  const answer = unzipAnswer(LoadHistory.answer, await requestWithRetries(modules, request, signal))
  await modules.updates.storeUsersAndGroups(answer.users, answer.groups)
  await modules.updates.loadMissingPeers(answer.userPeers, answer.groupPeers)
  // Without the field the history counts as ended, which stops the callers' loops.
  return { messages: answer.history, hasMore: answer.hasMore ?? false }
}

/** The newest messages that the service has, whatever they belong to; the last one first. */
export async function loadNewest(modules: Modules, peer: Peer, limit = 5): Promise<readonly Message[]> {
  const page = { date: NEWEST, loadMode: 'BACKWARD', limit } as const
  const { messages } = await loadPage(modules, peer, { mode: 'BACKWARD', loadChildren: true }, page)
  return messages
    .filter(({ message }) => message.$ !== 'EmptyMessage')
    .toSorted((a, b) => b.date - a.date)
    .map((message) => messageFromApi(message, false))
}

/** One message by its id; null when the service has it no longer. */
export async function loadOne(modules: Modules, peer: Peer, rid: bigint): Promise<Message | null> {
  const page = { date: NEWEST, loadMode: 'BACKWARD', limit: 200 } as const
  const { messages } = await loadPage(modules, peer, { mode: 'BACKWARD', randomIds: [rid] }, page)
  // An EmptyMessage with this id stands for a deleted one, so it counts as not found.
  const found = messages.find((message) => message.rid === rid && message.message.$ !== 'EmptyMessage')
  return found ? messageFromApi(found, false) : null
}
