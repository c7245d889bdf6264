/*
 * Runs the exam logic on small hand-built data: definitions are read from JSON, sheets of answers
 * are set beside them, and page order, question order, points, deadlines, filtering and export
 * rows are compared with exact values. The helpers `choice`, `written` and `exam` build the
 * definitions that many of the tests share. The last test works differently: it puts its own
 * operations in place of the real ones and keeps the group's stored text in a local variable, so
 * that several saves in a row can be seen to merge.
 */
import { beforeAll, expect, test } from 'vitest'
import { applyOperations, type JsGroup } from '../../api'
import { ToldStore } from '../../app/refusals'
import { loadTexts } from '../../app/texts'
import { withChoices } from '../../ui/elements/form/choices'
import {
  type ExamQuestion,
  pagesOf,
  picturesGone,
  questionOrder,
  readDefinition,
  saveDefinition,
  timeProblems,
  writeDefinition,
} from './definition'
import { sheetRows } from './export'
import { ExamResultFilter, filterSheets } from './filter'
import { countRecounted, countReworded, deadlineOf, isMarked, latenessOf, resultOf } from './scores'
import { type ExamAnswer, readAnswers, type Sheet } from './sheets'

// The expected cells and messages are Persian, digits included, so the texts have to be there
// before the first test runs.
beforeAll(() => loadTexts('fa'))

/**
 * The right choice of a question made here ends in `-b`: for `x`, choosing `x-b` earns the points
 * and `x-a` earns none.
 */
const choice = (id: string, score: number) => ({
  ...{ id, q_type: 1, title: id, score, correct_ids: [`${id}-b`], sort_key: 1 },
  choices: ['a', 'b'].map((name) => ({ id: `${id}-${name}`, sortKey: 1, title: name })),
})
/**
 * It has no choices, so its points can come only from an `admin_score`. Its sort key 2 puts it
 * behind the choice questions, which have 1.
 */
const written = { id: 'w', q_type: 0, title: 'Why?', score: 5, choices: [], correct_ids: [], sort_key: 2 }
/**
 * `more` is spread last, so a test that passes `questions` replaces both default ones instead of
 * adding to them. Going through JSON means that reading the stored form is exercised each time as
 * well.
 */
const exam = (more: object = {}) => readDefinition(JSON.stringify({ questions: [choice('x', 2), choice('y', 1.5)], ...more }))

test('a definition is written as other programs read it, and keeps what is not known here', () => {
  // The `f_id` is 2^53 + 1, which a JavaScript number can't hold: a plain `JSON.parse` would turn
  // it into 9007199254740992. That is why the next check looks at the text and not at a parsed
  // object.
  const stored = `{"colour":"red","questions":[{"id":"q1","q_type":0,"score":"2","weight":3}],"start_page":{"f_id":9007199254740993,"desc":"","frame":1}}`
  const text = writeDefinition(readDefinition(stored), stored)
  expect(text).toContain('"start_page":{"f_id":9007199254740993,"desc":"","frame":1}')
  // The score was stored as the string "2" and comes back as a number, while `colour` and `weight`
  // survive because the stored text is handed to `writeDefinition` too.
  expect(JSON.parse(text)).toMatchObject({ colour: 'red', questions: [{ id: 'q1', score: 2, weight: 3 }] })
  expect(writeDefinition(readDefinition(undefined))).toBe(
    '{"deny_finish_result":false,"deny_submission_result":false,"duration_limit":0,"is_info_first":true,"submission_limit":0,"random_question_order":false,"show_summary_report":true}',
  )
})

// The result page needs both that results aren't kept back and that no question is a written one,
// whose points must wait for an examiner. An empty `info_schema` still brings the sign-up page,
// and the string 'true' counts as true.
test.each([
  ['choices only', exam(), ['startPage', 'examTakePage', 'resultPage', 'finishPage']],
  ['results kept back', exam({ deny_finish_result: 'true' }), ['startPage', 'examTakePage', 'finishPage']],
  ['a written answer', exam({ questions: [choice('x', 2), written] }), ['startPage', 'examTakePage', 'finishPage']],
  [
    'sign-up before',
    exam({ info_schema: [], is_info_first: true }),
    ['startPage', 'signUpPage', 'examTakePage', 'resultPage', 'finishPage'],
  ],
  [
    'sign-up after',
    exam({ info_schema: [], is_info_first: false }),
    ['startPage', 'examTakePage', 'signUpPage', 'resultPage', 'finishPage'],
  ],
])('the pages of an exam: %s', (_, definition, pages) => {
  expect(pagesOf(definition)).toEqual(pages)
})

test('a picture that another page still shows is not deleted with the first one', () => {
  const [start_page, finish_page] = [{ f_id: 7 }, { f_id: 7 }]
  const both = exam({ start_page, finish_page })
  // Seen from the definition with both pages, dropping the start page deletes nothing, since the
  // finish page still shows 7. Dropping both gives '7' once and as a string, and changing nothing
  // gives an empty list.
  expect([exam({ finish_page }), exam(), both].map((after) => picturesGone(both, after))).toEqual([[], ['7'], []])
})

test('questions are shuffled only where every one is a choice, and an attempt keeps its order', () => {
  const shuffled = exam({ random_question_order: true })
  // The attempt's id is all that varies here, so whatever order comes out must follow from it.
  const orderOf = (rid: number) =>
    questionOrder(shuffled, String(rid))
      .map(({ id }) => id)
      .join()
  // Fifty ids, many of them beyond 32 bits, have to yield both orders between them. The comparison
  // of sets fails if one order never turns up.
  expect(new Set(Array.from({ length: 50 }, (_, at) => orderOf(-7_777_777_777 * at)))).toEqual(new Set(['x,y', 'y,x']))
  expect(orderOf(5)).toBe(orderOf(5))
  const mixed = exam({ random_question_order: true, questions: [written, choice('x', 2)] })
  // `toBe` asks for the very same array, so an exam with a written question gets its list back
  // untouched.
  expect(questionOrder(mixed, '5')).toBe(mixed.questions)
})

test('points come from right choices and from what examiners gave', () => {
  const definition = exam({ questions: [choice('x', 2), choice('y', 1.5), written] })
  const answers = readAnswers('[{"q_id":"x","c_id":"x-b"},{"q_id":"y","c_id":"y-a"},{"q_id":"w","text":"so","admin_score":3.335}]')
  // `x` gives 2, `y` was answered wrongly and gives 0, and `w` got 3.335, so 5.335 is rounded to
  // 5.34 out of 2 + 1.5 + 5 = 8.5. `w` counts as wrong beside `y`, as its mark is below the full
  // 5.
  expect(resultOf(definition, { answers, endTime: 5 })).toEqual({ score: 5.34, most: 8.5, correct: 1, wrong: 2 })
  // Text that can't be parsed reads as no answers instead of throwing.
  expect(resultOf(definition, { answers: readAnswers('not json'), endTime: 5 }).score).toBe(0)
})

test('who handed in keeps his result when the exam grows; one that changes for him is counted', () => {
  const before = [choice('x', 2), written]
  const answers = readAnswers('[{"q_id":"x","c_id":"x-b"},{"q_id":"w","text":"so","admin_score":5}]')
  const sheets = [{ answers, endTime: 10 }]
  // Gives the points, the most that could be had, and how many sheets get another result by the
  // change from `before` to `questions`.
  const resultWith = (questions: readonly object[]) => {
    const now = exam({ questions }).questions
    const { score, most } = resultOf({ questions: now }, sheets[0]!)
    return [score, most, countRecounted(exam({ questions: before }).questions, now, sheets)]
  }
  // The sort key is compared with the time of handing in. 11 lies after 10, so the new question
  // doesn't touch this sheet.
  expect(resultWith([...before, { ...choice('late', 1), sort_key: 11 }])).toEqual([7, 7, 0])
  // With 9 the question was there before the sheet was handed in at 10, so the most rises from 7
  // to 8 and the sheet is counted.
  expect(resultWith([...before, { ...choice('missed', 1), sort_key: 9 }])).toEqual([7, 8, 1])
  // The mark of 5 is capped at the question's new score of 3, which leaves 2 + 3 = 5.
  expect(resultWith([choice('x', 2), { ...written, score: 3 }])).toEqual([5, 5, 1])
  // The right choice has moved away from the one taken, so `x` gives nothing any more while the
  // most stays 7.
  expect(resultWith([{ ...choice('x', 2), correct_ids: ['x-a'] }, written])).toEqual([5, 7, 1])
  // Its deletion has asked for itself.
  expect(resultWith([written])).toEqual([5, 5, 0])
})

test('an attempt ends with its own time or with the exam, whichever comes first', () => {
  const deadline = (more: object) => deadlineOf(exam(more), 1_000_000)
  expect(deadline({})).toBeNull()
  // The limit is in minutes and the times are in milliseconds: 1,000,000 + 10 × 60,000.
  expect(deadline({ duration_limit: 10 })).toBe(1_600_000)
  expect(deadline({ duration_limit: 10, end_time: 1_200_000 })).toBe(1_200_000)
  expect(deadline({ end_time: 9_000_000 })).toBe(9_000_000)
  // The clock itself needs a moment to hand it in.
  const lateness = (endTime: number) => latenessOf(exam({ duration_limit: 10 }), { startTime: 1_000_000, endTime })
  // Five seconds past the deadline of 1,600,000 still count as in time. A full minute is reported
  // whole, without anything taken off for that tolerance.
  expect([1_500_000, 1_605_000, 1_660_000].map(lateness)).toEqual([0, 0, 60_000])
})

test('marks show once all that somebody wrote has one', () => {
  const answers = (...all: object[]) => isMarked({ answers: readAnswers(JSON.stringify(all)) })
  const choice = { q_id: 1, c_id: 'a' }
  // Choices need no examiner, and a text of blanks alone doesn't wait for one either.
  expect([answers(choice), answers(choice, { q_id: 2, text: ' ' })]).toEqual([true, true])
  expect(answers(choice, { q_id: 2, text: 'Dear friend' })).toBe(false)
  // A mark of 0 is a mark. It is the handed-in file without one that holds the result back.
  expect(answers({ q_id: 2, text: 'Dear friend', admin_score: 0 }, { q_id: 3, f_id: 5 })).toBe(false)
  expect(answers({ q_id: 2, text: 'Dear friend', admin_score: 0 }, { q_id: 3, f_id: 5, admin_score: 2 })).toBe(true)
})

test('who gives a question or a choice other words is told how many have answered the old ones', () => {
  const choices = [
    { id: 'a', sortKey: 1, title: 'drinks' },
    { id: 'b', sortKey: 2, title: 'drink' },
  ]
  // The ids go in as numbers and are compared as strings further down, so reading has to turn them
  // into strings.
  const before = exam({ questions: [1, 2, 3].map((id) => ({ id, q_type: 1, title: `She ___ ${id}`, choices })) }).questions
  const answered = (senderId: number, ...ids: number[]) => ({
    senderId,
    answers: readAnswers(JSON.stringify(ids.map((q_id) => ({ q_id, c_id: 'a' })))),
  })
  // The first has tried twice.
  const sheets = [answered(7, 1, 2), answered(7, 1), answered(8, 1), answered(9, 3)]
  const count = (change: (question: ExamQuestion) => ExamQuestion) => countReworded(before, before.map(change), sheets)
  // Three sheets answer question 1, but two of them are from sender 7, and people are counted, not
  // sheets.
  expect(count((question) => (question.id === '1' ? { ...question, title: 'They ___' } : question))).toBe(2)
  // Choice `a` has other words now, and sender 7 is the one person who answered question 2.
  expect(count((question) => (question.id === '2' ? { ...question, choices: [{ ...choices[0]!, title: 'eats' }] } : question))).toBe(1)
  // Another score or a choice taken away is no rewording, even though everybody here had chosen
  // the one that is gone.
  expect(count((question) => ({ ...question, score: 9, choices: choices.slice(1) }))).toBe(0)
})

// Each row holds the stored start and end, the new start and end, the present time, the ending of
// the expected problem's id and, where needed, whether the end was set anew.
test.each([
  ['both are new', [null, null], [80, 100], 50, null],
  ['the start lies behind the stored end', [null, 100], [120, 100], 50, 'errors.startTime'],
  ['the end lies before the start', [null, null], [120, 80], 50, 'errors.endTime'],
  ['both boxes were just ticked', [null, null], [50, 50], 50, 'errors.endTime'],
  ['both move on, the start first', [60, 100], [160, 200], 50, null],
  ['the exam is under way', [10, 100], [60, 100], 50, 'changeStartTime'],
  ['and goes on longer', [10, 100], [10, 150], 50, null],
  ['and shall end earlier', [10, 100], [10, 90], 50, 'decreaseEndTime'],
  ['unless the end was set anew', [10, 100], [10, 90], 50, null, true],
  ['it has no end', [10, null], [20, null], 50, 'changeStartTime'],
  ['it is over', [10, 20], [60, 90], 50, null],
  ['what contradicts itself was stored so', [100, 50], [100, 50], 60, null],
] as const)('the times of an exam are judged as a whole: %s', (...[, [from, to], [startTime, endTime], now, problem, isEndNew]) => {
  const problems = Object.values(timeProblems({ startTime: from, endTime: to }, { startTime, endTime }, isEndNew === true, now))
  // With a problem expected there must be exactly one, and its id must end so. With null the list
  // has to be empty.
  expect(problems.map((id) => id.endsWith(problem ?? '-'))).toEqual(problem ? [true] : [])
})

/**
 * Handed in after 125,000 ms, which the export shows as 2 minutes and 5 seconds. What a test
 * passes in `more` wins over these defaults.
 */
const sheet = (rid: string, status: number, more: Partial<Sheet> = {}): Sheet => ({
  ...{
    rid,
    status,
    senderId: 7,
    startTime: 0,
    endTime: 125_000,
    adminPassed: false,
    info: [],
    hasSignedUp: false,
    answers: [],
    isNew: false,
  },
  ...more,
})

test('sheets are found by their result, by words of the sign-up form and by name', () => {
  const all = [
    sheet('open', 0),
    sheet('sent', 1, { info: [{ tag: 'f1', value: 'Blue team' }] }),
    sheet('passed', 2, { adminPassed: true }),
    sheet('failed', 2),
  ]
  // The key is the sheet object itself, so the same objects have to be handed to `filterSheets`.
  const signUps = new Map(all.map((one) => [one, one.info.map(({ value }) => value)]))
  const found = (filter: ExamResultFilter | null, query = '') =>
    filterSheets(all, filter, query, new Map([[7, 'Pooya']]), signUps).map(({ rid }) => rid)
  expect(found(ExamResultFilter.PASSED)).toEqual(['passed'])
  expect(found(ExamResultFilter.FAILED)).toEqual(['failed'])
  expect(found(ExamResultFilter.CORRECTED)).toEqual(['passed', 'failed'])
  // The sheet with status 0 is still open and so isn't waiting for correction.
  expect(found(ExamResultFilter.UNCORRECTED)).toEqual(['sent'])
  expect(found(null, 'blue')).toEqual(['sent'])
  // All four sheets belong to sender 7 and match the name. The result filter is what leaves one.
  expect(found(ExamResultFilter.PASSED, 'pooya')).toEqual(['passed'])
})

test('the workbook has three columns a question, and a wrong choice shows what was chosen', async () => {
  const definition = exam({
    questions: [choice('x', 2), written],
    info_schema: [
      { tag: 'h', type: 0, title: 'About you' },
      { tag: 'f1', type: 1, title: 'Team' },
      { tag: 'f2', type: 7, title: 'With us since' },
    ],
  })
  const answers: ExamAnswer[] = [{ q_id: 'x', c_id: 'x-a' }]
  const info = [
    { tag: 'f1', value: 'Blue' },
    { tag: 'f2', value: String(new Date(2027, 0, 5, 12).getTime()) },
  ]
  const rows = await sheetRows(definition, [sheet('1', 1, { answers, info })], () => 'Pooya')
  // Six fixed columns, two from the sign-up form, where the heading `h` gets none, and three for
  // each of two questions. Both heading rows must have that length too.
  expect(new Set(rows.map(({ length }) => length))).toEqual(new Set([6 + 2 + 6]))
  // The slice skips row number, name and start time. The question nobody answered fills its three
  // columns with empty cells.
  expect(rows[2]!.slice(3)).toEqual(['۲ دقیقه و ۵ ثانیه', 'ارسال‌شده', 0, 'Blue', '۱۴۰۵/۱۰/۱۵', 'a', 0, '', '', '', ''])

  // A year later the choice is taken away, and there is one more question.
  const [first, ...others] = definition.questions as [ExamQuestion, ExamQuestion]
  // The choice that goes is `x-a`, the very one the sheet has chosen.
  const kept = { ...first, ...withChoices(first, first.choices.slice(1)) }
  // Sort key 200,000 lies after the end at 125,000, so the late question doesn't count for this
  // sheet.
  const questions = [kept, ...others, { ...others[0]!, id: 'late', sort_key: 200_000 }]
  // What nobody has marked isn't failed.
  const unmarked = [...answers, { q_id: 'w', text: 'Because' }]
  const later = await sheetRows({ ...definition, questions }, [sheet('1', 1, { answers: unmarked, info })], () => 'Pooya')
  // The sheet's own most is 2 + 5 = 7 and no longer that of the whole exam, which brings one more
  // column after the score.
  expect(later[2]!.slice(5)).toEqual([0, 7, 'Blue', '۱۴۰۵/۱۰/۱۵', 'a (دیگر در فهرست نیست)', 0, '', 'Because', '', '', '', '', ''])
})

test('two examiners who change an exam at once keep what each has done', async () => {
  let stored = JSON.stringify({ questions: [choice('x', 2)], info_schema: [{ tag: 'f1', type: 1 }], end_time: 5, colour: 'green' })
  // Reading and writing both go to `stored`, so each save meets what the one before it has left.
  applyOperations({
    getGroup: () => ({ ext: { 'meta-schema': stored } }) as unknown as JsGroup,
    bindGroup: () => ({ unbind() {} }),
    bindConnectState: () => ({ unbind() {} }),
    createExtString: (_, value) => value as never,
    addGroupExt: async (_, value) => {
      stored = String(value)
      return null as never
    },
  })
  // All later edits start from this same state, as if the examiners had opened the settings at the
  // same moment.
  const before = readDefinition(stored)
  await saveDefinition(1, [{ from: before, to: { ...before, questions: [...before.questions, choice('y', 1)], endTime: null } }])
  await saveDefinition(1, [
    { from: before, to: { ...before, questions: [{ ...before.questions[0]!, score: 3 }, choice('z', 1)], signUp: [] } },
  ])
  // Of two scores for one question the first stays, and so does an end that was taken away.
  const late = { from: before, to: { ...before, questions: [{ ...before.questions[0]!, score: 4 }], endTime: 9 } }
  await saveDefinition(1, [late])
  // The refused score 4 is told to the person, under the title of its question.
  expect(ToldStore.getState()).toMatch(/\n\nx: ۴\n.*: /)
  const { questions, signUp, endTime } = readDefinition(stored)
  expect(questions.map(({ id, score }) => [id, score]).sort()).toEqual([
    ['x', 3],
    ['y', 1],
    ['z', 1],
  ])
  expect([signUp, endTime, JSON.parse(stored).colour]).toEqual([null, null, 'green'])
})
