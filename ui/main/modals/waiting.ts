import { closeModal, type ModalKey, ModalStore, type Opening, openModal } from '../../../app/modals'
import { createValue, type Store } from '../../../app/state'
import type { Written } from '../../kit/components/fields/draft'
import { forgetDialog, keepWaiting, openWaiting, placesOf, type Waiting } from './kept'

// A dialog takes the keyboard, so it opens only for somebody who has called for it. What he has begun and finds again otherwise waits beside
// the page: after a reload, after a refusal, or when it is ready only after he has gone elsewhere.

const waiting = createValue<readonly Waiting[]>([])
export const WaitingStore: Store<readonly Waiting[]> = waiting

/** What was written in the open dialogs, by their opening: they may be drawn anew, or opened again. */
export const writtenIn = new Map<number, Written>()

export const fieldsOf = ({ isOpen: _, opening: __, ...fields }: Opening): object => fields

const show = (one: Waiting): void => waiting.change((all) => [...all, one])

/** Something that is ready, or was left half written. `at`: its card stands only there. */
export const wait = (name: ModalKey, fields: object, written: Written, at?: readonly string[]): void =>
  show(keepWaiting({ name, fields, written, at }))

/** `isExpected`: its person has done nothing else meanwhile, and may write on in it at once. */
export function bringBack(one: Waiting, isExpected: boolean): void {
  if (isExpected && !ModalStore.getState()[one.name]?.isOpen) goOn(one)
  else show(one)
}

/** Opens what waits with all that was written in it. */
export function goOn(one: Waiting): void {
  putAside(one.name)
  waiting.change((all) => all.filter((other) => other !== one))
  openModal(one.name, one.fields as never)
  openWaiting(one)
  writtenIn.set(ModalStore.getState()[one.name]!.opening, one.written)
}

/** Closes an open dialog, which waits then if anything was written in it. */
export function putAside(name: ModalKey): void {
  const entry = ModalStore.getState()[name] as Opening | undefined
  if (!entry?.isOpen) return
  const written = writtenIn.get(entry.opening)
  const fields = fieldsOf(entry)
  if (written && written.size > 0) wait(name, fields, written, placesOf(fields))
  forgetDialog(name)
  closeModal(name)
}
