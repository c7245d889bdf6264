// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { dismissNotice, NoticeStore } from '../../../app/notices'
import { getMessages, loadTexts } from '../../../app/texts'
import { show } from '../../kit/testing'
import type { Recording, Voice } from './recording'
import { VoiceRecorder } from './VoiceRecorder'

/**
 * The tests check for this very object with toBe, so a copy made on the way would fail them.
 */
const voice: Voice = { file: new File(['a'], 'voice.opus'), duration: 2 }
const recording = { finish: vi.fn(async (): Promise<Voice | null> => voice), cancel: vi.fn() } satisfies Recording
/**
 * Each call of the mocked startRecording sets both anew, so they belong to the latest press. A
 * test decides with them when the microphone opens or is refused.
 */
let isReady: (recording: Recording) => void
let isRefused: (error: Error) => void

vi.mock('./recording', () => ({
  canRecord: () => true,
  hasMicrophone: async () => true,
  startRecording: () =>
    new Promise((resolve, reject) => {
      isReady = resolve
      isRefused = reject
    }),
}))

const onFinish = vi.fn()
const told = () => NoticeStore.getState().map(({ textId }) => textId)

beforeAll(() => loadTexts('en'))
// Clearing forgets the calls but keeps what finish returns. The notices live in a store that
// outlasts a test, so they are dismissed one by one.
beforeEach(() => {
  vi.clearAllMocks()
  for (const { id } of NoticeStore.getState()) dismissNotice(id)
})
afterEach(cleanup)

const open = () => show(<VoiceRecorder isRecording={false} onSeconds={() => {}} onFinish={onFinish} />, getMessages())
/**
 * Counts on across the tests: the first press is at 100, the next at 200.
 */
let place = 0
const press = () => {
  const shown = open()
  // Each by itself: two at one place would be a double press.
  fireEvent.pointerDown(screen.getByTestId('voice-recorder'), { button: 0, clientX: (place += 100) })
  return shown
}

test.each(['pointerUp', 'pointerCancel', 'blur'] as const)('%s anywhere ends the recording and hands it over', async (end) => {
  press()
  // Inside act, what the component does once the promise resolves is done before the next line
  // looks.
  await act(async () => isReady(recording))
  expect(recording.finish).not.toHaveBeenCalled()
  await act(async () => void fireEvent[end](window))
  expect(onFinish).toHaveBeenCalledOnce()
  // onFinish is handed a promise of the voice, not the voice itself.
  await expect(onFinish.mock.lastCall![0]).resolves.toBe(voice)
})

test('a release before the microphone is there leaves it closed', async () => {
  press()
  // The promise of startRecording is still pending here, so the recording arrives when nobody
  // holds the button any more.
  fireEvent.pointerUp(window)
  await act(async () => isReady(recording))
  expect(recording.cancel).toHaveBeenCalledOnce()
  expect(onFinish).not.toHaveBeenCalled()
  expect(screen.getByTestId('voice-hint').textContent).toBe(getMessages()['voice.hold'])
})

test('what was said until the conversation closed is kept', async () => {
  const { unmount } = press()
  await act(async () => isReady(recording))
  // No release is fired: unmounting alone has to finish the recording.
  unmount()
  await waitFor(() => expect(onFinish).toHaveBeenCalledOnce())
  await expect(onFinish.mock.lastCall![0]).resolves.toBe(voice)
})

test('who refuses the microphone is told, and can try again', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  press()
  await act(async () => isRefused(new Error('Not allowed')))
  await waitFor(() => expect(told()).toEqual(['voice.noMicrophone']))
  fireEvent.pointerUp(window)
  fireEvent.pointerDown(screen.getByTestId('voice-recorder'), { button: 0 })
  // The second press has called startRecording again, so this resolves a new promise and not the
  // refused one.
  await act(async () => isReady(recording))
  await act(async () => void fireEvent.pointerUp(window))
  expect(onFinish).toHaveBeenCalledOnce()
})

test('the second press on "Send" meets the microphone in its place, and records nothing', async () => {
  open()
  // Neither press names coordinates, so both fall on one place and the second counts as a double
  // press. The hint stays empty, where a short single press would show voice.hold.
  for (const button of [document.body, screen.getByTestId('voice-recorder')]) {
    fireEvent.pointerDown(button, { button: 0 })
    fireEvent.pointerUp(window)
  }
  expect(screen.getByTestId('voice-hint').textContent).toBe('')
})
