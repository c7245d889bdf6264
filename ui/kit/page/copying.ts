import { asWritten } from '../../../api/direction'

/** What one person said, or what stands between. */
interface Turn {
  writer?: string | undefined
  words: string
}

/** Several turns as one text, each message below the name of its writer. */
export function inTurns(turns: readonly Turn[]): string {
  const said = turns.filter(({ words }) => words !== '')
  const isTalk = said.filter(({ writer }) => writer).length > 1
  return said.map(({ writer, words }) => (isTalk && writer ? `${writer}:\n${words}` : words)).join('\n\n')
}

// Two signs that nobody can write: where a line ends without a break of its own, and where a message begins and ends.
const LINE = '\uffff'
const TURN = '\ufffe'

const settled = (text: string) => text.replace(/^\uffff+|\uffff+$/g, '').replace(/\n?\uffff+/g, '\n')

const EMOJI = /\p{Extended_Pictographic}|\p{Regional_Indicator}|\u20e3/u
/** Emoji are pictures here. */
const emojiIn = ({ alt }: HTMLImageElement): string => (EMOJI.test(alt) ? alt : '')

/** Who reads the name of a writer once more, or what somebody else said, takes it for his words. */
const UNCOPIED = 'textarea, select, noscript, [data-uncopied]'

/** The last is what only screen readers say. */
const isHidden = ({ display, visibility, opacity, clipPath }: CSSStyleDeclaration): boolean =>
  display === 'none' || visibility === 'hidden' || opacity === '0' || clipPath === 'inset(50%)'

function listMark(item: HTMLElement, { display, listStyleType }: CSSStyleDeclaration): string {
  if (display !== 'list-item' || listStyleType === 'none') return ''
  return listStyleType === 'decimal' ? `${[...item.parentElement!.children].indexOf(item) + 1}. ` : '• '
}

/** Firefox has one for each piece between what can't be marked. */
const rangesOf = (selection: Selection) => Array.from({ length: selection.rangeCount }, (_, index) => selection.getRangeAt(index))

/** The smallest piece of the page that holds all of them. */
function around(ranges: readonly Range[]): Node {
  let node = ranges[0]!.commonAncestorContainer
  while (!node.contains(ranges.at(-1)!.endContainer)) node = node.parentNode!
  return node
}

/** What is marked, as its readers see it: lines apart, cells of a row apart, and each message below its writer. */
function markedText(selection: Selection): string {
  const ranges = rangesOf(selection)
  const top = around(ranges)
  const starts = new Map(ranges.map(({ startContainer, startOffset }) => [startContainer, startOffset]))
  const ends = new Map(ranges.map(({ endContainer, endOffset }) => [endContainer, endOffset]))
  const writers: string[] = []

  // Times and buttons can't be marked, though a marked piece reaches over them.
  const read = (node: Node, isIn = true): string => {
    if (!selection.containsNode(node, true)) return ''
    if (node instanceof Text) {
      if (!isIn) return ''
      const words = asWritten(node.data.slice(starts.get(node) ?? 0, ends.get(node)))
      return getComputedStyle(node.parentElement!).whiteSpace.startsWith('pre') ? words : words.replace(/[ \t\r\n]+/g, ' ')
    }
    if (!(node instanceof HTMLElement) || node.matches(UNCOPIED)) return ''
    if (node instanceof HTMLBRElement) return '\n'
    if (node instanceof HTMLImageElement) return isIn ? emojiIn(node) : ''
    const style = getComputedStyle(node)
    if (isHidden(style)) return ''
    const isMarked = style.webkitUserSelect === 'auto' ? isIn : style.webkitUserSelect !== 'none'
    // It may stand for a word, such as the arrow of an expense.
    if (node.role === 'img') return isMarked && node.ariaLabel ? `${node.ariaLabel} ` : ''
    const parts = [...node.childNodes].map((child) => read(child, isMarked))
    if ('cells' in node.dataset || style.display === 'table-row') {
      const cells = parts.map((cell) => cell.replace(/[\s\uffff]+/g, ' ').trim()).join('\t')
      // Below others, each cell stays in its column.
      return LINE + (node === top ? cells.trim() : cells) + LINE
    }
    const words = parts.join('')
    // Such as the face before a name that stands in a text.
    if (!words) return ''
    if (node.dataset.writer !== undefined) {
      if (!settled(words)) return ''
      writers.push(node.dataset.writer)
      return TURN + words + TURN
    }
    return /^(inline|contents)/.test(style.display) ? words : LINE + listMark(node, style) + words + LINE
  }

  return inTurns(
    read(top)
      .split(TURN)
      .map((words, index) => ({ words: settled(words), writer: index % 2 === 1 ? writers[(index - 1) / 2] : undefined })),
  )
}

/** The same where it is worth keeping how a text is laid out: headings and lists, but no colours and no pictures. */
function formatted(ranges: readonly Range[]): string {
  const copied = document.createElement('div')
  copied.append(...ranges.map((range) => range.cloneContents()))
  for (const element of copied.querySelectorAll<HTMLElement>('*')) {
    if (element.matches('svg, .select-none')) element.remove()
    else if (element instanceof HTMLImageElement) element.replaceWith(emojiIn(element))
    else for (const name of element.getAttributeNames()) if (name !== 'href' && name !== 'dir') element.removeAttribute(name)
  }
  return copied.innerHTML
}

/**
 * Browsers copy marked pieces of the page with all that is drawn there: bubbles, icons, the colours of the night. What is worth having is the
 * text. Fields copy by themselves.
 */
export function followCopying(signal: AbortSignal): void {
  const copy = (event: ClipboardEvent) => {
    const { target, clipboardData } = event
    const selection = getSelection()
    if (event.defaultPrevented || !clipboardData || !selection || selection.isCollapsed) return
    if (target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))) return
    const text = markedText(selection)
    if (!text) return
    clipboardData.setData('text/plain', text)
    const ranges = rangesOf(selection)
    const top = around(ranges)
    if ((top instanceof Element ? top : top.parentElement)?.closest('[data-formatted]'))
      clipboardData.setData('text/html', formatted(ranges))
    event.preventDefault()
  }
  // After all others, who may copy something of their own.
  window.addEventListener('copy', copy, { signal })
}
