import { DEEPEST_POST_ELEMENT, MOST_POST_ELEMENTS } from '../../../api/limits'
import { isWebPage } from '../../../app/host'
// A long post travels as a small HTML text. What is written here is read by every other client, so tags and nesting are fixed.

export const MARKS = { bold: 'strong', italic: 'em', underline: 'u', strike: 'strike' } as const
export type Mark = keyof typeof MARKS

const BLOCKS = ['p', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'blockquote', 'ul', 'ol', 'li'] as const
export type BlockType = (typeof BLOCKS)[number]

/** The order in which marks were set decides how they are nested. */
export type PostText = { text: string } & { [Name in Mark]?: boolean }
export interface PostBlock {
  /** Without a type only its children are written. */
  type?: BlockType
  children: PostNode[]
}
interface PostLink {
  type: 'a'
  href: string
  children: PostNode[]
}
export interface PostImage {
  type: 'img'
  /** The picture's id among those of the post, as decimal text. */
  randomId: string
  children: [{ text: '' }]
}
export type PostElement = PostBlock | PostLink | PostImage
export type PostNode = PostText | PostElement

export const isText = (node: PostNode): node is PostText => 'text' in node
export const isInline = (node: PostNode): boolean => isText(node) || node.type === 'a' || node.type === 'img'

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }
const escapeHtml = (text: string) => text.replace(/[&<>"']/g, (character) => ESCAPES[character]!)

function serializeLongPostNode(node: PostNode): string {
  if (isText(node)) {
    return Object.entries(node).reduce(
      (html, [name, isSet]) => (isSet && name in MARKS ? `<${MARKS[name as Mark]}>${html}</${MARKS[name as Mark]}>` : html),
      escapeHtml(node.text),
    )
  }
  if (node.type === 'img') return `<img src="${escapeHtml(node.randomId)}">`
  const inside = node.children.map(serializeLongPostNode).join('')
  if (node.type === 'a') return `<a href="${escapeHtml(node.href)}">${inside}</a>`
  return node.type ? `<${node.type}>${inside}</${node.type}>` : inside
}

export const serializeLongPost = (nodes: readonly PostNode[]): string => nodes.map(serializeLongPostNode).join('')

const markOf = Object.fromEntries(Object.entries(MARKS).map(([mark, tag]) => [tag, mark])) as Record<string, Mark>
const isBlock = (tag: string): tag is BlockType => (BLOCKS as readonly string[]).includes(tag)

/**
 * Reads a post for editor and reader alike. Nothing in it is run or loaded, and what has no place in a post becomes plain text. A link
 * that leads to no web page is read as its text.
 */
export function parseLongPostHtml(html: string): PostBlock[] {
  const end = endOfElements(html)
  const nodes = inBlocks(read(parse(html.slice(0, end)), {}), 'p') as PostBlock[]
  // Between line breaks no tag can come together from the pieces of others.
  const rest = end < html.length && parse(html.slice(end).replace(/<[^<>]*>/g, '\n')).textContent
  if (rest) nodes.push({ type: 'p', children: [{ text: rest }] })
  return nodes.length > 0 ? nodes : [{ type: 'p', children: [{ text: '' }] }]
}

const parse = (html: string): HTMLElement => new DOMParser().parseFromString(html, 'text/html').body

/** Where a post has more elements than anybody writes. The time that a browser takes for them grows with the square of their depth. */
function endOfElements(html: string): number {
  let elements = 0
  for (const { index } of html.matchAll(/<[a-z]/gi)) if (++elements > MOST_POST_ELEMENTS) return index
  return html.length
}

function read(parent: Element, marks: Omit<PostText, 'text'>, depth = 0): PostNode[] {
  if (depth > DEEPEST_POST_ELEMENT) return [{ text: parent.textContent ?? '', ...marks }]
  const holdsOnlyBlocks = parent.localName === 'body' || parent.localName === 'ul' || parent.localName === 'ol'
  return [...parent.childNodes].flatMap((node): PostNode[] => {
    if (node.nodeType === Node.TEXT_NODE) {
      const text = node.textContent ?? ''
      return text === '' || (holdsOnlyBlocks && text.trim() === '') ? [] : [{ text, ...marks }]
    }
    if (!(node instanceof Element)) return []
    const tag = node.localName
    if (tag === 'br') return [{ text: '\n', ...marks }]
    if (tag in markOf) return read(node, { [markOf[tag]!]: true, ...marks }, depth + 1)
    if (tag === 'img') return [{ type: 'img', randomId: node.getAttribute('src') ?? '', children: [{ text: '' }] }]
    if (tag === 'a') {
      const href = node.getAttribute('href') ?? ''
      const children = read(node, marks, depth + 1).filter(isInline)
      return isWebPage(href) ? [{ type: 'a', href, children: children.length > 0 ? children : [{ text: href }] }] : children
    }
    if (isBlock(tag)) {
      const children = read(node, marks, depth + 1)
      const tidy = children.every(isInline) ? children : inBlocks(children)
      return [{ type: tag, children: tidy.length > 0 ? tidy : [{ text: '' }] }]
    }
    return [{ text: node.textContent ?? '', ...marks }]
  })
}

/** Texts between blocks get a block of their own: the editor throws them away otherwise. */
function inBlocks(nodes: readonly PostNode[], type?: BlockType): PostElement[] {
  const blocks: PostElement[] = []
  let run: PostNode[] | null = null
  for (const node of nodes) {
    if (!isInline(node)) {
      run = null
      blocks.push(node as PostElement)
    } else if (run) run.push(node)
    else blocks.push({ ...(type && { type }), children: (run = [node]) })
  }
  return blocks
}

/** The pictures of a post, in the order in which they stand there. */
export const imagesOf = (nodes: readonly PostNode[]): string[] =>
  nodes.flatMap((node) => (isText(node) ? [] : node.type === 'img' ? [node.randomId] : imagesOf(node.children)))

export const textOf = (node: PostNode): string => (isText(node) ? node.text : node.children.map(textOf).join(''))

/** The beginning of the first block, for lists and for the message's short form. */
export const summaryOf = ([first]: readonly PostNode[]): string => (first ? textOf(first).slice(0, 100) : '') || '...'
