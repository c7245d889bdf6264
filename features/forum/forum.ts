/*
 * Describes the stored fields of sections and subjects and turns the group's feature state into
 * the Forum that the screens read. The edit mode lives in that same state, so the page and the
 * toolbar share it. The roles of messages are two fields of the subject, written through `change`.
 */
import { useMemo } from 'react'
import type { FeatureCode } from '../../app/features/feature'
import { dispatchFeature, useFeatureState } from '../../app/features/group-items'
import { called, groupItems, type Item, last, long, order, prose, raw, text } from '../../app/features/plain-items'
import { openModal } from '../../app/modals'
import { tell } from '../../app/notices'
import type { UiPeer } from '../../app/peers/peer'
import { EMPTY_OUTLINE, type Outline, outlineOf } from '../../ui/elements/outline/entries'

const section = { title: text, description: prose, sort_key: order, avatar_info: raw }
/** A subject may name the message that asks its question, and the one that answers it. */
const subject = {
  ...section,
  section_id: last(long),
  question_id: called('forum.question', long, () => null),
  answer_id: called('forum.bestAnswer', long, () => null),
}

export const forumItems = groupItems({ section, subject })

export type Subject = Item<typeof subject>
type Items = Awaited<ReturnType<typeof forumItems.code.read>>
type State = Items & { isEditing?: boolean }

export default {
  ...forumItems.code,
  // There is just one action, so it isn't looked at. A flag that was never set counts as off, and
  // the first toggle turns it on.
  reduce: (state) => ({ ...state, isEditing: !state.isEditing }),
} as FeatureCode<never, State, { type: 'TOGGLE_EDITING' }>

export interface Forum {
  outline: Outline
  subjects: readonly Subject[]
  isEditing: boolean
}

/** Null until it was read. */
export function useForum(group: { id: number }): Forum | null {
  // The outline is worked out anew only when the state changes, so the result stays the same
  // object between renders.
  const state = useFeatureState<State>(group)
  return useMemo(
    () =>
      state && {
        outline: outlineOf({ section: state.section, subject: state.subject }),
        subjects: state.subject,
        isEditing: state.isEditing ?? false,
      },
    [state],
  )
}

/**
 * For callers that need the fields before the forum was read, such as the toolbar command.
 */
export const NO_FORUM: Forum = { outline: EMPTY_OUTLINE, subjects: [], isEditing: false }

export const toggleEditing = (gid: number): void => void dispatchFeature(gid, { type: 'TOGGLE_EDITING' })

export type Role = 'question' | 'answer'

/**
 * The question is checked first; a message that is neither gives null.
 */
export const roleOf = (subject: Subject, rid: string): Role | null =>
  subject.question_id === rid ? 'question' : subject.answer_id === rid ? 'answer' : null

/** Names a message as the subject's question or answer, in place of an earlier one. The same message can't be both. */
export function setRole(peer: UiPeer, subject: Subject, rid: string, role: Role): void {
  // With question_id 'a', naming 'a' as the answer opens the notice and writes nothing, while
  // naming 'b' as the question replaces 'a'.
  const current = roleOf(subject, rid)
  if (current && current !== role) openModal('info', { textId: 'forum.subjectMessageMenu.noDoubleRuleError' })
  else change(peer, subject, role, rid)
}

export const clearRole = (peer: UiPeer, subject: Subject, role: Role): void => change(peer, subject, role, null)

function change(peer: UiPeer, { rid }: Subject, role: Role, message: string | null): void {
  // The role gives the name of the field: 'answer' writes answer_id, and null empties it. Callers
  // don't wait for the result, so a failure has to be caught and told here.
  forumItems.change(peer, 'subject', rid, { [`${role}_id`]: message }).catch((error) => {
    console.error('A mark was refused', error)
    tell('message.notSent')
  })
}
