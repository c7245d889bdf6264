import { Api } from '../../api'
import { ConnectionStore } from '../account/live'
import { whenSent } from '../bridge/outcomes'
import { markPending, unmarkPending } from '../bridge/pending'
import { loadWhole, startHistoryLoad } from '../history/load-status'
import { MessagesDB } from '../messages/database'
import { itemOf } from '../messages/item'
import { buildJsonMessage, type JsonEnvelope } from '../messages/json'
import { tell } from '../notices'
import type { UiPeer } from '../peers/peer'
import { forgetChange, keepChange, keptChanges } from './kept-changes'

export interface ItemPlace {
  /** The item under which this one stands. */
  parent?: string | null
  isPublic?: boolean | null
  /** The only other person who sees the item. */
  receiver?: number | null
  /** Its id, where it was named before. */
  rid?: string
}

/** Sends a new item. It shows at once as one on its way; the promise tells what became of it. */
export function addItem(
  peer: UiPeer,
  kind: string,
  fields: object,
  { parent, isPublic, receiver, rid = Api.createRandomId() }: ItemPlace = {},
): { rid: string; sent: Promise<void> } {
  const sent = whenSent(rid)
  sent.catch(() => {}) // whoever doesn't wait must not bring an error into the console
  Api.sendJsonMessage(peer, buildJsonMessage(kind, fields), parent, rid, null, isPublic, receiver == null ? null : String(receiver))
  return { rid, sent }
}

/** The store knows it only while somebody follows it, and the engine learns of a lost network late. */
function isOffline(): boolean {
  const stop = ConnectionStore.subscribe(() => {})
  const isOnline = ConnectionStore.getState() === 'online' && globalThis.navigator?.onLine !== false
  stop()
  return !isOnline
}

/**
 * The service takes whole items: one from before an absence would undo what others have changed meanwhile. So it is loaded anew, which
 * lasts until there is a connection.
 */
async function catchUp(peer: UiPeer, rid: string): Promise<void> {
  const filters = { randomIds: [rid], loadMode: 'forward' } as const
  startHistoryLoad(peer, filters, true)
  await loadWhole(peer, filters).catch((error) => console.warn(`Item ${rid} may have changed meanwhile`, error))
}

/** What the changes under way make of their items: the database learns of it only when the service has agreed. */
const underWay = new Map<string, Promise<JsonEnvelope>>()

/**
 * Changes some fields of an item; `null` takes one away. What the item holds besides stays, also what this version of the
 * program doesn't know. Changes of one item follow each other, and none undoes the one before. A change outlives the program until
 * the service has answered.
 */
export async function changeItem(peer: UiPeer, rid: string, fields: object): Promise<void> {
  const id = keepChange({ peer, rid, fields })
  try {
    await change(peer, rid, fields, isOffline())
  } finally {
    forgetChange(id)
  }
}

/** What the program could not hand over before it ended. */
export function resumeChanges(): void {
  for (const { id, peer, rid, fields } of keptChanges()) {
    change(peer, rid, fields, true)
      .catch((error) => {
        console.warn(`Item ${rid} keeps what it was`, error)
        tell('common.simpleError')
      })
      .finally(() => forgetChange(id))
  }
}

async function change(peer: UiPeer, rid: string, fields: object, wasAway: boolean): Promise<void> {
  const stored = async (): Promise<JsonEnvelope> => {
    const [row] = await MessagesDB(peer.key).getMessages([rid])
    const item = row && itemOf(row.message)
    if (!item) throw new Error(`There is no item ${rid}`)
    return item
  }
  const write = async (item: JsonEnvelope): Promise<JsonEnvelope> => {
    const next = { ...item, data: { ...item.data, ...fields } }
    await Api.editJsonMessage(peer, rid, buildJsonMessage(next.dataType, next.data))
    return next
  }
  const present = async () => {
    if (wasAway) await catchUp(peer, rid)
    return stored()
  }
  const before = underWay.get(rid)
  const changed = (before ? before.catch(present) : present()).then(write)
  underWay.set(rid, changed)
  markPending([rid])
  try {
    await changed
  } finally {
    if (underWay.get(rid) === changed) {
      underWay.delete(rid)
      unmarkPending([rid])
    }
  }
}

/** Deletes items for everybody. They stay, marked, until the service agrees. */
export function removeItems(peer: UiPeer, rids: readonly string[]): void {
  markPending(rids)
  Api.deleteMessage(peer, rids, true)
}
