/*
 * Checks reading and counting of answers, deadlines, opening times and the merging of edits. Most
 * tests build small sheets and questions with the helpers below and call the functions directly.
 * The last one puts a fake group in place of the real operations, so that saves write to a local
 * text and can be read back from it.
 */
import { expect, test } from 'vitest'
import { applyOperations, type JsGroup } from '../../api'
import { loadTexts } from '../../app/texts'
import { withChoices } from '../../ui/elements/form/choices'
import { openingOf, type Question, readSurvey, saveSurvey } from './definition'
import { resultOf } from './results'
import { countEnded, RULES, readAnswers, type Sheet } from './sheets'

/**
 * Results count people rather than sheets, so sheets need different senders unless a test wants
 * the same one.
 */
let lastSender = 0
/** By another person each, unless it says who. */
const sheet = (answers: object[], more: Partial<Sheet> = {}) =>
  ({ answers: JSON.stringify(answers), senderId: ++lastSender, status: 1, ...more }) as Sheet
/**
 * Titles are the ids in capitals, so a label "A" shows that choice "a" was found.
 */
const question = (q_type: number, choices: string[] = []) =>
  ({ id: 'q1', q_type, choices: choices.map((id) => ({ id, title: id.toUpperCase() })) }) as unknown as Question
const yesNo = { yes: 'Yes', no: 'No' }

test('answers are read in the order in which they were given', () => {
  const answers = [
    { q_id: 'q2', rate: '4.0' },
    { q_id: 'q1', text: '' },
    { q_id: 'q10', c_id: 'c7' },
  ]
  expect(RULES.readAnswers(JSON.stringify(answers))).toEqual(answers)
  // Neither the number nor the row without a q_id can be given to a question, so both are dropped.
  expect(readAnswers('[1, {"rate":"3"}]')).toEqual({})
  expect(readAnswers('[{"q_id":1,"rate":3,"seconds":9}]')).toEqual({ 1: { rate: '3', seconds: 9 } })
})

test('a shorter survey ends for those who are answering, and for nobody else', () => {
  const [now, minute] = [100 * 60_000, 60_000]
  const begun = (minutes: number, status = 0) => ({ start_time: String(now - minutes * minute), status }) as Sheet
  // Minutes since the start are 5, 15, 15 and 40, and the third is finished.
  const all = [begun(5), begun(15), begun(15, 1), begun(40)]
  const count = (from: number, to: number) => countEnded({ duration_limit: from }, { duration_limit: to }, all, now)
  // From 30 to 10 minutes ends just the open one at 15, as the one at 40 was over before. From no
  // limit to 10 ends both 15 and 40. A longer limit, or none, ends nobody.
  expect([count(30, 10), count(0, 10), count(10, 30), count(10, 0)]).toEqual([1, 2, 0, 0])
})

test('results count what was answered, also with choices that are gone', () => {
  const sheets = [sheet([{ q_id: 'q1', c_id: 'a' }]), sheet([{ q_id: 'q1', c_id: 'x' }]), sheet([{ q_id: 'q1', c_id: 'a' }]), sheet([])]
  // The empty sheet isn't counted, so two of three answers give 66.667. Choice "x" isn't in the
  // question and gets a bar without a label.
  expect(resultOf(question(1, ['a', 'b']), sheets, yesNo)).toMatchObject({
    count: 3,
    bars: [
      { label: 'A', count: 2, percentage: 66.667 },
      { label: 'B', count: 0, percentage: 0 },
      { id: 'x', label: '', count: 1 },
    ],
  })
  // By its name, where that was kept.
  const { bars } = resultOf({ ...question(1, ['a']), ...withChoices(question(1, ['a', 'x']), question(1, ['a']).choices) }, sheets, yesNo)
  expect(bars.map(({ label, isGone }) => [label, isGone])).toEqual([
    ['A', false],
    ['X', true],
  ])
  // A rating of 0 counts as no answer: 5 and 2 make an average of 3.5 from two.
  const stars = [sheet([{ q_id: 'q1', rate: '5.0' }]), sheet([{ q_id: 'q1', rate: '2.0' }]), sheet([{ q_id: 'q1', rate: '0.0' }])]
  expect(resultOf(question(0), stars, yesNo)).toMatchObject({ count: 2, average: 3.5 })
})

test('each person has one vote, the last that was sent', () => {
  const vote = (senderId: number, is_yes: boolean, start_time: string, status = 1) =>
    sheet([{ q_id: 'q1', is_yes: `${is_yes}` }], { senderId, start_time, status })
  // The first one corrected herself, and then only looked on. The last one hasn't finished yet.
  const sheets = [vote(1, true, '20'), vote(1, false, '10'), vote(1, false, '30', 0), vote(2, true, '5'), vote(3, false, '5', 0)]
  const { count, bars } = resultOf(question(2), sheets, yesNo)
  expect([count, ...bars.map((bar) => bar.count)]).toEqual([3, 2, 1])
})

test('a survey that was never saved has no questions, and members may take part', () => {
  // `disabled` is true here although members may take part: the settings show it as the switch
  // with the text survey.usersCanFill.
  expect(readSurvey(undefined)).toEqual({
    ...{ questions: [], start_page: {}, finish_page: {}, duration_limit: 0, submission_limit: 0 },
    ...{ disabled: true, start_time: null, end_time: null },
  })
  expect(openingOf({ start_time: 5, end_time: null }, 4)).toBe('notYet')
  expect(openingOf({ start_time: 5, end_time: null }, 6)).toBe('open')
  expect(openingOf({ start_time: null, end_time: 5 }, 6)).toBe('isOver')
})

test('two administrators who change a survey at once keep what each has done', async () => {
  await loadTexts('en')
  // The colour is a field that the survey doesn't know. It has to outlast the saves.
  let schema = JSON.stringify({ questions: [{ id: 'q1', title: 'How was it?', choices: [{ id: 'a', title: 'Good' }] }], colour: 'green' })
  applyOperations({
    getGroup: () => ({ ext: { 'meta-schema': schema } }) as unknown as JsGroup,
    bindGroup: () => ({ unbind() {} }),
    bindConnectState: () => ({ unbind() {} }),
    createExtString: (_, value) => value as never,
    addGroupExt: async (_, value) => {
      schema = String(value)
      return null as never
    },
  })
  const before = readSurvey(schema)
  const added = (id: string) => ({ id, q_type: 3, title: id, isRequired: false, sort_key: 0, choices: [] })
  const [first] = before.questions
  // All three saves start from the same `before`, as if nobody had seen what the others did.
  const save = (questions: readonly Question[]) => saveSurvey(1, [{ from: before, to: { ...before, questions } }])
  await save([{ ...first!, title: 'How was lunch?' }, added('q2')])
  // Still carries the old title, but as that equals `before` it is no change and doesn't undo the
  // new one. Likewise q2 is missing from both sides, so it isn't deleted.
  await save([{ ...first!, choices: [...first!.choices, { id: 'b', title: 'Bad', sortKey: 1 }] }, added('q3')])
  // Of two wordings the first stays.
  await save([{ ...first!, title: 'How was dinner?' }])
  const { questions } = readSurvey(schema)
  expect(questions.map(({ id }) => id).sort()).toEqual(['q1', 'q2', 'q3'])
  expect(questions.find(({ id }) => id === 'q1')).toMatchObject({ title: 'How was lunch?', choices: [{ id: 'a' }, { id: 'b' }] })
  // The first save has also written the defaults, such as `disabled`, which the text lacked at the
  // start.
  expect(JSON.parse(schema)).toMatchObject({ colour: 'green', disabled: true })
})
