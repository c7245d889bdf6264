import { isSameText } from '../../../api/search'
import { dayHere, latinDigits, readNumber } from '../../../app/texts'
import { type FieldValue, type FormElement, FormFieldType, isRecord, readJson } from './element'
import { compilePattern } from './pattern'

export const OPERATORS = { BIGGER: 'biggerThan', SMALLER: 'lessThan', REGEX: 'regex', EQUAL: 'equal', ANY: 'any' } as const
export type Operator = keyof typeof OPERATORS

/** A test of one answer. */
export interface Condition {
  readonly id: string
  readonly fieldTag: string
  readonly operator?: string
  readonly constant: string | null
}

/** An element is shown while the formula holds: ids of conditions, "&", "|", "!" and parentheses. */
export interface DisplayConditions {
  readonly formula: string
  readonly conditions: readonly Condition[]
}

export const NO_CONDITIONS: DisplayConditions = { formula: '', conditions: [] }

let made = 0
export const newConditionId = (): string => `FDCI${Date.now()}${made++}`

/** Older forms keep a list of fields and values instead, of which one has to fit. */
function fromList(list: readonly unknown[]): DisplayConditions {
  const conditions = list.filter(isRecord).flatMap(({ t, v, va }): Condition[] => {
    const constants = Array.isArray(va) ? va : v === undefined || v === null || v === '' ? [] : [v]
    const fieldTag = String(t)
    if (constants.length === 0) return [{ id: newConditionId(), fieldTag, operator: 'ANY', constant: null }]
    return constants.map((constant) => ({ id: newConditionId(), fieldTag, operator: 'EQUAL', constant: String(constant) }))
  })
  return { conditions, formula: conditions.map(({ id }) => id).join(' | ') }
}

export function readConditions(text: string | undefined): DisplayConditions {
  const stored = readJson(text, null)
  if (Array.isArray(stored)) return fromList(stored)
  if (!isRecord(stored) || typeof stored.formula !== 'string' || stored.formula.trim() === '') return NO_CONDITIONS
  const list: readonly unknown[] = Array.isArray(stored.conditions) ? stored.conditions : []
  const conditions = list.filter(isRecord).map(
    ({ id, fieldTag, operator, constant }): Condition => ({
      id: String(id),
      fieldTag: String(fieldTag),
      ...(operator !== undefined && operator !== null && { operator: String(operator) }),
      constant: constant === undefined || constant === null ? null : String(constant),
    }),
  )
  return { formula: stored.formula, conditions }
}

/** The signs of a formula, in order; null when there is something else in it. */
export function tokensOf(formula: string): string[] | null {
  const tokens = formula.match(/[A-Za-z0-9_]+|[&|!()]|\S/g) ?? []
  return tokens.every((token) => /^([A-Za-z0-9_]+|[&|!()])$/.test(token)) ? tokens : null
}

type Test = (holds: (id: string) => boolean) => boolean

/** Nobody writes longer ones; parentheses inside each other would exhaust the stack. */
const MOST_TOKENS = 2000

/** "!" binds tightest, then "&", then "|". Null for a formula that says nothing. */
export function compileFormula(formula: string): Test | null {
  const tokens = tokensOf(formula)
  if (!tokens || tokens.length > MOST_TOKENS) return null
  let at = 0
  const chain = (next: () => Test | null, sign: string, join: (a: boolean, b: () => boolean) => boolean) => (): Test | null => {
    let left = next()
    while (left && tokens[at] === sign) {
      at++
      const first = left
      const second = next()
      left = second && ((holds) => join(first(holds), () => second(holds)))
    }
    return left
  }
  const single = (): Test | null => {
    const token = tokens[at++]
    if (token === '!') {
      const inner = single()
      return inner && ((holds) => !inner(holds))
    }
    if (token === '(') {
      const inner = any()
      return tokens[at++] === ')' ? inner : null
    }
    return token && /^\w+$/.test(token) ? (holds) => holds(token) : null
  }
  const all = chain(single, '&', (a, b) => a && b())
  const any = chain(all, '|', (a, b) => a || b())
  const test = any()
  return at === tokens.length ? test : null
}

/** Numbers are compared as such, and dates by their day. */
function sizeOf(value: unknown, { type }: FormElement): number {
  const number = Number(readNumber(String(value)) ?? value)
  return type === FormFieldType.PICKER_DATE ? new Date(dayHere(number)).setHours(0, 0, 0, 0) : number
}

const isSet = (value: FieldValue | undefined): value is NonNullable<FieldValue> => value !== null && value !== undefined && value !== ''

export function holds({ fieldTag, operator, constant }: Condition, values: Values, elements: ReadonlyMap<string, FormElement>): boolean {
  const element = elements.get(fieldTag)
  // A field that is gone keeps nothing hidden.
  if (!element) return true
  const value = values[fieldTag]
  switch (operator) {
    case undefined:
      return isSet(value)
    case 'ANY':
      return isSet(value) && value.length > 0
    case 'EQUAL':
      if (element.type === FormFieldType.PICKER_DATE) return isSet(value) && sizeOf(value, element) === sizeOf(constant, element)
      if (!element.options?.length) return typeof value === 'string' && constant !== null ? isSameText(value, constant) : value === constant
      // Neither does an option that is gone.
      if (!element.options.includes(constant ?? '')) return true
      return isSet(value) && (typeof value === 'string' ? value === constant : (value as readonly unknown[]).includes(constant))
    case 'SMALLER':
      return isSet(value) && sizeOf(value, element) < sizeOf(constant, element)
    case 'BIGGER':
      return isSet(value) && sizeOf(value, element) > sizeOf(constant, element)
    case 'REGEX': {
      const text = isSet(value) ? String(value) : ''
      const pattern = compilePattern(constant ?? '')
      return (pattern?.test(text) || pattern?.test(latinDigits(text))) ?? false
    }
    default:
      return false
  }
}

export type Values = Readonly<Record<string, FieldValue | undefined>>

/** Elements that hang on each other in one line. Nobody builds more, and they would exhaust the stack. */
const MOST_DEPENDING = 500

export interface Conditions {
  /** A formula that nobody can read hides nothing. What isn't shown itself counts as not answered. */
  isShown(tag: string, values: Values): boolean
  /** The elements about which these answers decide, directly or through others. */
  hangingOn(tags: readonly string[]): ReadonlySet<string>
}

/** Reads the conditions of all elements once. */
export function evaluateDisplayConditions(list: readonly FormElement[]): Conditions {
  const elements = new Map(list.map((element) => [element.tag, element]))
  const tests = new Map<string, (isShown: (tag: string) => boolean, values: Values) => boolean>()
  const decided = new Map<string, string[]>()
  for (const { tag, displayConditions } of list) {
    if (!displayConditions) continue
    const { formula, conditions } = readConditions(displayConditions)
    const test = formula && compileFormula(formula)
    if (!test) continue
    const byId = new Map(conditions.map((condition) => [condition.id, condition]))
    for (const { fieldTag } of conditions) {
      if (!decided.has(fieldTag)) decided.set(fieldTag, [])
      decided.get(fieldTag)!.push(tag)
    }
    tests.set(tag, (isShown, values) =>
      test((id) => {
        const condition = byId.get(id)
        return !condition || holds(condition, isShown(condition.fieldTag) ? values : {}, elements)
      }),
    )
  }
  // Each is asked once for the same answers, however many others depend on it.
  const known = new WeakMap<Values, Map<string, boolean>>()
  return {
    isShown(asked, values) {
      const found = known.get(values) ?? new Map<string, boolean>()
      known.set(values, found)
      const isShown = (tag: string, depth = 0): boolean => {
        const test = tests.get(tag)
        if (!test || depth > MOST_DEPENDING) return true
        if (!found.has(tag)) {
          // So that elements which depend on each other come to an end.
          found.set(tag, true)
          found.set(
            tag,
            test((other) => isShown(other, depth + 1), values),
          )
        }
        return found.get(tag)!
      }
      return isShown(asked)
    },
    hangingOn(tags) {
      const found = new Set(tags.flatMap((tag) => decided.get(tag) ?? []))
      // What is added on the way is looked at, too.
      for (const tag of found) for (const next of decided.get(tag) ?? []) found.add(next)
      return found
    },
  }
}

/** Whether an element's conditions test another one. */
export const dependsOn = (element: FormElement, tag: string): boolean =>
  readConditions(element.displayConditions).conditions.some(({ fieldTag }) => fieldTag === tag)
