// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { fireEvent, screen, waitFor } from '@testing-library/react'
import { beforeAll, expect, test } from 'vitest'
import { applyOperations, type JsDialog, type Operations } from '../../../api'
import { setConversations } from '../../../app/chat/dialogs'
import { MessagesDB } from '../../../app/messages/database'
import { type MessageRow, toUiMessage } from '../../../app/messages/message'
import { userPeer } from '../../../app/peers/peer'
import { loadTexts } from '../../../app/texts'
import en from '../../../app/texts/en.json'
import { show } from '../../kit/testing'
import ForwardModal from './ForwardModal'

const DANIEL = userPeer(2)
/**
 * Collects the texts handed to `forwardMessage`, in the order of the calls.
 */
const sent: string[] = []

/**
 * The `rid` serves as the date too, so messages 1, 2 and 3 are also in order of time.
 */
const row = (rid: string, text: string): MessageRow =>
  ({ rid, peer: DANIEL, senderUid: 2, date: Number(rid), state: 'sent', message: { header: 1, text } }) as unknown as MessageRow

beforeAll(async () => {
  await loadTexts('en')
  const person = { id: 3, completeName: 'Maryam', isBlocked: false, isDeleted: false }
  applyOperations({
    getUid: () => 1,
    getUser: () => person,
    getGroup: () => null,
    forwardMessage: (_: unknown, { text }: { text: string }) => void sent.push(text),
  } as unknown as Partial<Operations>)
  // The only conversation on offer, so Maryam is the one recipient that can be clicked.
  setConversations([
    { type: 'other', counter: 0, isNotificationsEnabled: true, peer: { peer: userPeer(3), title: 'Maryam' } },
  ] as unknown as JsDialog[])
})

test('what its writer corrects or deletes while recipients are chosen goes on corrected, or not at all', async () => {
  const messages = MessagesDB(DANIEL.key)
  // The dialog is opened with these copies, but the database is changed afterwards. "at six" can
  // therefore reach `sent` only if the dialog reads the messages again when sending.
  const rows = [row('1', 'at five'), row('2', 'my password'), row('3', 'thanks')]
  await messages.addMessages(rows)
  show(
    <ForwardModal isOpen onClose={() => {}} selectedMessages={rows.map((one) => ({ peer: DANIEL, message: toUiMessage(one) }))} />,
    en.messages,
  )
  fireEvent.click(screen.getByText('Maryam'))
  // The same `rid` as the first row, so this stands for a correction and not for a fourth message.
  await messages.addMessages([row('1', 'at six')])
  await messages.deleteMessages(['2'])
  fireEvent.click(screen.getByTestId('recipients-send'))
  // Sending goes on after the click, so the check is repeated until it holds. The exact list also
  // proves that the deleted text was left out.
  await waitFor(() => expect(sent).toEqual(['at six', 'thanks']))
})
