import { Api } from '../../api'
import { ContentHeader } from '../../api/headers'
import { whenOnline } from '../account/online'
import { whenUpToDate } from '../history/up-to-date'
import { MessagesDB } from '../messages/database'
import type { MessageRow } from '../messages/message'
import type { UiPeer } from '../peers/peer'
import { tellDeleted } from '../refusals'
import { featureOf } from './registry'

/**
 * What is written under an item without a connection may arrive after the item was deleted. Nobody can read it there, so its writer has it
 * back.
 */
export async function tellLateWords(peer: UiPeer, { parentId, message }: MessageRow): Promise<void> {
  if (!parentId || message.header !== ContentHeader.TEXT || !featureOf(Api.getGroup(peer.id)?.type)) return
  await whenOnline() // the line may have broken again just after it was sent
  await whenUpToDate(peer)
  const [item] = await MessagesDB(peer.key).getMessages([parentId])
  if (!item) tellDeleted(String(message.text ?? ''))
}
