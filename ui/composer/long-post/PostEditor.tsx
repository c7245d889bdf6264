/*
 * Draws the field in which a long post is written: a toolbar above a Slate text, both inside one
 * Slate provider, because the toolbar reads marks, blocks and selection from it. Key presses and
 * tools change the editor object that the caller hands in, and each change of the text goes back
 * through onChange. Picked or pasted pictures take another path: their files go to onPick, and the
 * text itself holds only ids. When a picture is drawn, its id is looked up in the pictures shared
 * by context.
 */
import { createContext, type KeyboardEvent, type MouseEvent, type ReactNode, useContext, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import type { BaseRange } from 'slate'
import { Editable, ReactEditor, type RenderElementProps, type RenderLeafProps, Slate, useSlate } from 'slate-react'
import { SEEN_BY_ALL } from '../../../app/chat/picture'
import { webAddress } from '../../../app/host'
import type { PostImage as PostPicture } from '../../../app/messages/content'
import { openModal } from '../../../app/modals'
import { takeFiles } from '../../../app/picked-files'
import { formatText } from '../../../app/texts'
import { cx } from '../../kit/components/cx'
import { useFileUrl } from '../../kit/components/fields/FileField'
import { FileInput } from '../../kit/components/fields/FileInput'
import { BoldIcon, ChevronDownIcon, ImageIcon, ItalicIcon, LinkIcon, ListIcon, NumberedListIcon, QuoteIcon } from '../../kit/icons'
import { letterOf } from '../../kit/page/keyboard'
import type { BlockType, Mark, PostBlock } from './codec'
import {
  besidePicture,
  type PostEditor as Editor,
  insertLink,
  isActive,
  isMarked,
  isOnPicture,
  removeLink,
  toggleBlock,
  toggleMark,
  withPlaces,
} from './editor'
import { BLOCK_STYLES, directionOf, marked, usePostImage } from './LongPostBody'

/** What the pictures in the text are: picked now, or there before. */
interface PostPictures {
  /**
   * Keyed by the randomId of the picture's element in the text.
   */
  files: ReadonlyMap<string, File>
  /**
   * Under the same ids; the hash in each entry is needed to get the picture's address.
   */
  stored: Readonly<Record<string, PostPicture>>
}
/**
 * Slate calls renderElement with props of its own, so the pictures reach the drawn elements by
 * context. With the empty default both lookups find nothing and no image is drawn.
 */
const Pictures = createContext<PostPictures>({ files: new Map(), stored: {} })

/**
 * Marks by the letter pressed with Ctrl or Meta. Strike has no entry and is set from the toolbar
 * alone.
 */
const KEYS: Record<string, Mark> = { b: 'bold', i: 'italic', u: 'underline' }

/** Keys that go on from a place, and whether they lead back. */
const WAYS_OUT: Record<string, boolean> = { ArrowUp: true, Home: true, PageUp: true, ArrowDown: false, End: false, PageDown: false }

/** Where the text of a long post is written, with its tools above it. */
export function PostEditor({
  editor,
  value,
  pictures,
  onChange,
  onPick,
  label,
  isInvalid,
  disabled,
}: {
  editor: Editor
  /** What it begins with. */
  value: PostBlock[]
  pictures: PostPictures
  onChange: (value: PostBlock[]) => void
  /** Null where nobody may send pictures. */
  onPick: ((files: Promise<File[]>) => void) | null
  label: string
  isInvalid: boolean
  disabled: boolean
}) {
  // Worked out once, at the first render. Slate reads initialValue only when it mounts, so a later
  // change of value doesn't reach the text; changes have to go through the editor.
  const [first] = useState(() => withPlaces(value))
  const onKeyDown = (event: KeyboardEvent) => {
    const mark = KEYS[letterOf(event)]
    const isCommand = event.ctrlKey || event.metaKey
    // Chromium lets nobody write where a picture was pressed.
    if (!isCommand && !event.altKey && event.key.length === 1 && isOnPicture(editor)) {
      // A key of length 1 is a character, while named keys such as Enter are longer. The editor's
      // insertText moves behind the picture and writes the character itself, so the browser must
      // not handle the key too.
      event.preventDefault()
      return editor.insertText(event.key)
    }
    // Nor does it lead anybody out of there.
    const isBack = isCommand && letterOf(event) === 'a' ? true : WAYS_OUT[event.key]
    // False is an answer here (forward), so isBack is compared with undefined, which stands for
    // keys that lead nowhere. ArrowDown gives false and the place behind the picture; Ctrl+A gives
    // true and the place before it. Away from a picture besidePicture finds nothing, and the key
    // works as usual.
    const beside = isBack !== undefined && besidePicture(editor, isBack)
    if (beside) {
      // The browser's own selection is moved, and the key isn't cancelled: the browser then
      // carries it out from the text beside the picture.
      const { startContainer, startOffset } = ReactEditor.toDOMRange(editor, { anchor: beside, focus: beside })
      getSelection()?.collapse(startContainer, startOffset)
    }
    // Alt is ruled out because AltGr can arrive as Ctrl with Alt and is used to write characters.
    if (!isCommand || event.altKey || !mark) return
    event.preventDefault()
    toggleMark(editor, mark)
  }
  return (
    <Pictures value={pictures}>
      <Slate editor={editor} initialValue={first} onValueChange={(next) => onChange(next as PostBlock[])}>
        <div
          className={cx(
            'flex flex-col overflow-hidden rounded-lg border border-field transition-[border-color,box-shadow] focus-within:border-primary focus-within:shadow-[inset_0_0_0_1px_var(--color-primary)]',
            isInvalid && 'border-error',
          )}
        >
          <Toolbar onPick={onPick} disabled={disabled} />
          <Editable
            aria-label={label}
            data-testid="long-post-body"
            readOnly={disabled}
            renderElement={PostElement}
            renderLeaf={PostLeaf}
            onKeyDown={onKeyDown}
            onPaste={(event) => {
              // Files of other kinds are left out; if no image remains, the paste is Slate's to
              // handle.
              const files = [...event.clipboardData.files].filter(({ type }) => type.startsWith('image/'))
              // A clipboard that also holds plain text is pasted as text, even with an image
              // beside it.
              if (!onPick || files.length === 0 || event.clipboardData.getData('text/plain')) return
              // Slate skips its own paste once the event is cancelled.
              event.preventDefault()
              onPick(takeFiles(files))
            }}
            className="max-h-[50vh] min-h-44 overflow-y-auto px-4 py-2 text-[0.9375rem] text-typo-primary outline-none pointer-coarse:text-base [overflow-wrap:anywhere]"
          />
        </div>
      </Slate>
    </Pictures>
  )
}

/**
 * Slate finds its nodes in the page by the attributes and children it passes in, so each branch
 * has to put both into what it draws.
 */
function PostElement({ attributes, children, element }: RenderElementProps) {
  // A picture is void, yet its empty text child must still be drawn, or Slate has no place in the
  // page for a selection there.
  if (element.type === 'img')
    return (
      <span {...attributes}>
        <Picture id={element.randomId} />
        {children}
      </span>
    )
  if (element.type === 'a')
    return (
      <a {...attributes} href={element.href} title={element.href} className="text-primary underline underline-offset-2">
        {children}
      </a>
    )
  // A block without a type becomes a div but takes the style of a paragraph.
  const Tag = element.type ?? 'div'
  return (
    <Tag {...attributes} dir={directionOf(element)} className={BLOCK_STYLES[element.type ?? 'p']}>
      {children}
    </Tag>
  )
}

const PostLeaf = ({ attributes, children, leaf }: RenderLeafProps) => <span {...attributes}>{marked(leaf, children)}</span>

function Picture({ id }: { id: string }) {
  const intl = useIntl()
  const { files, stored } = useContext(Pictures)
  // A picked file wins over a stored picture. Until one of the two has an address only the empty
  // span is drawn.
  const file = useFileUrl(files.get(id))
  // Called for picked files as well, then with an undefined hash, since hooks must run in the same
  // order at every render.
  const url = usePostImage(id, stored[id]?.hash)
  return (
    <span contentEditable={false} className="my-1 inline-block max-w-full align-bottom">
      {(file ?? url) && (
        <img
          src={file ?? url!}
          alt={intl.formatMessage({ id: 'contentTypes.photo' })}
          draggable={false}
          className="max-h-[20em] max-w-full rounded-xl"
        />
      )}
    </span>
  )
}

/**
 * The name in each pair serves as mark, React key, end of the label's text key and end of the test
 * id.
 */
const MARK_TOOLS: readonly [Mark, ReactNode][] = [
  ['bold', <BoldIcon key="b" className="w-5" />],
  ['italic', <ItalicIcon key="i" className="w-5" />],
  ['underline', <u key="u">U</u>],
  ['strike', <s key="s">S</s>],
]
/**
 * The order counts: the heading shown in the toolbar is the first of these found in the selection.
 */
const HEADINGS = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6'] as const satisfies readonly BlockType[]
const BLOCK_TOOLS: readonly [BlockType, ReactNode][] = [
  ['blockquote', <QuoteIcon key="q" className="w-5" />],
  ['ol', <NumberedListIcon key="ol" className="w-5" />],
  ['ul', <ListIcon key="ul" className="w-5" />],
]

/**
 * Subscribes to the editor with useSlate, so the pressed state of the tools follows the selection
 * as well as the text.
 */
function Toolbar({ onPick, disabled }: { onPick: ((files: Promise<File[]>) => void) | null; disabled: boolean }) {
  const editor = useSlate()
  const input = useRef<HTMLInputElement>(null)
  const isLinked = isActive(editor, 'a')
  const link = () => {
    // On a link the button takes the link away and keeps its words; no dialog opens.
    if (isLinked) return removeLink(editor)
    // The dialog takes the focus, and with it the selection.
    const at: BaseRange | null = editor.selection
    openModal('prompt', {
      i18nKey: 'prompt.longPostLink',
      // Null accepts the input. As only text that webAddress can read passes, the callback may
      // rely on getting an address from it.
      validation: (text) => (webAddress(text) ? null : formatText('formValidation.url')),
      callback(address) {
        // The selection kept from before is restored by insertLink. If it was expanded, its text
        // becomes the link; otherwise the address is inserted as the link's own text.
        insertLink(editor, webAddress(address)!, at)
        // Focus returns after a short wait, not at once, while the dialog may still hold it.
        setTimeout(() => ReactEditor.focus(editor), 50)
      },
    })
  }
  const tool = (name: string, isOn: boolean, picture: ReactNode, run: () => void) => (
    <Tool key={name} name={name} isOn={isOn} disabled={disabled} run={run}>
      {picture}
    </Tool>
  )
  // With an h3 followed by an h2 selected this gives h2, by the order of HEADINGS and not of the
  // text.
  const heading = HEADINGS.find((type) => isActive(editor, type))
  return (
    <div role="toolbar" className="flex flex-wrap items-center gap-0.5 border-dividerBorder border-b p-1">
      {MARK_TOOLS.map(([mark, picture]) => tool(mark, isMarked(editor, mark), picture, () => toggleMark(editor, mark)))}
      <span className="relative inline-flex items-center">
        <select
          aria-label={formatText('modals.longPost.tools.heading')}
          title={formatText('modals.longPost.tools.heading')}
          value={heading ?? ''}
          disabled={disabled}
          data-testid="long-post-heading"
          onChange={({ target: { value } }) => {
            // The option H has an empty value, so the current heading is toggled instead: in an h2
            // it passes 'h2', which is active and turns into a paragraph. A select reports only
            // changes, so H can be chosen only while a heading is shown.
            toggleBlock(editor, (value || heading) as BlockType)
            setTimeout(() => ReactEditor.focus(editor), 50)
          }}
          className={cx(
            'h-8 appearance-none rounded-md bg-transparent ps-2 pe-5 font-medium text-sm text-typo-secondary hover:bg-background-backgroundLight',
            heading && 'bg-primary/15 text-primary',
          )}
        >
          <option value="">H</option>
          {HEADINGS.map((type) => (
            <option key={type} value={type}>
              {type.toUpperCase()}
            </option>
          ))}
        </select>
        <ChevronDownIcon color="secondary" className="pointer-events-none absolute end-0.5 w-4" />
      </span>
      {BLOCK_TOOLS.map(([type, picture]) => tool(type, isActive(editor, type), picture, () => toggleBlock(editor, type)))}
      {onPick && tool('image', false, <ImageIcon className="w-5" />, () => input.current?.click())}
      {tool('link', isLinked, <LinkIcon className="w-5" />, link)}
      {onPick && <FileInput ref={input} accept={SEEN_BY_ALL} multiple hidden data-testid="long-post-picture" onPick={onPick} />}
    </div>
  )
}

function Tool({
  name,
  isOn,
  disabled,
  run,
  children,
}: {
  name: string
  isOn: boolean
  disabled: boolean
  run: () => void
  children: ReactNode
}) {
  // A new tool needs a text under this key, ending in its name.
  const text = formatText(`modals.longPost.tools.${name}`)
  return (
    <button
      type="button"
      aria-label={text}
      title={text}
      aria-pressed={isOn}
      disabled={disabled}
      data-testid={`long-post-${name}`}
      // The selection stays where it is.
      onMouseDown={(event: MouseEvent) => event.preventDefault()}
      onClick={run}
      className={cx(
        'flex size-8 items-center justify-center rounded-md font-medium text-sm text-typo-secondary [--icon-color:var(--color-text-secondary)] hover:bg-background-backgroundLight disabled:opacity-45',
        isOn && 'bg-primary/15 text-primary [--icon-color:var(--color-primary)]',
      )}
    >
      {children}
    </button>
  )
}
