// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import '../../kit/testing'
import { act, cleanup, configure, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { applyOperations, type Operations } from '../../../api'
import { conversation, openThread, selectDialogPeer } from '../../../app/chat/conversation'
import { previewSize, smallerSize } from '../../../app/chat/picture'
import type { UiMessage } from '../../../app/messages/message'
import { ModalStore } from '../../../app/modals'
import { userPeer } from '../../../app/peers/peer'
import { getMessages, loadTexts } from '../../../app/texts'
import { show } from '../../kit/testing'
import AttachmentModal from './AttachmentModal'
import { pastedFiles, toItems } from './items'

configure({ asyncUtilTimeout: 10_000 })

const ANNA = userPeer(12)
/**
 * In bytes. `file()` writes one byte per unit of size, so `LIMIT + 1` makes 101 bytes, which the
 * stub below refuses.
 */
const LIMIT = 100
/** What was sent: to whom, its name, its caption and what it answers. */
const sent: string[] = []

/**
 * Replaces the operations that the composer and the dialog call. `more` is spread last, so a test
 * can call this again and override a single stub.
 */
const engine = (more: object = {}) =>
  applyOperations({
    getUid: () => 1,
    getUser: () => null,
    getConversation: () => null,
    // Never settles, so whatever waits for it stays pending during a test.
    onAppReady: () => new Promise(() => {}),
    onConversationClosed: () => {},
    onTyping: () => {},
    // Constant, so that the discussion test can expect '5' among the arguments.
    createRandomId: () => '5',
    loadDraftWithParentId: () => ({ parentId: '', rid: '', draft: '' }),
    loadDraft: () => ({ parentId: '', rid: '', draft: '' }),
    saveDraft: () => {},
    preferencesGetString: () => null,
    prepareFile: async () => {},
    sendFileMessage: (peer: { id: number }, file: File, caption: string, ...rest: unknown[]) => {
      // A result of 1 stands for a refusal, and the file isn't noted in `sent`; 0 means that it
      // went.
      if (file.size > LIMIT) return 1
      // Three parameters are named before `rest`, so index 5 is the ninth argument of the call:
      // the quoted message, or null.
      const quote = rest[5] as { rid: string } | null
      sent.push(`${peer.id} ${file.name} "${caption}"${quote ? ` answers ${quote.rid}` : ''}`)
      return 0
    },
    ...more,
  } as unknown as Partial<Operations>)

beforeAll(() => loadTexts('en'))
beforeEach(() => {
  // Emptied in place, because the stub keeps writing to this same array.
  sent.length = 0
  // jsdom has no object URLs. These are plain assignments, which `restoreAllMocks` doesn't undo.
  URL.createObjectURL = () => 'blob:a'
  URL.revokeObjectURL = () => {}
  vi.spyOn(console, 'error').mockImplementation(() => {})
  engine()
  selectDialogPeer(ANNA)
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

/**
 * Without a type `toItems` makes each of these a document, so no test here that opens the dialog
 * depends on decoding a picture or a video.
 */
const file = (name: string, size = 1) => new File(['x'.repeat(size)], name)
/**
 * Shows the dialog for ANNA, whatever conversation is selected later, and returns the spy that
 * tells whether it asked to be closed.
 */
const open = (files: File[], caption = '') => {
  const onClose = vi.fn()
  const target = { peer: ANNA }
  show(<AttachmentModal isOpen onClose={onClose} target={target} items={toItems(files)} caption={caption} />, getMessages())
  return onClose
}

test('what can not be sent stays with its reason, the rest goes, and only the first is the answer', async () => {
  conversation.openReply({ rid: '77', sender: {}, content: { content: 'text', text: 'a' } } as unknown as UiMessage)
  const onClose = open([file('a.txt'), file('large.txt', LIMIT + 1), file('c.txt')])
  const caption = await screen.findByTestId('attachment-caption')
  fireEvent.change(caption, { target: { value: 'for you' } })
  fireEvent.keyDown(caption, { key: 'Enter' })
  // The second Enter comes while the first sending may still be under way. The exact list expected
  // below would show any file that went twice.
  fireEvent.keyDown(caption, { key: 'Enter' })

  expect((await screen.findByTestId('attachment-failure')).textContent).toContain('larger than allowed')
  // Both files that went carry the caption, but only the first carries the quote.
  await waitFor(() => expect(sent).toEqual(['12 a.txt "for you" answers 77', '12 c.txt "for you"']))
  expect(screen.getAllByTestId('attachment-item').map(({ textContent }) => textContent)).toEqual([expect.stringContaining('large.txt')])
  expect(onClose).not.toHaveBeenCalled()
})

test('the text in the composer goes only when it became the caption', async () => {
  conversation.type('written before')
  const first = open([file('a.txt')])
  fireEvent.click(await screen.findByTestId('attachment-send'))
  await waitFor(() => expect(first).toHaveBeenCalled())
  expect(conversation.compose.getState().text).toBe('written before')
  // The spy doesn't really close the dialog. Left mounted, it would give `findByTestId` two send
  // buttons, and that throws on more than one match.
  cleanup()

  const second = open([file('b.txt')], 'written before')
  fireEvent.click(await screen.findByTestId('attachment-send'))
  await waitFor(() => expect(second).toHaveBeenCalled())
  // The list has grown over both dialogs: the first file went without a caption, as none was
  // handed to its dialog.
  expect(sent).toEqual(['12 a.txt ""', '12 b.txt "written before"'])
  expect(conversation.compose.getState().text).toBe('')
})

test('files go where they were picked, also when another conversation is open by then', async () => {
  const onClose = open([file('a.txt')])
  // Peer 13 is selected before sending, yet the file must reach 12, the target given to the
  // dialog.
  selectDialogPeer(userPeer(13))
  fireEvent.click(await screen.findByTestId('attachment-send'))
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(sent).toEqual(['12 a.txt ""'])
})

test('in a public discussion a file belongs to the item, for all to see', async () => {
  const target = { peer: ANNA, parentId: '900', isPublic: true }
  const thread = openThread(target)
  const onClose = vi.fn()
  const send = vi.fn(() => 0 as const)
  // This `send` replaces the noting stub, so `sent` stays empty here. `createExtBool` returns its
  // arguments as a plain object, which lets the mark be compared by value.
  engine({ sendFileMessage: send, createExtBool: (key: string, value: string) => ({ key, value }) })
  show(<AttachmentModal isOpen onClose={onClose} target={target} items={toItems([file('a.txt')])} />, getMessages())
  fireEvent.click(await screen.findByTestId('attachment-send'))
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  const mark = [{ key: 'is-public', value: 'true' }]
  // The item's id comes fourth and the public mark fifth. The ninth argument is null because
  // nothing is being answered.
  expect(send).toHaveBeenCalledWith(ANNA, expect.any(File), '', '900', mark, expect.any(Function), true, '5', null, null)
  // Closed by hand, since `afterEach` only unmounts components and restores mocks.
  thread.close()
})

test('picked files go only after a question; a caption that was not sent is in the composer afterwards', async () => {
  const onClose = open([file('a.txt')])
  fireEvent.change(await screen.findByTestId('attachment-caption'), { target: { value: 'half a thought' } })
  fireEvent.click(screen.getByTestId('close-modal'))
  await waitFor(() => expect(ModalStore.getState().confirm?.isOpen).toBe(true))
  expect(onClose).not.toHaveBeenCalled()
  // Called straight from the store instead of by a click, so `act` is needed to have React apply
  // the updates it causes.
  act(() => ModalStore.getState().confirm!.onConfirm())
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(conversation.compose.getState().text).toBe('half a thought')
})

// The last column is the number of files expected. A picture beside plain text counts, unless
// there is HTML too; 30,000 characters exceed the 20,000 allowed as text and become one file.
test.each([
  ['a picture', { files: ['image/png'] }, 1],
  ['a file from the desktop, which comes with its name', { plain: 'a.png', files: ['image/png'] }, 1],
  ['cells of a table, which come with their picture', { plain: '1\t2', html: '<table></table>', files: ['image/png'] }, 0],
  ['a text', { plain: 'a', files: [] as string[] }, 0],
  ['a text that would make many messages', { plain: 'a'.repeat(30_000), files: [] as string[] }, 1],
])('pasting %s', (_, data: { plain?: string; html?: string; files: string[] }, count) => {
  // Has just the two members that `pastedFiles` reads, hence the cast.
  const given = {
    getData: (type: string) => (type === 'text/html' ? data.html : data.plain) ?? '',
    items: data.files.map((type) => ({ kind: 'file', type, getAsFile: () => new File([''], 'a', { type }) })),
  }
  expect(pastedFiles(given as unknown as DataTransfer)).toHaveLength(count)
})

// The longer side shrinks to 1280: 4000 by 3000 is scaled by 0.32 to 1280 by 960, and 426.67 is
// cut to 426. For very long pictures the shorter side stays at 426 instead: 1080 by 20,000 would
// otherwise be only 69 wide, so it becomes 426 by 7888.
test.each([
  [4000, 3000, 1280, 960],
  [1000, 3000, 426, 1280],
  // A whole page, and a panorama.
  [1080, 20_000, 426, 7888],
  [16_000, 1000, 6816, 426],
])('a photo of %i by %i is sent in a size in which one still sees something', (width, height, w, h) => {
  expect(smallerSize({ width, height })).toEqual({ width: w, height: h })
})

// The longer side is at most 90, and 50.625 becomes 51, not 50. What is already smaller, such as
// 60 by 40, isn't enlarged.
test.each([
  [1920, 1080, 90, 51],
  [1080, 1920, 51, 90],
  [60, 40, 60, 40],
])('the preview of a %i by %i video', (width, height, w, h) => {
  expect(previewSize({ width, height })).toEqual({ w, h })
})
