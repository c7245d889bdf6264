/*
 * Checks that an edit can be taken as the difference between two versions of an item and laid over
 * a third version that somebody else has changed meanwhile. One schema, built from the field kinds
 * under test, serves the table of merges and the test of malformed data. Each table row goes
 * through `diff`, a round trip through JSON and `apply`, so a change has to be plain data that
 * doesn't depend on the objects it was made from. The last test builds its own nested rows,
 * because there the result also depends on what the editor had seen.
 */
import { expect, test } from 'vitest'
import { answer as answerField, asText, type Data, type Field, ids, lines, members, orNone, rows } from './fields'

/**
 * The cases also use `a`, `b` and `form`, which are not named here: such members are merged as
 * whole values. `checklist` is a list kept as JSON text, and `orNone` makes the member vanish with
 * its last row.
 */
const task = members({
  tags: ids,
  checklist: orNone(asText(rows('title', {}, true))),
  answers: rows('tag', { value: answerField }),
  description: lines,
  content: members({ fields: rows('tag') }),
})
/**
 * A star marks a ticked step: `list('a*', 'c')` gives the text of `[{title: 'a', checked: true},
 * {title: 'c', checked: false}]`.
 */
const list = (...titles: string[]) =>
  JSON.stringify(titles.map((title) => ({ title: title.replace('*', ''), checked: title.endsWith('*') })))
/**
 * `more` adds members that the schema doesn't name, such as `score` or `by`, which have to survive
 * a merge too.
 */
const answer = (tag: string, value: string, more = {}) => ({ tag, value, ...more })

/**
 * `both` is what comes out when the change from `before` to `mine` is applied to `theirs`, so
 * where the two collide, mine wins. For the tags of both, the change takes away 1 and adds 3; laid
 * over 1, 2, 4 it leaves 2, 4 and then puts 3 at the end. A changed row that `theirs` no longer
 * has comes back whole, including its untouched `type`.
 */
const CASES: [what: string, before: Data, mine: Data, theirs: Data, both: Data][] = [
  ['different fields', { a: 1, b: 1 }, { a: 2, b: 1 }, { a: 1, b: 2 }, { a: 2, b: 2 }],
  ['the same field: the last one counts', { a: 1 }, { a: 2 }, { a: 3 }, { a: 2 }],
  ['what both write below a text', { description: 'a' }, { description: 'a\nb' }, { description: 'a\nc' }, { description: 'a\nb\nc' }],
  ['the first lines of both', {}, { description: 'b' }, { description: 'c\nd' }, { description: 'b\nc\nd' }],
  [
    'a line put right, and one taken away',
    { description: 'a\n\nb\nc' },
    { description: 'A\n\nb\nc' },
    { description: 'a\n\nc' },
    { description: 'A\n\nc' },
  ],
  [
    'the same line: the last one counts',
    { description: 'a\nb' },
    { description: 'a\nx' },
    { description: 'a\ny' },
    { description: 'a\nx' },
  ],
  ['a field taken away', { a: 1, b: 1 }, { b: 1 }, { a: 1, b: 2 }, { b: 2 }],
  ['tags of both', { tags: ['1', '2'] }, { tags: ['2', '3'] }, { tags: ['1', '2', '4'] }, { tags: ['2', '4', '3'] }],
  ['a person taken off stays off', { tags: [1, 2] }, { tags: [1, 2, 3] }, { tags: [2] }, { tags: [2, 3] }],
  [
    'steps added by both',
    { checklist: list('a') },
    { checklist: list('a', 'b') },
    { checklist: list('a', 'c') },
    { checklist: list('a', 'b', 'c') },
  ],
  ['the first steps of both', {}, { checklist: list('b') }, { checklist: list('c') }, { checklist: list('b', 'c') }],
  [
    'a tick and a new step',
    { checklist: list('a') },
    { checklist: list('a*') },
    { checklist: list('a', 'c') },
    { checklist: list('a*', 'c') },
  ],
  [
    'a tick of a renamed step',
    { checklist: list('a', 'b') },
    { checklist: list('a*', 'b') },
    { checklist: list('x', 'b') },
    { checklist: list('x*', 'b') },
  ],
  [
    'a renamed step that was ticked',
    { checklist: list('a', 'b') },
    { checklist: list('x', 'b') },
    { checklist: list('a*', 'b') },
    { checklist: list('x*', 'b') },
  ],
  [
    'one of two equal steps',
    { checklist: list('a', 'a') },
    { checklist: list('a', 'a*') },
    { checklist: list('a*', 'a') },
    { checklist: list('a*', 'a*') },
  ],
  ['the last step taken away', { checklist: list('a') }, { checklist: '[]' }, { checklist: list('a'), b: 1 }, { b: 1 }],
  [
    'answers to two questions, with what this program does not know',
    { content: { fields: [answer('1', ''), answer('2', 'x', { by: 7 })], form: 5 } },
    { content: { fields: [answer('1', 'yes'), answer('2', 'x', { by: 7 })], form: 5 } },
    { content: { fields: [answer('1', ''), answer('2', 'y', { by: 8 }), answer('3', 'z')], form: 6 } },
    { content: { fields: [answer('1', 'yes'), answer('2', 'y', { by: 8 }), answer('3', 'z')], form: 6 } },
  ],
  [
    'a mark and a comment in one row',
    { answers: [answer('1', 'a')] },
    { answers: [answer('1', 'a', { score: 8 })] },
    { answers: [answer('1', 'b', { comment: 'good' })] },
    { answers: [answer('1', 'b', { comment: 'good', score: 8 })] },
  ],
  [
    'an answer to a question whose row somebody has removed',
    { answers: [answer('1', 'a', { type: 4 }), answer('2', 'b')] },
    { answers: [answer('1', 'c', { type: 4 }), answer('2', 'b')] },
    { answers: [answer('2', 'b')] },
    { answers: [answer('1', 'c', { type: 4 }), answer('2', 'b')] },
  ],
  [
    'rows that both add to the table of one answer, and one that is changed',
    { answers: [answer('1', '[["a"],["b"]]')] },
    { answers: [answer('1', '[["a"],["x"],["c"]]')] },
    { answers: [answer('1', '[["a"],["b"],["d"]]')] },
    { answers: [answer('1', '[["a"],["x"],["c"],["d"]]')] },
  ],
  [
    'the first files of both',
    { answers: [answer('1', '')] },
    { answers: [answer('1', '["5"]')] },
    { answers: [answer('1', '["6"]')] },
    { answers: [answer('1', '["5","6"]')] },
  ],
  [
    'a text that only looks like a list',
    { answers: [answer('1', '')] },
    { answers: [answer('1', '[1, 2')] },
    { answers: [answer('1', '["6"]')] },
    { answers: [answer('1', '[1, 2')] },
  ],
  [
    'an answer of another program that looks like a description of changes',
    { answers: [{ tag: '1', value: 'a' }] },
    { answers: [{ tag: '1', value: { parts: { rows: 5 } } }] },
    { answers: [{ tag: '1', value: 'b' }] },
    { answers: [{ tag: '1', value: { parts: { rows: 5 } } }] },
  ],
  [
    'another order, and a new row',
    { answers: [answer('1', 'a'), answer('2', 'b'), answer('3', 'c')] },
    { answers: [answer('3', 'c'), answer('1', 'a'), answer('2', 'b')] },
    { answers: [answer('1', 'a'), answer('2', 'x'), answer('3', 'c'), answer('4', 'd')] },
    { answers: [answer('3', 'c'), answer('1', 'a'), answer('2', 'x'), answer('4', 'd')] },
  ],
]

test.each(CASES)('%s', (_, before, mine, theirs, both) => {
  // `diff` gives undefined when nothing differs, so `before` and `mine` must differ in each case.
  const change = task.diff(before, mine)!
  // As it comes back after a restart.
  const kept = JSON.parse(JSON.stringify(change))
  // A checklist of `[]` comes back as no member at all, hence the empty object for that case.
  expect(task.apply(before, kept)).toEqual(mine.checklist === '[]' ? {} : mine)
  const after = task.apply(theirs, kept)
  expect(after).toEqual(both)
  // Applying a change again must alter nothing: the line `b` that it added to `a\nc` is not added
  // twice.
  expect(task.apply(after, kept)).toEqual(both)
  expect(task.diff(mine, mine)).toBeUndefined()
})

test('what another program stored in an unexpected form is no obstacle, and stays where nobody touches it', () => {
  // `JSON.parse` makes `__proto__` an ordinary own member, whereas an object literal would set the
  // prototype.
  const stored = JSON.parse('{"tags":"7","checklist":"{broken","answers":[5,{"value":"no tag"}],"__proto__":{"tags":1}}') as Data
  const next = task.apply(stored, task.diff(stored, { ...stored, tags: ['8'] } as Data)!)
  // Comparing the texts also checks the order of the members and that the broken checklist is kept
  // letter for letter.
  expect(JSON.stringify(next)).toBe(JSON.stringify(stored).replace('"7"', '["8"]'))
  const field: Field<readonly Data[]> = rows('tag')
  // A member that is missing reads as a list without rows, so a first row can be added to it.
  expect(field.apply(field.read(undefined), field.diff([], [{ tag: '1' }])!)).toEqual([{ tag: '1' }])
})

test('a row goes with the lists that it holds, unless somebody has added to them since, and comes with its empty ones', () => {
  const questions = rows('id', { choices: rows('id') })
  const question = (id: string, ...choices: string[]) => ({ id, choices: choices.map((choice) => ({ id: choice })) })
  const [seen, left] = [[question('a', 'yes'), question('b')], [question('b')]]
  const deletion = questions.diff(seen, left)!
  // The third argument is the version that the editor saw. Here the current rows equal it, so row
  // `a` goes together with its choice.
  expect(questions.apply(seen, deletion, seen)).toEqual(left)
  const now = [question('a', 'yes', 'no'), question('b')]
  // The choice `no` is not in `seen`, so row `a` stays, and its old choice `yes` stays with it.
  expect(questions.apply(now, deletion, seen)).toEqual(now)
  // The added row `b` must bring its empty `choices`, or it would arrive with only an `id`.
  expect(questions.apply([], questions.diff([], left)!, [])).toEqual(left)
})
