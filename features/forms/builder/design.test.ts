/*
 * Checks how a form definition holds together while it is designed: merging the work of two
 * people, tidying pages, and keeping conditions in step with the options they name. Most cases
 * call the pure functions directly with small forms. The last one goes through `saveDefinition`
 * with a group held in a local variable, to see that the order of two saves makes no difference.
 */
import { expect, test } from 'vitest'
import { applyOperations, type JsGroup } from '../../../api'
import { amended, lostWords } from '../../../app/features/settings'
import { type FormElement, readElements } from '../../../ui/elements/form/element'
import { FORM, type FormDefinition, saveDefinition } from '../definition'
import { inOrder, withField, withPages } from './design'

/**
 * Every element lands on 'p1', whatever pages are asked for. The key is the tag and the value the
 * title.
 */
const form = (titles: Record<string, string>, pages = ['p1']): FormDefinition => ({
  pages: pages.map((tag) => ({ tag })),
  elements: Object.entries(titles).map(([tag, title]) => ({ tag, type: 1, title, pageTag: 'p1' })),
})
const titles = ({ elements }: FormDefinition) => Object.fromEntries(elements.map(({ tag, title = '' }) => [tag, title]))

test('two people who design a form at once keep what each has done', () => {
  const before = form({ f1: 'Name', f2: 'Age', f3: 'Town', f4: 'Hobby' })
  const mine = form({ f1: 'Your name', f2: 'Age', f3: 'Town', f9: 'Shoe size' }) // f4 taken away
  const theirs = form({ f1: 'Full name', f2: 'Birthday', f4: 'Hobby', f8: 'Diet' }) // f3 taken away
  // `theirs` is what is stored now, and the step from `before` to `mine` is laid over it. f9 is
  // added and f4 goes, while their f2, f8 and the missing f3 stay as they are.
  const both = amended(FORM.field, theirs, [{ from: before, to: mine }])
  expect(titles(both)).toEqual({ f1: 'Full name', f2: 'Birthday', f9: 'Shoe size', f8: 'Diet' })
  // Both changed f1, and the stored 'Full name' wins. The words that lost are given back, so that
  // they can be shown to whoever typed them.
  expect(lostWords(FORM, [{ from: before, to: mine }], both)).toEqual(['Your name'])
  // Whoever has seen the other's name and changes it means that.
  const last = { from: both, to: form({ ...titles(both), f1: 'Name and surname' }) }
  // This change starts from `both`, where f1 already reads 'Full name'. It is therefore no clash,
  // and the new name wins.
  expect(titles(amended(FORM.field, both, [last]))).toMatchObject({ f1: 'Name and surname' })
})

test('a form without pages gets one for all its elements, and no element is lost with a page', () => {
  // The elements name page 'p1' here although the list of pages is empty. Both must end up on the
  // page that is made.
  const { elements, pages } = withPages({ elements: form({ f1: 'Name', f2: 'Age' }).elements, pages: [] })
  expect(pages).toHaveLength(1)
  expect(elements.map(({ pageTag }) => pageTag)).toEqual([pages[0]!.tag, pages[0]!.tag])

  const [first, second] = elements as [(typeof elements)[0], (typeof elements)[0]]
  const tidy = inOrder({
    pages: [{ tag: 'p1' }, { tag: 'p2' }, { tag: 'p3' }],
    elements: [
      { ...first, pageTag: 'p3' },
      { ...second, pageTag: 'gone' },
    ],
  })
  // 'gone' names no page, so f2 moves to the first one, p1. f1 stays on p3, and p2 holds nothing
  // and is dropped.
  expect(tidy.pages.map(({ tag }) => tag)).toEqual(['p1', 'p3'])
  expect(titles(tidy)).toEqual({ f2: 'Age', f1: 'Name' })
})

/**
 * 'Other' is both the first answer and the constant of the condition below, so one change of the
 * options has to reach two places.
 */
const FOOD: FormElement = { tag: 'food', type: 9, options: ['Meat', 'Fish', 'Other'], defaultValue: 'Other' }
const asks = (constant: string) =>
  JSON.stringify({ formula: 'c', conditions: [{ id: 'c', fieldTag: 'food', operator: 'EQUAL', constant }] })
const WHICH: FormElement = { tag: 'which', type: 1, title: 'Which food?', displayConditions: asks('Other') }

test.each([
  ['renamed', ['Meat', 'Fish', 'Another dish'], 'Another dish'],
  ['moved', ['Other', 'Meat', 'Fish'], 'Other'],
  ['kept beside new ones', ['Meat', 'Fish', 'Other', 'Soup'], 'Other'],
  ['taken away', ['Meat', 'Fish'], null],
  ['renamed and moved at once', ['Another dish', 'Meat', 'Fish'], null],
])('an option that decides about another field is %s', (_, options, name) => {
  // A new name in the same third place counts as renamed. In the last case 'Another dish' comes
  // first and 'Fish' is third, so 'Other' can't be matched and the change is refused.
  const result = withField([FOOD, WHICH], { ...FOOD, options })
  if (name)
    expect(result).toMatchObject([
      { options, defaultValue: name },
      { ...WHICH, displayConditions: asks(name) },
    ])
  else expect(result).toEqual({ option: 'Other', element: WHICH })
})

test('a first answer that is no longer offered is none', () => {
  // No condition asks for 'Other' here, so the change goes through and the choice is dropped from
  // the first answer.
  expect(withField([FOOD], { ...FOOD, options: ['Meat', 'Fish'] })).toMatchObject([{ defaultValue: '' }])
})

test('a condition finds its option, though somebody gave that another name in the same moment', async () => {
  // Plays the stored group. `addGroupExt` writes here whatever the key, so the definitions below
  // differ in their elements and not in their pages.
  let stored = JSON.stringify([FOOD])
  applyOperations({
    getGroup: () => ({ ext: { 'meta-schema': stored, 'meta-pages': '[]' } }) as unknown as JsGroup,
    bindGroup: () => ({ unbind() {} }),
    bindConnectState: () => ({ unbind() {} }),
    createExtString: (_, value) => value as never,
    addGroupExt: async (_, value) => {
      stored = String(value)
      return null as never
    },
  })
  const before = { pages: [], elements: [FOOD] }
  const renamed = { ...FOOD, options: ['Meat', 'Fish', 'Another dish'] }
  const conditionNow = () => readElements(stored).find(({ tag }) => tag === 'which')?.displayConditions
  // Tries both orders: the rename before the condition arrives, and the condition before the
  // rename.
  for (const first of [[renamed], [FOOD, WHICH]]) {
    stored = JSON.stringify([FOOD])
    const second = first.length === 1 ? [FOOD, WHICH] : [renamed]
    // Both saves start from the same `before`, as if neither person had seen the other's work.
    // They are awaited in turn, so the second meets what the first has stored.
    for (const elements of [first, second]) await saveDefinition(1, [{ from: before, to: { ...before, elements } }])
    expect(conditionNow()).toBe(asks('Another dish'))
  }
})
