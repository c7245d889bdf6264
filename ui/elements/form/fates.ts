import { isByAdmins } from '../../../api/form-answers'
import { equal } from '../../../app/state/equal'
import { evaluateDisplayConditions, type Values } from './conditions'
import { type FormElement, FormFieldType } from './element'
import { hasNothing } from './rules'

/** Somebody gives answers, or changes some that were given before. */
export interface Answering {
  /** As he leaves them. */
  answers: Values
  /** As they stood before; null where nothing was answered yet. */
  before: Values | null
  /** Whether they are somebody else's. */
  isForeign: boolean
}

/**
 * What becomes of an answer:
 * - "asked": it is shown, and has to fit what the form asks for;
 * - "stands": it is shown, and was settled before, whatever the form asks for by now. Nobody makes up answers in another's name;
 * - "stays": it isn't shown, but not because of this edit: the form was changed after it was given;
 * - "goes": what was answered just now hides it.
 */
export type Fate = 'asked' | 'stands' | 'stays' | 'goes'

/** Decides for each element of a form what becomes of its answer. An edit takes away only what it hides itself. */
export function fatesIn(elements: readonly FormElement[]): (element: FormElement, answering: Answering) => Fate {
  const { isShown, hangingOn } = evaluateDisplayConditions(elements)
  const isChanged = ({ answers, before }: Answering, tag: string) => !equal(answers[tag] || null, before?.[tag] || null)
  /** All that an edit has decided anew. */
  const decided = new WeakMap<Answering, ReadonlySet<string>>()
  const decidedBy = (answering: Answering): ReadonlySet<string> => {
    const changed = () => elements.flatMap(({ tag }) => (isChanged(answering, tag) ? [tag] : []))
    const found = decided.get(answering) ?? hangingOn(changed())
    decided.set(answering, found)
    return found
  }
  return (element, answering) => {
    const { tag, type } = element
    const { answers, before, isForeign } = answering
    const isThere = isShown(tag, answers)
    if (!before) return isThere ? 'asked' : 'goes'
    if (!isThere) return decidedBy(answering).has(tag) ? 'goes' : 'stays'
    if (!isForeign || isChanged(answering, tag)) return 'asked'
    const isSettled = !hasNothing(before[tag] ?? null) || (!isByAdmins(element) && isShown(tag, before))
    // What fills itself would say something about whoever opens it now.
    return isSettled || type === FormFieldType.USER_INFORMATION ? 'stands' : 'asked'
  }
}

export const isVisible = (fate: Fate): boolean => fate === 'asked' || fate === 'stands'
