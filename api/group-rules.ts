import { parseJson } from './exact-json'
import { flag, type JsonRecord, record } from './read'

// What members may do, and what holds while nobody has touched a rule: the service goes by this, and so do the screens.

const USUAL = {
  'meta-project-member-can-create-task': true,
  'meta-project-member-can-reorder-task': false,
  'meta-project-member-can-change-status': true,
  'meta-project-guest-can-send-message': true,
  'meta-show-simple-card': false,
} as const
export type GroupRule = keyof typeof USUAL

/** A rule as a group holds it. */
export const ruleOf = (rule: GroupRule, stored: unknown): boolean => flag(stored ?? USUAL[rule])

const USUAL_IN_FORMS = {
  editable_by_users: false,
  deletable_by_users: false,
  can_read_timeline: true,
  can_write_timeline: true,
  one_per_user: false,
  disabled: false,
} as const
export type FormRule = keyof typeof USUAL_IN_FORMS

function settingsIn(stored: unknown): JsonRecord {
  try {
    return record(typeof stored === 'string' ? parseJson(stored) : stored)
  } catch {
    return {}
  }
}

/** The rules of a form, which stand together in "meta-settings". A text that can't be read counts as empty. */
export function formRules(stored: unknown): Readonly<Record<FormRule, boolean>> {
  const held = settingsIn(stored)
  const rules = Object.entries(USUAL_IN_FORMS).map(([rule, usual]) => [rule, flag(held[rule] ?? usual)])
  return Object.fromEntries(rules) as Record<FormRule, boolean>
}

/** Whether whoever has sent a submission may change it. A closed form opens for administrators alone. */
export const mayChangeAnswers = (stored: unknown): boolean => {
  const { disabled, editable_by_users } = formRules(stored)
  return !disabled && editable_by_users
}
