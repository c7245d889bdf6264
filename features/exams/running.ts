import { Api } from '../../api'
import type { ItemEvent } from '../../app/features/feature'
import { createValue, equal, type Store } from '../../app/state'
import { readStoredJson, removeStored, writeStored } from '../../app/storage/local'
import type { ExamAnswer } from './sheets'

// What must be known of the own attempts wherever the person is, and after a start of the program.

/** Groups by the sheets that the own user is answering in them. */
type Running = Readonly<Record<string, number>>

const STORED = 'exams-running'
const ANSWERING = 0

const store = createValue<Running>(readStoredJson(STORED, {}))
export const RunningStore: Store<Running> = store

/** Takes what happened to sheets, on whatever device. */
export function followAttempts(events: readonly ItemEvent[]): void {
  const running = new Map(Object.entries(store.getState()))
  for (const { peer, rid, rids, item, senderId, kind } of events) {
    for (const gone of rids ?? []) running.delete(gone)
    if (kind === 'dialogdelete') for (const [own, gid] of running) if (gid === peer.id) running.delete(own)
    if (!item || senderId !== Api.getUid()) continue
    if (Number(item.data.status ?? ANSWERING) === ANSWERING && kind !== 'messageerror') running.set(rid, peer.id)
    else running.delete(rid)
  }
  const next = Object.fromEntries(running)
  if (equal(next, store.getState())) return
  store.set(next)
  writeStored(STORED, JSON.stringify(next))
}

/** When the time is up, a device without answers of its own lets the one go first on which the person may have written last. */
export const PATIENCE = 10_000

const draftKey = (rid: string) => `exam-answers ${rid}`

/** Answers that the sheet doesn't hold yet. They outlive the page. */
export const keptAnswers = (rid: string): readonly ExamAnswer[] => readStoredJson(draftKey(rid), [])

export function keepAnswers(rid: string, answers: readonly ExamAnswer[]): void {
  if (answers.length > 0) writeStored(draftKey(rid), JSON.stringify(answers))
  else removeStored(draftKey(rid))
}
