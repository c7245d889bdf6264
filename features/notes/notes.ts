import { serviceNow } from '../../app/account/service-time'
import { byId, type FeatureCode, type ItemEvent, removedBy, withRows } from '../../app/features/feature'
import { useFeatureState } from '../../app/features/group-items'
import { addItem, changeItem, removeItems } from '../../app/features/items'
import { flag, last, mergingOf, number, order, prose, readFields, wordsBy } from '../../app/features/plain-items'
import type { UiPeer } from '../../app/peers/peer'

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

/** `date` is the day for which it was written, also when it is sent on another one. */
const note = { text: prose, date: last(number), is_done: last(flag), sort_key: order }

const toNote = ({ rid, kind, item, date: sentAt }: ItemEvent): Note => {
  const { text, date, is_done, sort_key } = readFields(note, item!.data)
  return { rid, text, date: date || sentAt, isDone: is_done, sortKey: sort_key, pending: kind === 'messagesend' }
}

const written = (events: readonly ItemEvent[]) =>
  events
    .filter(({ item }) => item)
    .filter(({ kind }) => kind !== 'messageerror')
    .map(toNote)

export default {
  tables: { notes: '&rid, text, date, isDone, sortKey, pending' },
  rules: { note: { fields: mergingOf(note), words: wordsBy(note) } },
  async process({ notes }, events) {
    await notes.bulkPut(written(events))
    await notes.bulkDelete([...removedBy(events)])
  },
  read: async ({ notes }) => ({ notes: await notes.toArray() }),
  apply: ({ notes }, events) => ({
    notes: withRows(notes, ({ rid }) => rid, written(events), removedBy(events), byId),
  }),
} satisfies FeatureCode<Rows, NotesState>

/** The notes of a group; null until they were read. */
export const useNotes = (peer: Pick<UiPeer, 'id'>): readonly Note[] | null => useFeatureState<NotesState>(peer)?.notes ?? null

export const sendNoteMessage = (peer: UiPeer, text: string, date: number, isDone: boolean): Promise<void> =>
  addItem(peer, 'note', { text, date, is_done: isDone, sort_key: String(serviceNow()) }).sent

/** `seen`: the text from which the new one was made. */
export const editNoteMessage = (peer: UiPeer, rid: string, { text, date, isDone, sortKey }: Partial<Note>, seen?: string): Promise<void> =>
  changeItem(
    peer,
    rid,
    {
      ...(text !== undefined && { text }),
      ...(date !== undefined && { date }),
      ...(isDone !== undefined && { is_done: isDone }),
      ...(sortKey !== undefined && { sort_key: sortKey }),
    },
    seen === undefined ? {} : { seen: { text: seen } },
  )

export const deleteNoteMessage = (peer: UiPeer, rid: string): void => void removeItems(peer, [rid])
