// @vitest-environment jsdom
import { renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { ToldStore } from '../../app/refusals'
import { loadTexts } from '../../app/texts'
import { useGoneQuestions } from './attempt'

test('what was written to a question that is deleted meanwhile can still be read', async () => {
  await loadTexts('en')
  const [why, how] = ['Why?', 'How?'].map((title, at) => ({ id: `q${at}`, title, choices: [] }))
  const answers = [
    { q_id: 'q0', text: 'The wind' },
    { q_id: 'q1', text: 'By hand' },
  ]
  const { rerender } = renderHook(({ questions }) => useGoneQuestions(questions, answers), { initialProps: { questions: [why!, how!] } })
  expect(ToldStore.getState()).toBe('')
  rerender({ questions: [how!] })
  expect(ToldStore.getState()).toMatch(/Why\? The wind$/)
  expect(ToldStore.getState()).not.toContain('By hand')
})
