import { Api, type LongText } from '../../api'
import { ownersOf } from '../../api/items'
import { whenHandled } from '../bridge/busy'
import { MessagesDB } from '../messages/database'
import { itemOf } from '../messages/item'
import { decodeExt } from '../messages/message'
import { loadMessages } from '../messages/pages'
import type { UiPeer } from '../peers/peer'

/** Whether one of these comments is written to the own user, or stands under an item of his. */
export async function concernsMe(peer: UiPeer, rids: readonly LongText[]): Promise<boolean> {
  const me = Api.getUid()
  const messages = MessagesDB(peer.key)
  await whenHandled()
  const comments = (await messages.getMessages(rids)).flatMap((row) => row ?? [])
  if (comments.some(({ ext }) => Number(decodeExt(ext)?.['receiver-id']) === me)) return true
  const items = [...new Set(comments.flatMap(({ parentId }) => parentId ?? []))]
  // A new device has no items of groups that nobody has opened there.
  const missing = (await messages.getMessages(items)).flatMap((row, at) => (row ? [] : items[at]!))
  if (missing.length > 0) await loadMessages(peer, missing)
  return (await messages.getMessages(items)).some((row) => {
    const item = row && itemOf(row.message)
    return item && ownersOf(item, row.senderUid).includes(me)
  })
}
