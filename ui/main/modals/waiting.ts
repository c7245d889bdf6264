import { flushSync } from 'react-dom'
import { closeModal, type ModalKey, ModalStore, type Opening, openModal } from '../../../app/modals'
import { createValue, type Store } from '../../../app/state'
import type { Written } from '../../kit/components/fields/draft'
import { giveWay } from '../../kit/page/moving-rows'
import { conversationHere, forgetDialog, homeOf, keepWaiting, openWaiting, placesOf, type Waiting } from './kept'

// A dialog takes the keyboard, so it opens only for somebody who has called for it. What he has begun and finds again otherwise waits beside
// the page: after a reload, after a refusal, or when it is ready only after he has gone elsewhere.

const waiting = createValue<readonly Waiting[]>([])
export const WaitingStore: Store<readonly Waiting[]> = waiting

/** What was written in the open dialogs, by their opening: they may be drawn anew, or opened again. */
export const writtenIn = new Map<number, Written>()

/** What was typed for them before they were there. */
export const typedFor = new Map<number, string>()

export const fieldsOf = ({ isOpen: _, opening: __, ...fields }: Opening): object => fields

const show = (one: Waiting): void => waiting.change((all) => [...all, one])

/** For something that is ready, or was left half written. */
export const wait = (one: Omit<Waiting, 'place'>): void => show(keepWaiting(one))

/** `isExpected`: its person has done nothing else meanwhile, and may write on in it at once. */
export function bringBack(one: Waiting, isExpected: boolean): void {
  if (!isExpected || ModalStore.getState()[one.name]?.isOpen) {
    show(one)
    return
  }
  goOn(one)
  giveWay(() => flushSync(() => putAside(one.name)))
}

/** Opens what waits with all that was written in it. */
export function goOn(one: Waiting): void {
  putAside(one.name)
  waiting.change((all) => all.filter((other) => other !== one))
  openModal(one.name, one.fields as never)
  openWaiting(one)
  const { opening } = ModalStore.getState()[one.name]!
  writtenIn.set(opening, one.written)
  if (one.typed) typedFor.set(opening, one.typed)
}

/** Closes an open dialog, which waits then if anything was written in it. */
export function putAside(name: ModalKey, from?: string): void {
  const entry = ModalStore.getState()[name] as Opening | undefined
  if (!entry?.isOpen) return
  const written: Written = writtenIn.get(entry.opening) ?? new Map()
  const typed = typedFor.get(entry.opening)
  const fields = fieldsOf(entry)
  if (written.size > 0 || typed) wait({ name, fields, written, typed, at: placesOf(fields, from) })
  forgetDialog(name)
  closeModal(name)
}

/** Puts aside what belongs to a conversation, for somebody who has gone from there to another. */
export function putAllAside(from: string): void {
  for (const [name, entry] of Object.entries(ModalStore.getState())) {
    const home = homeOf(fieldsOf(entry))
    if (home !== undefined && home !== conversationHere()) putAside(name as ModalKey, from)
  }
}
