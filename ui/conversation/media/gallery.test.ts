import { expect, test } from 'vitest'
import { applyOperations, type Operations } from '../../../api'
import type { UiMessage } from '../../../app/messages/message'
import { ModalStore } from '../../../app/modals'
import type { MediaContent } from './album-items'
import { openGallery } from './gallery'

const photo = (fileId: string) =>
  ({ content: 'photo', fileReference: { fileId, accessHash: '1' }, fileUrl: '', caption: null }) as MediaContent
const message = (rid: string, content: unknown, parentId: string | null = null) => ({ rid, content, parentId }) as UiMessage

test('the viewer pages through photos and albums in their order, and begins with the very picture that was pressed', () => {
  applyOperations({
    // Stands for a stored content: its name is the file's id.
    contentFromBase64: (text: string) => (text === 'broken' ? null : photo(text)),
  } as unknown as Partial<Operations>)
  // The keys order the album by number: 9 before 10, so '20' comes before '30'. The broken entry
  // yields null and drops out.
  const album = message('2', { content: 'json', dataType: 'album', data: { album: { album_items: { 10: '30', 9: '20', 1: 'broken' } } } })
  const again = message('3', photo('20'))
  // The last photo belongs to a discussion with parent '77', so it stays out of the conversation's
  // pages.
  const messages = [message('1', photo('10')), album, message('4', { content: 'text', text: 'hi' }), again, message('5', photo('50'), '77')]
  const chat = { messages: { getState: () => ({ messages }) }, target: () => ({ peer: { key: 'u2' } }) } as never
  const opened = () => ModalStore.getState().mediaViewer!

  // No picture has an address yet, so only message and file tell them apart.
  openGallery(chat, photo('20'), again)
  expect(opened().items.map((item) => item.media.fileReference.fileId)).toEqual(['10', '20', '30', '20'])
  // File '20' is also at index 1, in the album; only the message's `rid` leads to 3.
  expect(opened().at).toBe(3)
  openGallery(chat, photo('30'), album)
  expect(opened().at).toBe(2)
  openGallery(chat, photo('50'), messages[4])
  // Its discussion holds no other picture.
  expect(opened().items).toHaveLength(1)
})
