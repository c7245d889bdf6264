// @vitest-environment jsdom
import { beforeAll, describe, expect, test } from 'vitest'
import { applyOperations, type JsGroup, type Operations } from '../../api'
import type { Json } from '../../api/exact-json'
import type { JsonEnvelope } from '../messages/json'
import { groupPeer } from '../peers/peer'
import { LANGUAGE_KEY, setTexts } from '../texts'
import en from '../texts/en.json'
import { rulesIn } from './feature'
import type { Data } from './fields'
import { type Done, judge, type Refusal, type Waiting, writtenWords } from './judge'
import { featureOf, groupTypes } from './registry'

// The expected words below are English, so the language is set before any rules are asked for
// words.
beforeAll(() => {
  localStorage.setItem(LANGUAGE_KEY, 'en')
  setTexts(en, 'en')
  const operations = {
    getUid: () => 1,
    // The marks of a meeting are told by name: the id 1 becomes the "Person 1" of "Person 1:
    // absent".
    getUser: (id: number) => ({ completeName: `Person ${id}` }),
    getGroup: () => ({ canEditAdmins: true }),
  }
  applyOperations(operations as unknown as Operations)
})

/**
 * The tag is the title as well, so a refused cell tagged Amount reads "Amount: 250".
 */
const element = (tag: string, type: number, more = {}) => ({ tag, type, title: tag, ...more })
/**
 * The id of a question is its title, and the id of a choice is the first letter of its title:
 * `c_id: 'R'` is told as "Red". Choices of one question therefore need different first letters.
 */
const question = (id: string, q_type: number, choices: string[] = []) => ({
  ...{ id, q_type, title: id, score: 9, correct_ids: [], sort_key: 1 },
  choices: choices.map((title) => ({ id: title[0], title, sortKey: 1 })),
})
/**
 * By the type of the group. A type that isn't here gets empty settings from `groupOf`.
 */
const SETTINGS: Record<string, object> = {
  form: [
    element('Amount', 3),
    element('Why', 2),
    element('Day', 7),
    element('Bill', 13),
    element('Meals', 10, { options: ['Soup', 'Rice', 'Fish'] }),
  ],
  exam: { questions: [question('First', 0), question('Colour', 1, ['Red', 'Blue', 'Green'])] },
  survey: { questions: [question('Stars', 0), question('Better?', 2), question('Colour', 1, ['Red', 'Blue', 'Green'])] },
}
/**
 * Settings and own fields are JSON text inside the group, as the rules read them. Each group has
 * the own field f1, whatever its type, and its title gives the words "Depth: 2" for a value of 2.
 */
const groupOf = (type: string) =>
  ({
    ext: { 'meta-schema': JSON.stringify(SETTINGS[type] ?? {}), 'meta-custom-fields': '[{"tag":"f1","type":3,"title":"Depth"}]' },
  }) as unknown as JsGroup

/** What is left of own changes beside what stands there now, and what their author reads. */
async function judged(type: string, dataType: string, changes: readonly Partial<Waiting>[], now: Data, own: readonly Done[] = []) {
  // The rules come from the registry and the settings of the group, so a case tests what the kind
  // itself declares and not a copy of it.
  const rules = rulesIn(await featureOf(type)!.code!(), groupOf(type))[dataType]!
  const refusals = new Map<string, Refusal>()
  // The place in the list becomes the id, so several changes of one batch stay apart. What a case
  // gives replaces the empty defaults.
  const batch = changes.map((one, at): Waiting => ({ id: String(at), from: {}, to: {}, ...one }))
  const { members } = await import('./fields')
  // `own` is what this person did to the item before, with its dates. By it a value that stands
  // there now can be known as his own.
  const about = { peer: groupPeer(1), owner: undefined, own: () => own }
  // Gives the steps that are still to be made, and puts the changes that gave way into `refusals`,
  // which is therefore read only after this call.
  const steps = judge(rules, batch, { dataType, data: now } as JsonEnvelope, about, refusals)
  // The steps build on each other, so they are applied in their order, beginning with what stands
  // there now.
  const left = steps.reduce((data, step) => members(rules.fields).apply(data, step), now)
  return { left, told: [...refusals.values()].map(({ words }) => words) }
}

/**
 * An answer of a form is a list of tags with text: `{ Amount: '100' }` becomes one field with the
 * tag Amount and the value '100'. Several choices share one text, as in 'Soup, Rice'.
 */
const cells = (values: Record<string, string>) => ({ content: { fields: Object.entries(values).map(([tag, value]) => ({ tag, value })) } })
/**
 * All answers lie in one field as JSON text. Two people who answer different questions thus change
 * the same field, and the rules have to look inside it.
 */
const answers = (...given: object[]) => ({ answers: JSON.stringify(given) })
/**
 * Months count from zero, so 4 is May, and `day(5)` is told as "5 May 2027". Noon in UTC keeps
 * that date in time zones less than twelve hours away.
 */
const day = (date: number) => String(Date.UTC(2027, 4, date, 12))
/**
 * The place of a mark gives the id of its person: in `people('ABSENT', 'PRESENT')` person 1 is
 * absent and person 2 is present.
 */
const people = (...marks: string[]) => ({ user_info: marks.map((mark, at) => ({ id: at + 1, roles: 'GUEST', presence_status: mark })) })

// A change gives way only where the other has decided the same part differently. Other parts of it
// still go through, as the title beside a lost amount. Where both chose the same, or the other has
// only written the old value in another form, nothing is refused. For places, statuses and the
// order of lists the last one counts.
describe('of two who decide the same thing the first one counts, and the other reads his own', () => {
  // `from` is what the author saw, `mine` what he made of it, and `now` what stands there
  // meanwhile. `left` is the item after judging, and `told` the words he gets back, or null where
  // nothing was refused. In the first case he saw 100 and wrote 250, but 180 stands there now: 180
  // stays, and he reads "Budget: 250" under the title "Dig", which comes from the item as it
  // stands, since his change doesn't name it.
  test.each<[what: string, type: string, kind: string, from: Data, mine: Data, now: Data, left: Data, told: string | null]>([
    [
      'a number',
      'project',
      'task',
      { _budget: '100' },
      { _budget: '250' },
      { _title: 'Dig', _budget: '180' },
      { _title: 'Dig', _budget: '180' },
      'Dig\nBudget: 250',
    ],
    [
      'a day',
      'project',
      'task',
      { _due_date: day(3) },
      { _due_date: day(5) },
      { _due_date: day(4) },
      { _due_date: day(4) },
      'Due date: 5 May 2027',
    ],
    [
      'one that was taken away',
      'project',
      'task',
      { _due_date: day(3) },
      { _due_date: null },
      { _due_date: day(4) },
      { _due_date: day(4) },
      'Due date: -',
    ],
    [
      'an own field, beside another',
      'project',
      'task',
      { _custom_fields: '[{"tag":"f1","value":"1"}]' },
      { _custom_fields: '[{"tag":"f1","value":"2"},{"tag":"f2","value":"5"}]' },
      { _custom_fields: '[{"tag":"f1","value":"3"}]' },
      { _custom_fields: '[{"tag":"f1","value":"3"},{"tag":"f2","value":"5"}]' },
      'Depth: 2',
    ],
    [
      'what a task waits for, as a whole',
      'project',
      'task',
      { _related_task_id: null, _relationship_type: null },
      { _related_task_id: '5', _relationship_type: 2 },
      { _related_task_id: '6' },
      { _related_task_id: '6' },
      'Task Relationships',
    ],
    [
      'an account',
      'finance',
      'admin_source',
      { account_num: '1' },
      { account_num: '2' },
      { title: 'Bank', account_num: '3' },
      { title: 'Bank', account_num: '3' },
      'Bank\nAccount number: 2',
    ],
    [
      'money',
      'finance',
      'transaction',
      { amount: 100 },
      { amount: 250, title: 'Bricks' },
      { amount: 180 },
      { amount: 180, title: 'Bricks' },
      'Bricks\nAmount: 250',
    ],
    [
      'a date',
      'meeting',
      'admin_meeting',
      { date: day(3) },
      { date: day(5), duration: 30 },
      { date: day(4) },
      { date: day(4), duration: 30 },
      'Meeting date: 5 May 2027',
    ],
    [
      'a mark',
      'meeting',
      'admin_meeting',
      people('UNSET', 'UNSET'),
      people('ABSENT', 'PRESENT'),
      people('PRESENT', 'UNSET'),
      people('PRESENT', 'PRESENT'),
      'Person 1: absent',
    ],
    [
      'an answer of a form',
      'form',
      'wg_form',
      cells({ Amount: '100', Why: 'a' }),
      cells({ Amount: '250', Why: 'b' }),
      cells({ Amount: '180', Why: 'a' }),
      cells({ Amount: '180', Why: 'b' }),
      'Amount: 250',
    ],
    [
      'choices beside each other',
      'form',
      'wg_form',
      cells({ Meals: 'Soup' }),
      cells({ Meals: 'Soup, Rice' }),
      cells({ Meals: 'Soup, Fish' }),
      cells({ Meals: 'Soup, Fish, Rice' }),
      null,
    ],
    [
      'answers of an exam, from another device',
      'exam',
      'submission',
      answers(),
      answers({ q_id: 'First', text: 'short' }, { q_id: 'Colour', c_id: 'R' }),
      answers({ q_id: 'First', text: 'a long thought' }, { q_id: 'Colour', c_id: 'B' }),
      answers({ q_id: 'First', text: 'a long thought' }, { q_id: 'Colour', c_id: 'B' }),
      'First: short\n\nColour: Red',
    ],
    [
      'marks and comments of an exam, where another question has the same mark',
      'exam',
      'submission',
      answers({ q_id: 'First', text: 'a' }, { q_id: 'Colour', admin_score: 2 }),
      answers({ q_id: 'First', text: 'a', admin_score: 2, admin_comment: 'No source' }, { q_id: 'Colour', admin_score: 2 }),
      answers({ q_id: 'First', text: 'a', admin_score: 5 }, { q_id: 'Colour', admin_score: 2 }),
      answers({ q_id: 'First', text: 'a', admin_score: 5, admin_comment: 'No source' }, { q_id: 'Colour', admin_score: 2 }),
      '\u2068First\u2069, score: 2',
    ],
    [
      'the result of an exam',
      'exam',
      'submission',
      { admin_passed: null },
      { admin_passed: true },
      { admin_passed: false },
      { admin_passed: false },
      'passed',
    ],
    [
      'choices of a survey',
      'survey',
      'submission',
      answers({ q_id: 'Stars', rate: '1.0' }),
      answers({ q_id: 'Stars', rate: '4.0' }, { q_id: 'Better?', is_yes: 'true' }),
      answers({ q_id: 'Stars', rate: '2.0' }, { q_id: 'Better?', is_yes: 'false' }),
      answers({ q_id: 'Stars', rate: '2.0' }, { q_id: 'Better?', is_yes: 'false' }),
      'Stars: 4\n\nBetter? yes',
    ],
    [
      'what a press does, as a whole',
      'showcase',
      'admin_row_item',
      { uid: 5, url: null, text: null },
      { uid: null, url: null, text: 'Hello' },
      { url: 'https://a.test' },
      { url: 'https://a.test' },
      'Hello',
    ],
    [
      'a place, a status and a colour: the last one counts',
      'project',
      'task',
      { _sort_key: '1', _status: 'DOING' },
      { _sort_key: '2', _status: 'DONE' },
      { _sort_key: '3', _status: 'CANCELED' },
      { _sort_key: '2', _status: 'DONE' },
      null,
    ],
    ['the order of lists', 'project', 'admin_list', { sort_key: '1' }, { sort_key: '2' }, { sort_key: '3' }, { sort_key: '2' }, null],
    [
      'the same as the other, as another program writes it',
      'finance',
      'transaction',
      { amount: 100 },
      { amount: 250 },
      { amount: '250.0' },
      { amount: 250 },
      null,
    ],
    [
      'an answer as another program writes it',
      'survey',
      'submission',
      answers({ q_id: 'Stars', rate: '1' }),
      answers({ q_id: 'Stars', rate: '4.0' }),
      answers({ q_id: 'Stars', rate: 1 }),
      answers({ q_id: 'Stars', rate: '4.0' }),
      null,
    ],
    [
      'one file as another program writes it',
      'form',
      'wg_form',
      cells({ Bill: '["5"]' }),
      cells({ Bill: '["5","6"]' }),
      cells({ Bill: '5' }),
      cells({ Bill: '["5","6"]' }),
      null,
    ],
    [
      'a title with a space too many',
      'meeting',
      'admin_meeting',
      { title: 'Roof' },
      { title: 'Stairs' },
      { title: 'Roof ' },
      { title: 'Stairs' },
      null,
    ],
    [
      'what another program has written anew just as it was',
      'meeting',
      'admin_meeting',
      { date: day(3) },
      { date: day(5) },
      { date: Number(day(3)) },
      { date: day(5) },
      null,
    ],
  ])('%s', async (_, type, kind, from, to, now, left, told) => {
    // Judging and applying must leave the given item as it was. A result that is right doesn't
    // show that, so a copy is compared afterwards.
    const before = structuredClone(now)
    // A text means exactly one refusal with just these words, and null means none at all.
    expect(await judged(type, kind, [{ from, to }], now)).toEqual({ left, told: told === null ? [] : [told] })
    expect(now).toEqual(before)
  })
})

// The title is the same in both and still comes first, as the name of the item. Of the checklist
// only "Measure" comes back, since "Ask" stood there before. The status isn't among the words, as
// the last one counts there.
test('of a change that is lost, all that was decided comes back, with the name of what it was for', async () => {
  const { words } = rulesIn(await featureOf('project')!.code!(), groupOf('project')).task!
  const from = { _title: 'Dig', _checklist: '[{"title":"Ask"}]' }
  const to = {
    ...{ _title: 'Dig', _description: 'Two feet', _status: 'DONE', _budget: '250' },
    _checklist: '[{"title":"Ask"},{"title":"Measure"}]',
    _custom_fields: '[{"tag":"f1","value":"60"}]',
  }
  expect(words!(to, from)).toBe('Dig\nTwo feet\nBudget: 250\nMeasure\nDepth: 60')
})

describe('nobody gives way to himself', () => {
  const task = (_budget: string) => ({ _budget })
  // What the same person did on another device: a budget of 2, at the time 1000.
  const laptop = [{ step: task('2'), date: 1000 }]

  test('whoever changes the same again and again, while the screen still shows how it was, reads nothing', async () => {
    // All three start from 1, as the screen hasn't caught up. Against each other the second and
    // third would look like changes to something already decided.
    const changes = ['2', '3', '4'].map((budget) => ({ from: task('1'), to: task(budget) }))
    expect(await judged('project', 'task', changes, task('1'))).toEqual({ left: task('4'), told: [] })
    // The first of them has arrived, and is done.
    expect(await judged('project', 'task', changes.slice(1), task('2'), laptop)).toEqual({ left: task('4'), told: [] })
  })

  // `newerThan` is compared with the date of the own step, 1000. At 1001 that step is older, so
  // the 9 from the phone counts. At 999 it is newer, so 2 stays and the 9 is told as refused.
  // `changeItemFully` sets the limit a minute ahead while there is a connection, and to the
  // present moment without one.
  test.each([
    ['later than on the laptop', 1001, task('9'), []],
    ['earlier, without a network', 999, task('2'), ['Budget: 9']],
  ])('of what one person did on two devices the later counts: on the phone %s', async (_, newerThan, left, told) => {
    expect(await judged('project', 'task', [{ from: task('1'), to: task('9'), newerThan }], task('2'), laptop)).toEqual({ left, told })
  })

  // The own step made it 2, but 5 stands there, so somebody else has decided since. That the
  // person once changed the same field doesn't help his 9.
  test('what a colleague decided after an own change is his', async () => {
    expect(await judged('project', 'task', [{ from: task('1'), to: task('9') }], task('5'), laptop)).toEqual({
      left: task('5'),
      told: ['Budget: 9'],
    })
  })
})

/**
 * The bare JSON text, as the samples are values of single fields and not whole items.
 */
const given = (value: string) => answers({ q_id: 'First', text: value }).answers
/**
 * Each line is one form that a field may have, as three different values: what was seen, what the
 * other made of it, and what this person wants. Every field is tried with all of them, so a field
 * with a form of its own needs a line here to be tested.
 */
const SAMPLES: Json[][] = [
  ['1', '2', '3'].map((value) => JSON.stringify([{ tag: 'f1', value }])),
  ['a', 'b', 'c'].map((title) => JSON.stringify([{ title }])),
  [given('a'), given('b'), given('c')],
  ['1', '2', '3'].map((Amount) => cells({ Amount }).content),
  ['5', '6', '7'],
  [day(1), day(2), day(3)],
  [null, false, true],
  [[1], [2], [3]],
  [1, 2, 3].map((latitude) => ({ latitude, longitude: 5 })),
]

// Taken from the registry, so a new type with code is tested without being named here.
test.each([...groupTypes.keys()].filter((type) => featureOf(type)?.code))(
  'whatever can be decided in a group of the type %s can be said, too',
  async (type) => {
    const rules = rulesIn(await featureOf(type)!.code!(), groupOf(type))
    const silent = Object.entries(rules).flatMap(([kind, { fields = {}, words }]) =>
      Object.entries(fields).flatMap(([name, field]) => {
        // Keeps the samples in which this field can make a change give way. Without `from`,
        // `apply` has nothing to compare with. If the result differs once `from` is given, what
        // the other decided has counted. With '5', '6' and '7', a field that gives way stays at
        // '6' with it and becomes '7' without. Where the last one counts, both results are the
        // same and the sample drops out.
        const decided = SAMPLES.filter(([seen, theirs, mine]) => {
          const [from, now, to] = [seen, theirs, mine].map((value) => field.read(value))
          const change = field.diff(from, to)
          // To this field both values are the same, as with a form that it can't read, so there is
          // nothing to lose.
          if (change === undefined) return false
          return JSON.stringify(field.apply(now, change, from)) !== JSON.stringify(field.apply(now, change))
        })
        // One sample with words is enough, since a field may take values of a foreign form without
        // having words for them. The words get the values as they were written, not as the field
        // reads them. A kind that has no `words` is silent in all its deciding fields.
        const isSilent = decided.length > 0 && decided.every(([, theirs, mine]) => !words?.({ [name]: mine! }, { [name]: theirs! }))
        return isSilent ? `${kind}.${name}` : []
      }),
    )
    // Compared with an empty list, so a failure names each kind and field that lacks words.
    expect(silent).toEqual([])
  },
)

// These are the words for kinds that have none of their own. "Paint" differs from what stood there
// and comes back. The note is unchanged, and the emptied name has no text to give back, so "Gone"
// must not appear either.
test('of a refused change people get back what they wrote, and not what stood there before', () => {
  expect(writtenWords({ _title: 'Paint', note: 'Same', name: '' }, { _title: 'Point', note: 'Same', name: 'Gone' })).toBe('Paint')
})
