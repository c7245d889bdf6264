import { Api, type LoadFilterModel } from '../../api'
import type { UiPeer } from '../peers/peer'

const END = '9223372036854775807'

const waiting = new Map<string, (isLoaded: boolean) => void>()

async function load(peer: UiPeer, filters: LoadFilterModel, isWhole: boolean): Promise<boolean> {
  try {
    await Api.onAppReady()
    const id = Api.createRandomId()
    return await new Promise((done) => {
      waiting.set(id, done)
      Api.loadMoreHistory(peer, filters, isWhole, id)
    })
  } catch (error) {
    console.warn(`A part of ${peer.key} could not be loaded`, error)
    return false
  }
}

/**
 * Asks the service for one page of a conversation, around a date or on one side of it; an endless date is the end of the
 * conversation. Resolves once the page is on the device, with false when it could not be had.
 */
export const loadPage = (peer: UiPeer, loadMode: 'backward' | 'forward' | 'both', date: number): Promise<boolean> =>
  load(peer, { loadMode, lastLoadedMessageDate: Number.isFinite(date) ? date : END }, false)

/** Asks the service for single messages. */
export const loadMessages = (peer: UiPeer, randomIds: readonly string[]): Promise<boolean> =>
  load(peer, { loadMode: 'forward', randomIds }, true)

export const isPage = (id: string): boolean => waiting.has(id)

/** The engine has finished with a load. False when it wasn't one of these. */
export function endPage(id: string, isLoaded: boolean): boolean {
  waiting.get(id)?.(isLoaded)
  return waiting.delete(id)
}
