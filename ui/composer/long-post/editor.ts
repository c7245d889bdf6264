import { type BaseEditor, createEditor, Editor, Element, Node, type Point, Range, Text, Transforms } from 'slate'
import { type HistoryEditor, withHistory } from 'slate-history'
import { type ReactEditor, withReact } from 'slate-react'
import type { BlockType, Mark, PostBlock, PostElement, PostText } from './codec'

declare module 'slate' {
  interface CustomTypes {
    Editor: BaseEditor & ReactEditor & HistoryEditor
    Element: PostElement
    Text: PostText
  }
}

export type PostEditor = Editor

const isType = (type: PostElement['type']) => (node: Node) => Element.isElement(node) && node.type === type
const isList = (node: Node) => isType('ul')(node) || isType('ol')(node)
const isLink = isType('a')

export function createPostEditor(): PostEditor {
  const editor = withReact(withHistory(createEditor()))
  const { insertBreak, insertText, isInline, isVoid } = editor
  editor.isInline = (element) => element.type === 'a' || element.type === 'img' || isInline(element)
  editor.isVoid = (element) => element.type === 'img' || isVoid(element)
  editor.insertBreak = () => {
    // An empty item ends its list, and what follows a heading is text again.
    const item = blockAt(editor)
    if (item?.type === 'li' && Node.string(item) === '') return toggleBlock(editor, isActive(editor, 'ol') ? 'ol' : 'ul')
    insertBreak()
    const next = blockAt(editor)
    if (next?.type && /^h\d|blockquote$/.test(next.type) && Node.string(next) === '') Transforms.setNodes(editor, { type: 'p' })
  }
  // Whoever has pressed a picture and types goes on behind it; nothing can be written within.
  editor.insertText = (text, options) => {
    const behind = !options?.at && besidePicture(editor, false)
    if (behind) Transforms.select(editor, behind)
    insertText(text, options)
  }
  // A post has no lines within a paragraph.
  editor.insertSoftBreak = editor.insertBreak
  return editor
}

/** A text as the editor needs it: before and behind each picture there is a place to write, also where a stored one ends with it. */
export function withPlaces(text: PostBlock[]): PostBlock[] {
  const editor = createPostEditor()
  editor.children = text
  Editor.normalize(editor, { force: true })
  return editor.children as PostBlock[]
}

/** Whether a picture was pressed, not the text. */
export const isOnPicture = (editor: PostEditor): boolean => Boolean(Editor.void(editor))

/** The place in the text right before or behind the picture that was pressed. */
export function besidePicture(editor: PostEditor, isBefore: boolean): Point | undefined {
  const [, picture] = Editor.void(editor) ?? []
  return picture && (isBefore ? Editor.before(editor, picture) : Editor.after(editor, picture))
}

function blockAt(editor: PostEditor): PostElement | null {
  const entry = Editor.above(editor, { match: (node) => Element.isElement(node) && Editor.isBlock(editor, node), mode: 'lowest' })
  return entry ? (entry[0] as PostElement) : null
}

/** Whether something of this type lies in the selection. */
export function isActive(editor: PostEditor, type: BlockType | 'a'): boolean {
  if (!editor.selection) return false
  const [found] = Editor.nodes(editor, { at: Editor.unhangRange(editor, editor.selection), match: isType(type) })
  return Boolean(found)
}

export const isMarked = (editor: PostEditor, mark: Mark): boolean => Editor.marks(editor)?.[mark] === true

export function toggleMark(editor: PostEditor, mark: Mark): void {
  if (isMarked(editor, mark)) Editor.removeMark(editor, mark)
  else Editor.addMark(editor, mark, true)
}

export function toggleBlock(editor: PostEditor, type: BlockType): void {
  const wasActive = isActive(editor, type)
  const isListType = type === 'ul' || type === 'ol'
  Transforms.unwrapNodes(editor, { match: isList, split: true })
  Transforms.setNodes(editor, { type: wasActive ? 'p' : isListType ? 'li' : type })
  if (!wasActive && isListType) Transforms.wrapNodes(editor, { type, children: [] })
}

export const removeLink = (editor: PostEditor): void => Transforms.unwrapNodes(editor, { match: isLink, split: true })

/** Makes the selected text a link; without a selection the address itself becomes its text. */
export function insertLink(editor: PostEditor, href: string, at: Range | null): void {
  if (at) Transforms.select(editor, at)
  removeLink(editor)
  if (editor.selection && Range.isExpanded(editor.selection)) {
    Transforms.wrapNodes(
      editor,
      { type: 'a', href, children: [] },
      { split: true, match: (node) => Text.isText(node) || isType('img')(node) },
    )
    Transforms.collapse(editor, { edge: 'end' })
  } else {
    Transforms.insertNodes(editor, { type: 'a', href, children: [{ text: href }] })
    Transforms.move(editor, { unit: 'offset' })
  }
}

export function insertImage(editor: PostEditor, randomId: string): void {
  if (!editor.selection) Transforms.select(editor, Editor.end(editor, []))
  Transforms.insertNodes(editor, { type: 'img', randomId, children: [{ text: '' }] })
  Transforms.move(editor)
}
