// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { getMessages, loadTexts } from '../../../app/texts'
import { show } from '../../../ui/kit/testing'
import MeetingAgendaModal from './MeetingAgendaModal'

// Only a description is passed in, so the date and the people in the result show the defaults of
// the form. The first attempt has no title: it must bring out the error and leave onSubmit alone.
test('the form hands out what was typed, and nothing without a title', async () => {
  await loadTexts('en')
  const onSubmit = vi.fn()
  show(<MeetingAgendaModal isOpen onClose={() => {}} onSubmit={onSubmit} description="Bring the plans" />, getMessages())
  fireEvent.click(await screen.findByTestId('submit-button'))
  expect(onSubmit).not.toHaveBeenCalled()
  expect(screen.getByText('You should enter an agenda name')).toBeTruthy()

  // With a title the same button hands out all four fields, including those nobody touched.
  fireEvent.change(screen.getByLabelText('Title'), { target: { value: 'Stairs' } })
  fireEvent.click(screen.getByTestId('submit-button'))
  expect(onSubmit).toHaveBeenCalledWith({ title: 'Stairs', description: 'Bring the plans', date: null, people: [] })
})
