import { countComments } from '../../../app/messages/threads'
import { ask } from '../../../app/modals'
import type { UiPeer } from '../../../app/peers/peer'
import type { Entry } from './entries'

/** Whether to delete an entry of an outline. What is in a section stays, what was written in any other entry doesn't. */
export async function askToDelete(peer: UiPeer, { kind, rid, title }: Entry, inside = 0): Promise<boolean> {
  const comments = kind === 'section' ? 0 : await countComments(peer, rid)
  const question = { id: 'modals.confirm.deleteEntry', values: { kind, name: title } }
  return ask(question, {
    effects: [
      ['itemsOfSection', inside],
      ['comments', comments],
    ],
  })
}
