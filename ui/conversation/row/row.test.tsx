// @vitest-environment jsdom

import { fireEvent } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { applyOperations, type JsGroup, type Operations } from '../../../api'
import type { UiContent } from '../../../app/messages/content'
import type { UiMessage, UiQuote } from '../../../app/messages/message'
import { ModalStore } from '../../../app/modals'
import { getMessages, setTexts } from '../../../app/texts'
import texts from '../../../app/texts/en.json'
import { show } from '../../kit/testing'
import { MessageItem, type MessageItemProps, type RowActions } from './MessageItem'

// jsdom brings no IntersectionObserver, so a class with empty methods fills the gap; `??=` leaves
// an existing one in place. It reports nothing, so code that waits for an element to come into
// sight doesn't go on in these tests.
globalThis.IntersectionObserver ??= class {
  observe() {}
  disconnect() {}
} as unknown as typeof IntersectionObserver

/**
 * The cast hides gaps from the compiler: an action missing from this list would be undefined when
 * a row calls it.
 */
const actions = Object.fromEntries(
  ['select', 'openMenu', 'showQuoted', 'reply', 'forward', 'openUser', 'react', 'sendCommand'].map((name) => [name, vi.fn()]),
) as unknown as RowActions

beforeEach(() => {
  localStorage.setItem('prefs_language', 'en')
  setTexts(texts, 'en')
  // The mocks in `actions` are shared by the tests, and the exact call counts below hold only
  // because earlier calls are forgotten here.
  vi.clearAllMocks()
  const bindUser = () => ({ unbind() {} })
  // The reader has uid 1 and the sender below id 2, so messages count as somebody else's. Nobody
  // can be looked up by default; the test about bots puts its own `getUser` in place.
  applyOperations({ getUid: () => 1, getGroup: () => null, getUser: () => null, bindUser } as unknown as Partial<Operations>)
})

/**
 * The title carries markup on purpose: put into the page as HTML it would become an element that
 * the check on `innerHTML` below finds.
 */
const sender = {
  peer: { type: 'user', id: 2, key: 'u2' },
  title: '<img src=x>Ali',
  avatar: null,
  placeholder: 'blue',
} as UiMessage['sender']
const file = {
  fileReference: { fileId: '1', accessHash: '2', fileName: 'a', fileSize: 3 },
  fileName: 'plan.pdf',
  fileExtension: 'pdf',
  fileSizeText: '3 KB',
  fileUrl: 'https://files.test/1',
  isUploading: false,
  caption: null,
}
const picture = { w: 300, h: 200, preview: '', previewW: 0, previewH: 0 }

/**
 * `message` overrides the defaults of the message and `props` those of the element. The state
 * stands in both, so a test about sending has to give it twice.
 */
const draw = (content: UiContent, message: Partial<UiMessage> = {}, props: Partial<MessageItemProps> = {}) => {
  const whole = {
    rid: '5',
    content,
    sender,
    isOut: false,
    fullDate: new Date(0),
    date: '10:00',
    updateDate: null,
    updatedBy: null,
    quote: null,
    reactions: [],
    ext: null,
    views: 0,
    state: 'unknown',
    ...message,
  }
  return show(
    <MemoryRouter>
      <MessageItem
        message={whole as UiMessage}
        state="sent"
        group={{ name: 'Office', type: 'group' } as JsGroup}
        isThread={false}
        isCompact={false}
        isSelected={false}
        isSelecting={false}
        isMarked={false}
        actions={actions}
        {...props}
      />
    </MemoryRouter>,
    getMessages(),
  ).container
}

describe('a message shows as what it is', () => {
  // Some rows pin down units and order. A voice lasts 65_000 milliseconds and reads 1:05, while a
  // video's 5 are seconds and read 0:05. The time track spans 34200000 ms, which is 9.5 hours,
  // less 30 minutes, hence 09:00. The voucher's amounts come out as 9,000 before 50,000 though
  // given the other way round. A long post without a summary shows its link instead.
  test.each<[UiContent, string]>([
    [{ content: 'text', text: 'hello *you*' }, 'hello you'],
    [{ content: 'service', text: 'Ali joined' }, 'Ali joined'],
    [{ content: 'servicegroupact', text: '', before: '{"a":1}', after: 'no item', who: 2, where: 0 }, 'New act is done'],
    [{ content: 'document', ...file }, 'plan.pdf'],
    [{ content: 'voice', ...file, duration: 65_000 }, '1:05'],
    [{ content: 'video', ...file, ...picture, duration: 5 }, '0:05'],
    [{ content: 'photo', ...file, ...picture, caption: { content: 'text', text: 'the yard' } }, 'the yard'],
    [{ content: 'contact', name: '', photo64: null, phones: [], emails: [] }, 'No name'],
    [{ content: 'user', uid: 3, completeName: 'Sara', photo64: null }, 'Sara'],
    [{ content: 'location', latitude: 35.7, longitude: 51.4, street: null, place: null }, '35.70000, 51.40000'],
    [
      {
        content: 'longpost',
        title: 'News',
        body: '<script>',
        source: 'x',
        sourceLink: 'javascript:alert(1)',
        summary: 'Short',
        imageMap: null,
      },
      'Short',
    ],
    [
      { content: 'longpost', title: 'News', body: '', source: null, sourceLink: 'https://kaj.ir/news', summary: null, imageMap: null },
      'https://kaj.ir/news',
    ],
    [{ content: 'json', dataType: 'task', data: { _title: 'Paint the wall' } }, 'Paint the wall'],
    [{ content: 'json', dataType: 'transaction', data: { type: 'IN', amount: '1500000', title: 'rent' } }, '1,500,000\u00a0Toman'],
    [{ content: 'json', dataType: 'time_track', data: { start_date: 0, end_date: '34200000', miscellaneous_duration: 30 } }, '09:00'],
    [{ content: 'json', dataType: 'voucher', data: { name: 'Tea', amounts: ['50000', '9000'], currency: 365 } }, '9,000 / 50,000'],
    [{ content: 'json', dataType: 'of a later version', data: {} }, 'not supported'],
    [{ content: 'unsupported' }, 'not supported'],
    [{ content: 'kind of tomorrow' } as never, 'not supported'],
  ])('%j', (content, expected) => {
    const row = draw(content)
    expect(row.textContent).toContain(expected)
    // Escaped text reads `&lt;img` in `innerHTML` and passes, so the first and last patterns match
    // real elements only. "javascript:" has no such escape: that address may not appear at all,
    // not even as text.
    expect(row.innerHTML).not.toMatch(/<img src="?x|javascript:|<script/)
  })
})

test('quotes: an answer leads to its message, a deleted one says so, a forward names its source', () => {
  const quote: UiQuote = {
    content: { content: 'text', text: 'the question' },
    isForward: false,
    isRemoved: false,
    peer: null,
    rid: '3',
    sender,
    senderName: '',
  }
  const answer = draw({ content: 'text', text: 'yes' }, { quote })
  fireEvent.click(answer.querySelector('[data-testid=quote]')!)
  expect(actions.showQuoted).toHaveBeenCalledTimes(1)

  const removed = draw({ content: 'text', text: 'yes' }, { quote: { ...quote, content: null, isRemoved: true, sender: null } })
  // `toBe` instead of `toContain`: nothing else, such as a sender's name, may stand in the quote
  // of a deleted message.
  expect(removed.querySelector('[data-testid=quote]')!.textContent).toBe('deleted')

  // A forward may come without a sender that can be opened; then `senderName` alone has to name
  // the source.
  const forward = draw(
    { content: 'text', text: 'yes' },
    { quote: { ...quote, content: null, isForward: true, sender: null, senderName: 'Old friend' } },
  )
  expect(forward.querySelector('[data-testid=forwarded-from]')!.textContent).toBe('From Old friend')
})

test('while messages are selected, a press anywhere in a message selects; a "send:" link of a bot sends otherwise', async () => {
  const isBot = vi.fn(() => true)
  // `isBot()` runs anew on each `getUser` call, so changing what the mock returns further down is
  // enough to turn the same sender into an ordinary user.
  applyOperations({ getUser: () => ({ isBot: isBot() }) } as unknown as Partial<Operations>)
  const content: UiContent = { content: 'text', text: '[Start](send:/start)' }
  const press = (row: Element) => fireEvent.click(row.querySelector('[data-link]')!)
  press(draw(content))
  expect(actions.sendCommand).toHaveBeenCalledWith('/start')
  // The link's own click handler stops the event from bubbling, so the row has to catch this press
  // before it reaches the link. The count of `sendCommand` stays at the 1 from the press before.
  press(draw(content, {}, { isSelecting: true }))
  expect(actions.sendCommand).toHaveBeenCalledTimes(1)
  expect(actions.select).toHaveBeenCalledTimes(1)

  // Anybody else could put words into the reader's mouth.
  isBot.mockReturnValue(false)
  press(draw({ content: 'text', text: '[Photos](send:I resign)' }))
  expect(actions.sendCommand).toHaveBeenCalledTimes(1)
  // From a sender who is no bot nothing is sent yet: a question waits in the store, and it carries
  // the exact words that would go out, so the reader sees them before agreeing.
  const { confirm } = ModalStore.getState()
  expect(confirm?.textID).toMatchObject({ values: { text: 'I resign' } })
  confirm!.onConfirm()
  // Sending follows the confirmation asynchronously, hence the wait. The last call was "/start"
  // until then, so an early look would fail.
  await vi.waitFor(() => expect(actions.sendCommand).toHaveBeenLastCalledWith('I resign'))
})

test('a file that could not be sent says so, and is no longer shown as on its way', () => {
  // `isUploading` stays true in both draws below, so only the state can make the difference:
  // "pending" offers to stop the upload, "error" doesn't, whatever the content still claims.
  const content: UiContent = { content: 'document', ...file, fileUrl: '', isUploading: true }
  const stop = (row: Element) => row.querySelector('[data-testid=stop-upload]')
  expect(stop(draw(content, { isOut: true, state: 'pending' }, { state: 'pending' }))).not.toBeNull()
  const failed = draw(content, { isOut: true, state: 'error' }, { state: 'error' })
  expect(stop(failed)).toBeNull()
  expect(failed.textContent).toContain('Not sent')
})
