import { expect, test } from 'vitest'
import { openingOf, type Question, readSurvey } from './definition'
import { resultOf } from './results'
import { readAnswers, type Sheet, writeAnswers } from './sheets'

const sheet = (answers: object[]) => ({ answers: JSON.stringify(answers) }) as Sheet
const question = (q_type: number, choices: string[] = []) =>
  ({ id: 'q1', q_type, choices: choices.map((id) => ({ id, title: id.toUpperCase() })) }) as unknown as Question
const yesNo = { yes: 'Yes', no: 'No' }

test('answers go into the sheet by question and come back in their order', () => {
  const answers = { q2: { rate: '4.0' }, q1: { text: '' }, q10: { c_id: 'c7' } }
  expect(writeAnswers(answers)).toBe('[{"q_id":"q2","rate":"4.0"},{"q_id":"q1","text":""},{"q_id":"q10","c_id":"c7"}]')
  expect(Object.keys(readAnswers(writeAnswers(answers)))).toEqual(['q2', 'q1', 'q10'])
  expect(readAnswers('[1, {"rate":"3"}]')).toEqual({})
})

test('results count what was answered, also with choices that are gone', () => {
  const sheets = [sheet([{ q_id: 'q1', c_id: 'a' }]), sheet([{ q_id: 'q1', c_id: 'x' }]), sheet([{ q_id: 'q1', c_id: 'a' }]), sheet([])]
  expect(resultOf(question(1, ['a', 'b']), sheets, yesNo)).toMatchObject({
    count: 3,
    bars: [
      { label: 'A', count: 2, percentage: 66.667 },
      { label: 'B', count: 0, percentage: 0 },
      { id: 'x', label: '', count: 1 },
    ],
  })
  const stars = [sheet([{ q_id: 'q1', rate: '5.0' }]), sheet([{ q_id: 'q1', rate: '2.0' }]), sheet([{ q_id: 'q1', rate: '0.0' }])]
  expect(resultOf(question(0), stars, yesNo)).toMatchObject({ count: 2, average: 3.5 })
})

test('a survey that was never saved has no questions, and members may take part', () => {
  expect(readSurvey(undefined)).toEqual({
    ...{ questions: [], start_page: {}, finish_page: {}, duration_limit: 0, submission_limit: 0 },
    ...{ disabled: true, start_time: null, end_time: null },
  })
  expect(openingOf({ start_time: 5, end_time: null }, 4)).toBe('notYet')
  expect(openingOf({ start_time: 5, end_time: null }, 6)).toBe('open')
  expect(openingOf({ start_time: null, end_time: 5 }, 6)).toBe('isOver')
})
