// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { followCopying } from './copying'

// This signal is never aborted, so one listener on `window` serves all cases below.
followCopying(new AbortController().signal)

/**
 * The name on the button is left out by `data-uncopied`; in the result it comes from
 * `data-writer`. Without `pre-wrap`, line breaks and indents would shrink to single spaces.
 */
const message = (writer: string, words: string) =>
  `<div data-writer="${writer}"><button data-uncopied>${writer}</button><p style="white-space: pre-wrap">${words}</p></div>`
const talk = `<div>Today</div>${message('Daniel', 'Agenda:\n  • Tea <img alt="🍵">')}${message('Sara', "I'll help")}<div>Omid joined</div>`
const row = (...cells: string[]) => `<button data-cells>${cells.map((cell) => `<span>${cell}</span>`).join('')}</button>`
const ledger = row('Who', 'What', 'Amount') + row('Sara', '', '<b>1,200</b>') + row('Daniel', 'Tea', '50')

/** Marks from one piece of text to the end of another, and copies. Null where the browser does it. */
function copy(page: string, from: string, to: string): string | null {
  document.body.innerHTML = page
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  const found: Text[] = []
  while (texts.nextNode()) found.push(texts.currentNode as Text)
  const start = found.find(({ data }) => data.includes(from))!
  const end = found.findLast(({ data }) => data.includes(to))!
  // The end offset lies behind the last letter: '  • Te' begins at 8 and 'Te' at 12, so 8 to 14 is
  // marked.
  getSelection()!.setBaseAndExtent(start, start.data.indexOf(from), end, end.data.indexOf(to) + to.length)
  let copied: string | null = null
  // `setData` here ignores the type. On a page with `data-formatted`, the HTML is set second and
  // would replace the text in `copied`.
  const event = Object.assign(new Event('copy', { bubbles: true, cancelable: true }), {
    clipboardData: { setData: (_: string, text: string) => (copied = text) },
  })
  // The handler looks at the target to leave fields alone, so the event starts where the mark does
  // and bubbles up to `window`.
  start.parentElement!.dispatchEvent(event)
  expect(event.defaultPrevented).toBe(copied !== null)
  return copied
}

// In 'rows', 'Who' lies before the mark but its cell still gives a tab, so 'What' stays in its
// column. In 'one row' the row itself is the top node, and the leading tab is trimmed.
test.each([
  ['each message below its writer', talk, 'Today', 'joined', "Today\n\nDaniel:\nAgenda:\n  • Tea 🍵\n\nSara:\nI'll help\n\nOmid joined"],
  ['a part of one message', talk, '  • Te', 'Te', '  • Te'],
  ['rows', ledger, 'What', 'Tea', '\tWhat\tAmount\nSara\t\t1,200\nDaniel\tTea\t'],
  ['one row', ledger, 'Tea', '50', 'Tea\t50'],
  ['what only screen readers say', 'a<span style="clip-path: inset(50%)">unheard</span><i hidden>x</i>b', 'a', 'b', 'ab'],
  ['a face in a text', 'see <button><div><img alt="Ali"></div>@ali</button> there', 'see', 'there', 'see @ali there'],
  ['a list', '<ol><li>one</li><li>two</li></ol>', 'one', 'two', '1. one\n2. two'],
  ['a title without the mark for its direction', '<p>\u200fPDF قرارداد</p>', '\u200fPDF', 'قرارداد', 'PDF قرارداد'],
  ['a field', '<div contenteditable="true">mine</div>', 'mine', 'mine', null],
])('what is marked arrives as text: %s', (_, page, from, to, expected) => {
  // jsdom doesn't know the one, and leaves out what is marked in part.
  Selection.prototype.containsNode = function (node) {
    return this.getRangeAt(0).intersectsNode(node)
  }
  // It is defined anew for every case, which would throw from the second on if it weren't
  // `configurable`.
  Object.defineProperty(HTMLElement.prototype, 'isContentEditable', {
    configurable: true,
    get(this: HTMLElement) {
      return this.closest('[contenteditable]') !== null
    },
  })
  expect(copy(page, from, to)).toBe(expected)
})
