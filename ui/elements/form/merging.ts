import type { Json } from '../../../api/exact-json'
import { answer, type Field, ids, lines } from '../../../app/features/fields'
import { type FormElement, FormFieldType, isRecord, joinChoices, splitChoices } from './element'

const isLong = (value: Json | null): boolean => typeof value === 'string' && value.includes('\n')

const choicesIn = (value: Json | null, options: readonly string[] = []): string[] => splitChoices(String(value ?? ''), options)

/** How several people change one stored answer: each line, choice, file and row of a table by itself. */
export const answerTo = (element?: Pick<FormElement, 'type' | 'options'>): Field<Json | null> => ({
  ...answer,
  diff(from, to, isGuess) {
    if (element?.type === FormFieldType.PICKER_MULTI) {
      const choices = ids.diff(choicesIn(from, element.options), choicesIn(to, element.options))
      return choices && { choices }
    }
    // No other answer holds a line's end.
    if (element?.type !== FormFieldType.EDITTEXT_TEXT_MULTILINE && !isLong(from) && !isLong(to)) return answer.diff(from, to, isGuess)
    const change = lines.diff(from, to, isGuess)
    return change && { lines: change }
  },
  apply(now, change, how) {
    if (!isRecord(change)) return answer.apply(now, change, how)
    if (change.lines) return lines.apply(now, change.lines as Json, how)
    if (!change.choices) return answer.apply(now, change, how)
    const { add, remove } = change.choices as { add: string[]; remove: string[] }
    return joinChoices(ids.apply(choicesIn(now, [...(element?.options ?? []), ...add, ...remove]), { add, remove }) as string[])
  },
  parts(value, say) {
    if (element?.type === FormFieldType.PICKER_MULTI) ids.parts(choicesIn(value, element.options), say)
    else (isLong(value) ? lines : answer).parts(value, say)
  },
})
