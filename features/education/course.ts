/*
 * Describes what a course stores and turns it into what the views use. `groupItems` gets the
 * fields of each kind; its code, with a reducer added, is the feature's default export.
 * `useCourse` reads the state and builds two outlines and the students from it, while
 * `toggleEditing` sends the one action.
 */
import { useMemo } from 'react'
import type { FeatureCode } from '../../app/features/feature'
import { dispatchFeature, useFeatureState } from '../../app/features/group-items'
import { groupItems, last, long, order, prose, raw, text } from '../../app/features/plain-items'
import { EMPTY_OUTLINE, type Outline, outlineOf } from '../../ui/elements/outline/entries'

const section = { title: text, description: prose, sort_key: order, avatar_info: raw }
/**
 * `section_id` is what places an item inside a section.
 */
const item = { ...section, section_id: last(long) }

/**
 * A sign-up has no fields: who sent it is all that counts.
 */
export const courseItems = groupItems({ section, lesson: item, exam: item, survey: item, form: item, profile_info: {} })

type Items = Awaited<ReturnType<typeof courseItems.code.read>>
/**
 * Reading yields no `isEditing`, hence the optional flag.
 */
type State = Items & { isEditing?: boolean }
type Action = { type: 'TOGGLE_EDITING' }

export default {
  ...courseItems.code,
  // Doesn't look at the action, as there is just one; a second would need a check here. Starting
  // from undefined, the first toggle gives true.
  reduce: (state) => ({ ...state, isEditing: !state.isEditing }),
} as FeatureCode<never, State, Action>

export interface Student {
  uid: number
  /** The sign-up is still on its way. */
  isNew: boolean
}

export interface Course {
  outline: Outline
  /** With the surveys and forms: only administrators meet them, while they edit. */
  everything: Outline
  students: readonly Student[]
  isEditing: boolean
}

/**
 * For repeated sign-ups the map keeps the first position but the last `isNew`.
 */
const toCourse = ({ section, lesson, exam, survey, form, ...state }: State): Course => ({
  outline: outlineOf({ section, lesson, exam }),
  everything: outlineOf({ section, lesson, exam, survey, form }),
  // Whoever signed up twice is still one student.
  students: [...new Map(state.profile_info.map(({ senderId, isNew }) => [senderId, { uid: senderId, isNew }])).values()],
  isEditing: state.isEditing ?? false,
})

const NONE: Course = { outline: EMPTY_OUTLINE, everything: EMPTY_OUTLINE, students: [], isEditing: false }

/** The course of a group; null until it was read. */
export function useCourse(group: { id: number }): Course | null {
  const state = useFeatureState<State>(group)
  // Both outlines are rebuilt only when the state object is a new one.
  return useMemo(() => state && toCourse(state), [state])
}

export const useCourseOrNone = (group: { id: number }): Course => useCourse(group) ?? NONE

export const toggleEditing = (gid: number): void => void dispatchFeature(gid, { type: 'TOGGLE_EDITING' })
