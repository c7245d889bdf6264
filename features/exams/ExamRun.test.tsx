// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { fireEvent, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { groupPeer } from '../../app/peers/peer'
import { show } from '../../ui/kit/testing'
import { readDefinition } from './definition'
import { ExamRun } from './ExamRun'
import { type ExamAnswer, ExamAnswerState, type Sheet, updateExamSubmission } from './sheets'

// Only the function that sends is replaced, by one that succeeds at once. The rest of the module
// stays real, so the component works with the true states and rules.
vi.mock('./sheets', async (original) => ({ ...(await original<object>()), updateExamSubmission: vi.fn(async () => {}) }))

test('an exam that goes on on two devices keeps the answers of both, and ends on both', async () => {
  const questions = ['one', 'two'].map((id, at) => ({ id, q_type: 0, title: id, score: 1, choices: [], correct_ids: [], sort_key: at }))
  const definition = readDefinition(JSON.stringify({ questions }))
  // Renders the same attempt with other answers or another status, so that a rerender plays the
  // part of news from the other device.
  const run = (answers: readonly ExamAnswer[], status: number = ExamAnswerState.ANSWERING) => {
    const sheet: Sheet = {
      rid: '7',
      senderId: 1,
      startTime: Date.now(),
      endTime: null,
      status,
      adminPassed: false,
      info: [],
      answers,
      isNew: false,
    }
    return <ExamRun peer={groupPeer(5)} definition={definition} rid="7" sheet={sheet} isEnding={false} />
  }
  // Looked up afresh on each call, as the input may be another element after a change of page.
  const field = () => screen.getByTestId<HTMLInputElement>('exam-answer')

  vi.spyOn(console, 'error').mockImplementation(() => {}) // texts that are missing here
  const { rerender } = show(run([]))
  fireEvent.click(screen.getByTestId('exam-start-button'))
  fireEvent.change(field(), { target: { value: 'written here' } })
  rerender(run([{ q_id: 'two', text: 'written there' }]))
  fireEvent.click(screen.getByTestId('form-submitButton'))
  const both = [
    { q_id: 'two', text: 'written there' },
    { q_id: 'one', text: 'written here' },
  ]
  // The local answer is added behind the one that arrived meanwhile, and the base holds just the
  // foreign one.
  await waitFor(() => expect(updateExamSubmission).toHaveBeenCalledWith(groupPeer(5), '7', { answers: both }, [both[0]]))
  // The second question opens with the text that came from the other device.
  await waitFor(() => expect(field().value).toBe('written there'))

  // Now that the sheet has it, what the other device makes of it counts.
  rerender(run(both))
  fireEvent.click(screen.getByText('button.previous'))
  await waitFor(() => expect(field().value).toBe('written here'))
  // Nothing new to send.
  expect(updateExamSubmission).toHaveBeenCalledTimes(1)
  rerender(run([both[0]!, { q_id: 'one', text: 'corrected there' }]))
  await waitFor(() => expect(field().value).toBe('corrected there'))
  // Once the sheet is handed in, its status decides the page, although the start button was
  // pressed here.
  rerender(run(both, ExamAnswerState.ANSWERED))
  await waitFor(() => expect(screen.queryByTestId('exam-answer')).toBeNull())
})
