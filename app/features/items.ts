import { Api } from '../../api'
import { whenSent } from '../bridge/outcomes'
import { markPending, unmarkPending } from '../bridge/pending'
import { MessagesDB } from '../messages/database'
import { itemOf } from '../messages/item'
import { buildJsonMessage } from '../messages/json'
import type { UiPeer } from '../peers/peer'

export interface ItemPlace {
  /** The item under which this one stands. */
  parent?: string | null
  isPublic?: boolean | null
  /** The only other person who sees the item. */
  receiver?: number | null
}

/** Sends a new item. It shows at once as one on its way; the promise tells what became of it. */
export function addItem(
  peer: UiPeer,
  kind: string,
  fields: object,
  { parent, isPublic, receiver }: ItemPlace = {},
): { rid: string; sent: Promise<void> } {
  const rid = Api.createRandomId()
  const sent = whenSent(rid)
  sent.catch(() => {}) // whoever doesn't wait must not bring an error into the console
  Api.sendJsonMessage(peer, buildJsonMessage(kind, fields), parent, rid, null, isPublic, receiver == null ? null : String(receiver))
  return { rid, sent }
}

/**
 * Changes some fields of an item; `null` takes one away. What the item holds besides stays, also what this version of the
 * program doesn't know.
 */
export async function changeItem(peer: UiPeer, rid: string, fields: object): Promise<void> {
  const [row] = await MessagesDB(peer.key).getMessages([rid])
  const item = row && itemOf(row.message)
  if (!item) throw new Error(`There is no item ${rid}`)
  markPending([rid])
  try {
    await Api.editJsonMessage(peer, rid, buildJsonMessage(item.dataType, { ...item.data, ...fields }))
  } finally {
    unmarkPending([rid])
  }
}

/** Deletes items for everybody. They stay, marked, until the service agrees. */
export function removeItems(peer: UiPeer, rids: readonly string[]): void {
  markPending(rids)
  Api.deleteMessage(peer, rids, true)
}
