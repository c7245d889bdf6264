// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { applyOperations } from '../../../api'
import type { UiMessage } from '../../../app/messages/message'
import { groupPeer, type UiPeer, userPeer } from '../../../app/peers/peer'
import en from '../../../app/texts/en.json'
import { show } from '../../kit/testing'
import DeleteMessageModal from './DeleteMessageModal'
import DeleteMultipleMessagesModal from './DeleteMultipleMessagesModal'

const ME = 1
// Takes down what a test drew; otherwise the next `getByText` could find the same words in two
// dialogs and throw.
afterEach(cleanup)
/**
 * Shared by the tests, so each one that reads it empties it first.
 */
const deleted: unknown[][] = []
applyOperations({ getUid: () => ME, getGroup: () => null, deleteMessage: (...args) => void deleted.push(args) })

/**
 * Only the fields these tests need, hence the cast. With `hoursAgo` at 23 the message is still
 * within a day, at 25 it no longer is.
 */
const message = (sender: number, hoursAgo = 0): UiMessage =>
  ({
    rid: '9',
    content: { content: 'text', text: 'It rains' },
    sender: { peer: userPeer(sender) },
    fullDate: new Date(Date.now() - hoursAgo * 3_600_000),
  }) as UiMessage

// Each row gives the conversation, the sender's id, the note expected below the question, and
// whether deleting for both sides is on offer. Only the first row has that offer: an own message
// to somebody else.
test.each<[string, UiPeer, number, keyof typeof en.messages, boolean?]>([
  ['own to somebody', userPeer(2), ME, 'modals.deleteMessage.justForYou', true],
  ['own to oneself', userPeer(ME), ME, 'modals.deleteMessage.justForYou'],
  ['own in a group', groupPeer(2), ME, 'modals.deleteMessage.informForAll'],
  ["somebody's in a group", groupPeer(2), 3, 'modals.deleteMessage.informForAll'],
  ["somebody's", userPeer(2), 2, 'modals.deleteMessage.justForYou'],
])('%s: whom deleting concerns', (_, peer, sender, note, canBeForBoth = false) => {
  deleted.length = 0
  show(<DeleteMessageModal isOpen onClose={() => {}} peer={peer} message={message(sender)} />, en.messages)
  expect(screen.getByText('It rains')).toBeTruthy()
  const line = screen.getByText(en.messages[note])
  if (canBeForBoth) fireEvent.click(screen.getByTestId('delete-for-both'))
  // Ticking the box hides the note by a class and leaves it in the document, so the element found
  // before the click can still be checked.
  expect(line.classList.contains('invisible')).toBe(canBeForBoth)
  fireEvent.click(screen.getByTestId('delete-message-confirm'))
  expect(deleted).toEqual([[peer, '9', canBeForBoth]])
})

test('several messages can be taken back from both sides for a day', () => {
  const several = (...messages: UiMessage[]) => {
    const { unmount } = show(
      <DeleteMultipleMessagesModal isOpen onClose={() => {}} messages={messages.map((one) => ({ peer: userPeer(2), message: one }))} />,
      en.messages,
    )
    const isOffered = screen.queryByTestId('delete-for-both') !== null
    unmount()
    return isOffered
  }
  expect(several(message(ME), message(ME, 23))).toBe(true)
  // One message past the day is enough to withdraw the offer for the whole selection, and so is
  // one written by somebody else, as the next line shows.
  expect(several(message(ME), message(ME, 25))).toBe(false)
  expect(several(message(ME), message(2))).toBe(false)
})

test('of a selection in a group only what one may delete goes, and the question says so', () => {
  deleted.length = 0
  const peer = groupPeer(2)
  // The index becomes the `rid`, which gives '0' to the own message and '1' and '2' to those of
  // others. Only '0' may reach `deleteMessage`.
  const messages = [message(ME), message(3), message(4)].map((one, index) => ({ peer, message: { ...one, rid: String(index) } }))
  show(<DeleteMultipleMessagesModal isOpen onClose={() => {}} messages={messages} />, en.messages)
  // The pattern leaves both numbers open, however they are written.
  expect(screen.getByText(/^Only .+ of the .+ selected messages/)).toBeTruthy()
  fireEvent.click(screen.getByTestId('delete-message-confirm'))
  expect(deleted).toEqual([[peer, '0', false]])
})
