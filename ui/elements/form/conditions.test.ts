/*
 * Checks how display conditions are read, compiled and applied to answers. The first tests take
 * formulas alone, the later ones whole forms in which one question hangs on another. Many of them
 * go through `show`, which builds a form of two fields and asks whether the second is shown. The
 * test about time zones runs a script in a process of its own, whose printed line is compared.
 */
import { spawnSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { compileFormula, evaluateDisplayConditions, readConditions, type Values } from './conditions'
import { type FormElement, FormFieldType as T } from './element'

// The second value names the ids that hold. `a | b & !c` reads as `a | (b & !c)`, so a alone is
// enough, while b no longer is once c holds.
test.each([
  ['a | b & !c', 'a', true],
  ['a | b & !c', 'b', true],
  ['a | b & !c', 'b c', false],
  ['!a & !b', '', true],
  ['!a & !b', 'b', false],
  ['(a|b)&c', 'a', false],
  ['  ( a | b )  &  c ', 'b c', true],
  ['a | b | c', 'c', true],
  ['!!a', 'a', true],
])('%s with "%s"', (formula, given, expected) => {
  // An empty string splits into one empty id, which no formula can name, so nothing holds.
  const true_ = given.split(' ')
  expect(compileFormula(formula)!((id) => true_.includes(id))).toBe(expected)
})

// "a b" and "a)" begin with a valid part, but tokens are left over, and that makes the whole
// formula null.
test.each(['', 'a b', '(a', 'a)', 'a &', '& a', 'a && b', 'a . b', 'a ! b', '()'])('"%s" says nothing', (formula) => {
  expect(compileFormula(formula)).toBeNull()
})

test('a formula without end stops nobody', () => {
  // Far more than the 2000 tokens allowed, so it is refused before the parser calls itself even
  // once.
  expect(compileFormula('('.repeat(100_000))).toBeNull()
  // 1999 signs and one id are exactly 2000 tokens, the most that is compiled. The odd number of
  // negations turns true into false.
  expect(compileFormula(`${'!'.repeat(1999)}a`)!(() => true)).toBe(false)
  expect(compileFormula(`${'('.repeat(999)}a${')'.repeat(999)}`)!(() => true)).toBe(true)
})

/**
 * `field` and `condition` are spread last, so a case can replace the type or even `fieldTag`, as
 * the one with f9 does.
 */
const show = (field: Partial<FormElement>, condition: object, value: Values[string]) => {
  const conditions = { formula: 'c1', conditions: [{ id: 'c1', fieldTag: 'f1', ...condition }] }
  const shown: FormElement = { tag: 'f2', type: T.NOTE, displayConditions: JSON.stringify(conditions) }
  return evaluateDisplayConditions([{ tag: 'f1', type: T.EDITTEXT_TEXT_SINGLELINE, ...field }, shown]).isShown('f2', { f1: value })
}

test('conditions look at the answer as it is edited', () => {
  const multi = { type: T.PICKER_MULTI, options: ['Tea', 'Green Tea'] }
  expect(show(multi, { operator: 'EQUAL', constant: 'Tea' }, ['Tea'])).toBe(true)
  // Options are compared whole. A search within the text would find "Tea" in "Green Tea".
  expect(show(multi, { operator: 'EQUAL', constant: 'Tea' }, ['Green Tea'])).toBe(false)
  expect(show({ type: T.PICKER_SINGLE, options: ['Tea', 'Green Tea'] }, { operator: 'EQUAL', constant: 'Tea' }, 'Green Tea')).toBe(false)
  expect(show(multi, { operator: 'EQUAL', constant: 'Coffee' }, [])).toBe(true) // an option that is gone
  // An empty list is neither null nor an empty string, so ANY has to look at its length as well.
  expect(show(multi, { operator: 'ANY', constant: null }, [])).toBe(false)
  expect(show({}, { operator: 'SMALLER', constant: '5' }, '')).toBe(false)
  // Compared as numbers; as text, "10" would come before "5".
  expect(show({}, { operator: 'BIGGER', constant: '5' }, '10')).toBe(true)
  expect(show({}, { operator: 'REGEX', constant: '(' }, 'x')).toBe(false)
  expect(show({}, { fieldTag: 'f9', operator: 'ANY', constant: null }, '')).toBe(true) // a field that is gone
})

test('a question that hangs on a hidden one is hidden too, and questions in a ring come to an end', () => {
  const after = (tag: string, on: string, operator: string, constant: string | null = null): FormElement => ({
    tag,
    type: T.EDITTEXT_TEXT_SINGLELINE,
    displayConditions: JSON.stringify({ formula: 'c', conditions: [{ id: 'c', fieldTag: on, operator, constant }] }),
  })
  const food: FormElement = { tag: 'food', type: T.PICKER_SINGLE, options: ['Meat', 'Other'] }
  const list = [
    food,
    after('which', 'food', 'EQUAL', 'Other'),
    after('why', 'which', 'ANY'),
    after('a', 'b', 'ANY'),
    after('b', 'a', 'ANY'),
  ]
  const { isShown } = evaluateDisplayConditions(list)
  const shown = (values: Values) => list.flatMap((element) => (isShown(element.tag, values) ? element.tag : []))
  // a asks for b, which asks for a again. By then a is provisionally noted as shown, so the ring
  // ends and the answers x and y decide.
  expect(shown({ food: 'Other', which: 'fish', a: 'x', b: 'y' })).toEqual(['food', 'which', 'why', 'a', 'b'])
  // `which` still has its answer but is hidden by "Meat", so it counts as unanswered and `why` is
  // hidden as well. a and b have no answers here.
  expect(shown({ food: 'Meat', which: 'fish' })).toEqual(['food'])
})

test('a long chain of questions, each hanging on the two before it, is worked out at once and stops nobody', () => {
  const chain = (length: number) =>
    Array.from({ length }, (_, index): FormElement => {
      // f0 and f1 have no conditions. From f2 on each asks two others, so without results kept per
      // `values` object the calls would grow like the Fibonacci numbers.
      const conditions = [1, 2].map((back) => ({ id: `c${back}`, fieldTag: `f${index - back}`, operator: 'ANY' }))
      return { tag: `f${index}`, type: 1, ...(index > 1 && { displayConditions: JSON.stringify({ formula: 'c1 | c2', conditions }) }) }
    })
  const list = chain(100)
  const { isShown } = evaluateDisplayConditions(list)
  expect(isShown('f99', {})).toBe(false)
  expect(isShown('f99', Object.fromEntries(list.map(({ tag }) => [tag, 'x'])))).toBe(true)
  // Past a depth of 500 a question simply counts as shown, which ends the recursion long before
  // f0.
  expect(() => evaluateDisplayConditions(chain(5000)).isShown('f4999', {})).not.toThrow()
})

// Letters and digits of different keyboards are equal, but upper and lower case are not. A pattern
// is tried on the text as typed and again with Latin digits, which is why both REGEX rows fit.
test.each([
  ['EQUAL', 'كارت مى‌خواهم', 'کارت میخواهم', true],
  ['EQUAL', '۱۲', '12', true],
  ['EQUAL', 'a', 'A', false],
  ['EQUAL', '', 'A', false],
  ['SMALLER', '۴', '5', true],
  ['BIGGER', '١٢٫٥', '12', true],
  ['REGEX', '۰۹۱۲', '^09', true],
  ['REGEX', '۰۹۱۲', '^[۰-۹]+$', true],
])('%s understands every keyboard: %s, %s', (operator, typed, constant, expected) => {
  expect(show({}, { operator, constant }, typed)).toBe(expected)
})

test('the older list of values reads as one of them having to fit', () => {
  const { formula, conditions } = readConditions('[{"t":"f1","va":["a","b"]},{"t":"f2"}]')
  expect(conditions).toMatchObject([
    { fieldTag: 'f1', operator: 'EQUAL', constant: 'a' },
    { fieldTag: 'f1', operator: 'EQUAL', constant: 'b' },
    { fieldTag: 'f2', operator: 'ANY', constant: null },
  ])
  // The ids are made anew at each reading, so the expected formula has to be built from them.
  expect(formula).toBe(conditions.map(({ id }) => id).join(' | '))
})

// A day is chosen in one zone and read in another. Only a program of its own can change its zone while it runs.
const ANYWHERE = `
  import { formatDate, keptDay } from './app/texts'
  import { readDay } from './ui/elements/form/element'
  import { holds } from './ui/elements/form/conditions'
  const zones = ['Asia/Tehran', 'Europe/Istanbul', 'Asia/Dubai', 'Europe/Berlin', 'America/New_York', 'Pacific/Auckland']
  const elements = new Map([['f1', { tag: 'f1', type: 7 }]])
  const found = new Set()
  for (const writer of zones) for (const reader of zones) {
    process.env.TZ = writer
    const [day, next] = [5, 6].map((date) => String(keptDay(new Date(2027, 3, date, 8).getTime())))
    process.env.TZ = reader
    const answer = String(keptDay(new Date(2027, 3, 5, 20).getTime()))
    const is = (operator, constant) => holds({ id: 'c', fieldTag: 'f1', operator, constant }, { f1: answer }, elements)
    found.add([formatDate(readDay(day), 'D MM YYYY'), is('EQUAL', day), is('BIGGER', day), is('SMALLER', day), is('SMALLER', next)].join())
  }
  console.log(new Date(2027, 3, 5).getTimezoneOffset(), [...found].join(' | '))
`

test('a day that is chosen in one zone is the same in all others, also for the conditions of a form', () => {
  const { stdout, stderr } = spawnSync(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', ANYWHERE], { encoding: 'utf8' })
  // All 36 pairs of zones must give the same result, since the set would otherwise print several.
  // The -720 is the offset of Auckland, the last reader, and shows that the zone really changed.
  // Without any output, `stderr` appears in the failure instead.
  expect(stdout.trim() || stderr).toBe('-720 5 04 2027,true,false,false,true')
})

test('dates that were kept as noon of their own zone are compared by their day, too', () => {
  const at = (hour: number) => String(new Date(2027, 3, 5, hour, 30).getTime())
  const holds = (operator: string) => show({ type: T.PICKER_DATE }, { operator, constant: at(10) }, at(12))
  // 12:30 is later than 10:30, but both are set back to midnight of the same day before they are
  // compared.
  expect([holds('BIGGER'), holds('EQUAL')]).toEqual([false, true])
})
