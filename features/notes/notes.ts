import type { FeatureCode, ItemEvent } from '../../app/features/feature'
import { useFeatureState } from '../../app/features/group-items'
import { addItem, changeItem, removeItems } from '../../app/features/items'
import type { UiPeer } from '../../app/peers/peer'
import type { Database } from '../../app/storage/database'

export interface Note {
  rid: string
  text: string
  /** The day it belongs to, in epoch milliseconds. */
  date: number
  isDone: boolean
  /** When it was written, as decimal text. */
  sortKey: string
  /** Still on its way to the service. */
  pending: boolean
}

export interface NotesState {
  notes: readonly Note[]
}

type Rows = { notes: Note }

const toNote = ({ rid, kind, item }: ItemEvent): Note => {
  const { text, date, is_done, sort_key } = item!.data
  return {
    rid,
    text: String(text ?? ''),
    date: Number(date),
    isDone: !!is_done,
    sortKey: String(sort_key ?? ''),
    pending: kind === 'messagesend',
  }
}

async function process({ notes }: Database<Rows>, events: readonly ItemEvent[]): Promise<void> {
  // A page of a load holds many notes and nothing else.
  const written = events.filter(({ kind }) => ['messageload', 'messagereceive', 'messagesend', 'messagechange'].includes(kind))
  if (written.length > 0) await notes.bulkPut(written.map(toNote))
  for (const { kind, rid, rids, date } of events) {
    // A note moves to the day on which it was sent.
    if (kind === 'messagesent') await notes.where('rid').equals(rid).modify({ date, pending: false })
    else if (kind === 'messageerror') await notes.delete(rid)
    else if (kind === 'messagedelete') await notes.bulkDelete([...rids!])
  }
}

export default {
  tables: { notes: '&rid, text, date, isDone, sortKey, pending' },
  process,
  read: async ({ notes }) => ({ notes: await notes.toArray() }),
} satisfies FeatureCode<Rows, NotesState>

/** The notes of a group; null until they were read. */
export const useNotes = (peer: Pick<UiPeer, 'id'>): readonly Note[] | null => useFeatureState<NotesState>(peer)?.notes ?? null

export const sendNoteMessage = (peer: UiPeer, text: string, date: number, isDone: boolean): Promise<void> =>
  addItem(peer, 'note', { text, date, is_done: isDone, sort_key: String(Date.now()) }).sent

export const editNoteMessage = (peer: UiPeer, rid: string, { text, date, isDone, sortKey }: Partial<Note>): Promise<void> =>
  changeItem(peer, rid, {
    ...(text !== undefined && { text }),
    ...(date !== undefined && { date }),
    ...(isDone !== undefined && { is_done: isDone }),
    ...(sortKey !== undefined && { sort_key: sortKey }),
  })

export const deleteNoteMessage = (peer: UiPeer, rid: string): void => removeItems(peer, [rid])
