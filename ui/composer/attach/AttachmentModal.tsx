/*
 * Previews picked files with a caption and sends them one after another to a fixed target. Items
 * that went out leave the list, failed ones stay with their reason, and the dialog closes by
 * itself once a run has sent all of its items. The caption begins as the composer's text; sending
 * clears that text there, and closing unsent may put the edited caption back. The item list, the
 * caption and the choice between media and document go through useKept. Preview and the components
 * below it draw the items and report removals by id.
 */
import { type KeyboardEvent, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { FormattedMessage, useIntl } from 'react-intl'
import { type ChatTarget, chatAt } from '../../../app/chat/chat'
import { conversation } from '../../../app/chat/conversation'
import { ask } from '../../../app/modals'
import { formatFileSize } from '../../../app/texts'
import { VoicePlayer } from '../../conversation/media/Voice'
import { PeerTitle } from '../../elements/PeerTitle'
import { Button } from '../../kit/components/Button'
import { cx } from '../../kit/components/cx'
import { CheckboxField } from '../../kit/components/fields/choices'
import { useKept } from '../../kit/components/fields/draft'
import { useFileUrl } from '../../kit/components/fields/FileField'
import { TextField } from '../../kit/components/fields/TextField'
import { IconButton } from '../../kit/components/IconButton'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { ElsewhereContext } from '../../kit/components/ModalHeader'
import { useIsTouch } from '../../kit/hooks/layout'
import { CloseIcon, DocumentIcon, ImageIcon, VideoCameraIcon } from '../../kit/icons'
import { useKitTexts } from '../../kit/texts'
import type { DialogProps } from '../../main/modals/dialog'
import { isOfInputMethod } from '../compose/keys'
import { commonKind, type Item, tooLargeText } from './items'
import { readVideo } from './video-file'

/**
 * Merges into the Modals of that module, which lets DialogProps<'attachments'> know these props.
 */
declare module '../../../app/modals' {
  interface Modals {
    attachments: {
      /** Where the items go, also when another conversation has been opened since. */
      target: ChatTarget
      /**
       * The list to begin with. Removals and failures go to a list of the dialog's own, and this
       * one stays as it is.
       */
      items: readonly Item[]
      /** The composer's text, which travels as the caption. */
      caption?: string
    }
  }
}

/** Shows what was picked and sends each item as a message of its own. What can't be sent stays here, with the reason. */
export default function AttachmentModal({ isOpen, onClose, target, items: picked, caption: taken = '' }: DialogProps<'attachments'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // Settled once, at the first render, so a later change of conversation doesn't redirect what is
  // sent. Without a chat for the target, conversation serves, and sendFile gets the target in any
  // case.
  const [chat] = useState(() => chatAt(target) ?? conversation)
  // Null stands for "not touched yet", and picked counts then. An emptied list is [] and not null,
  // so items that are gone don't come back.
  const [left, setLeft] = useKept<readonly Item[] | null>('items', null, picked)
  const items = left ?? picked
  // Works on the latest list, not on that of the render: send calls it several times from one
  // closure, and each call has to build on the one before.
  const setItems = (next: (all: readonly Item[]) => Item[]) => setLeft((all) => next(all ?? picked))
  const [caption, setCaption] = useKept('caption', taken)
  const [isAsMedia, setAsMedia] = useKept('isAsMedia', true)
  const [isSending, setSending] = useState(false)
  // A ref, as it must outlast renders and be readable in canClose without causing one.
  const hasSent = useRef(false)
  // The closure of send keeps the caption of the render in which it began. Through this ref it
  // sees what has been typed since.
  const typed = useRef(caption)
  typed.current = caption
  const isTouch = useIsTouch()
  // Can be null; then the files are shown as rows and the checkbox for media is left out.
  const kind = commonKind(items)
  const remove = (id: number) => setItems((all) => all.filter((item) => item.id !== id))

  const sendOne = async ({ kind, file, duration }: Item): Promise<boolean> => {
    // With the box unticked a photo, animation or video goes as a document. A recording stays one,
    // whatever the box says.
    const as = isAsMedia || kind === 'voice' ? kind : 'document'
    // A video that goes as such has its facts read from the file first. Sent as a document it
    // isn't opened for that, and passes on just the item's own duration.
    const facts = as === 'video' ? await readVideo(file) : { duration }
    return chat.sendFile({ kind: as, file, caption: caption.trim(), ...facts }, target)
  }

  // Sends the items in turn, each awaited, so the messages start in the order of the list. One
  // failure doesn't stop the rest: of a, b and c with b failing, a and c leave the list, b stays
  // with its reason, and the next press tries b alone.
  const send = async () => {
    // The keyboard could ask for it again while it is under way.
    if (isSending || items.length === 0) return
    // Also takes the remove buttons away and keeps canClose from closing, so the list changes
    // through this loop alone.
    setSending(true)
    let isAllSent = true
    // Runs over the array of this render. Removing and marking make new arrays, so no item is
    // skipped.
    for (const item of items) {
      let failure = ''
      // Reading one byte shows whether the file can be read without loading a large one. An empty
      // file passes, as its slice is just empty.
      try {
        // A folder, or a file that is gone since it was picked.
        await item.file.slice(0, 1).arrayBuffer()
        // False is an answer, not an exception: the item is then marked as too large.
        if (!(await sendOne(item))) failure = tooLargeText()
      } catch (error) {
        console.error('A file could not be sent', error)
        // A failed read of a file rejects with a DOMException. Other errors get the general text,
        // and the console has the details of both.
        failure = text(error instanceof DOMException ? 'file.unreadable' : 'message.notSent')
      }
      if (failure) {
        isAllSent = false
        // Found by id, as its position may have changed through earlier removals. A second failure
        // overwrites the first reason.
        setItems((all) => all.map((one) => (one.id === item.id ? { ...one, failure } : one)))
        continue
      }
      // In the same moment: a page that goes now has either the item or its message.
      flushSync(() => remove(item.id))
      // Only the text that became the caption is used up.
      if (taken && chat.isAt(target) && chat.compose.getState().text === taken) chat.clean()
      // One message is enough: the caption has then gone out with it, and canClose no longer hands
      // it back to the composer.
      hasSent.current = true
    }
    // Comes before the early return, so that after a failure the button, the remove buttons and
    // closing work again.
    setSending(false)
    if (!isAllSent) return
    // Pictures take a moment to be made smaller, and some people are at their next message by then.
    const next = typed.current.startsWith(caption) ? typed.current.slice(caption.length) : ''
    // With the caption "Holiday" sent and the field now at "Holiday See you", " See you" is added
    // to the composer. If the sent part itself was altered, next is empty and nothing is carried
    // over. The same goes when the chat has moved away from the target.
    if (next && chat.isAt(target)) chat.type(chat.compose.getState().text + next)
    onClose()
  }

  /** Nobody picks files or speaks a recording twice. What was written here goes back to where it can be sent. */
  const canClose = async () => {
    // Closing has to wait until the run is over, since the loop still marks and removes items
    // here.
    if (isSending) return false
    // An item with a duration counts as a recording and gets the question about discarding it; for
    // other items it is the general one.
    if (!(await ask(items.some((item) => item.duration !== undefined) ? 'voice.discard' : 'modals.editProfile.discard'))) return false
    const { text: written, editMessage } = chat.compose.getState()
    // The caption replaces the composer's text just when nothing is lost by it: none of the items
    // was sent, it differs from what was taken over, the composer still holds exactly that, no
    // message is being edited and the chat is still at the target. With "Hi" taken and "Hi all"
    // written, the composer then holds "Hi all".
    if (!hasSent.current && caption !== taken && written === taken && !editMessage && chat.isAt(target)) chat.type(caption)
    return true
  }

  const onKeyDown = (event: KeyboardEvent) => {
    // Shift+Enter and Enter on a touch screen stay with the field and make a new line. An Enter
    // that belongs to an input method finishes a word there and must not send.
    if (event.key !== 'Enter' || event.shiftKey || isTouch || isOfInputMethod(event.nativeEvent)) return
    // Otherwise the field, which has several lines, would take the Enter as a line break as well.
    event.preventDefault()
    void send()
  }

  // Not everybody in the group reads the talk about one of its items. What a teacher adds to a lesson is the lesson itself.
  const place = target.parentId && !target.isPublic ? `${text('modals.meeting.comments')} · ` : ''
  // Used just for photos, animations and videos, as the checkbox isn't drawn for the rest. So
  // whatever isn't a picture here is a video.
  const asMediaId = kind === 'photo' || kind === 'animation' ? 'modal.attachments.sendAsPicture' : 'modal.attachments.sendAsVideo'
  return (
    // The title says where it goes.
    <ElsewhereContext value={null}>
      <ModalFrame
        isOpen={isOpen}
        onClose={onClose}
        hasChanges={items.length > 0}
        canClose={canClose}
        isBusy={isSending}
        width="xs"
        fullScreenBelow="xs"
        title={
          <FormattedMessage id="modal.attachments.sendTo" values={{ name: [place, <PeerTitle key="name" peerKey={target.peer.key} />] }} />
        }
        testId="attachment-modal"
        foot={
          <Button
            variant="contained"
            isBusy={isSending}
            disabled={items.length === 0}
            onPress={() => void send()}
            data-testid="attachment-send"
            className="min-w-24"
          >
            {text(items.length > 1 ? 'button.sendAll' : 'button.send')}
          </Button>
        }
      >
        <Preview items={items} kind={kind} onRemove={isSending ? undefined : remove} />
        {/* biome-ignore lint/a11y/noStaticElementInteractions: keys of the field inside */}
        <div className="mt-4" onKeyDown={onKeyDown}>
          <TextField
            label={text('modal.attachments.caption')}
            value={caption}
            onChange={setCaption}
            lines={2}
            autoFocus
            testId="attachment-caption"
          />
        </div>
        {kind && kind !== 'document' && kind !== 'voice' && (
          <CheckboxField value={isAsMedia} onChange={setAsMedia} disabled={isSending} testId="attachment-as-media" className="mt-2">
            {text(asMediaId)}
          </CheckboxField>
        )}
      </ModalFrame>
    </ElsewhereContext>
  )
}

/**
 * What the dialog hands down to its preview.
 */
interface PreviewProps {
  items: readonly Item[]
  kind: Item['kind'] | null
  /**
   * Undefined while sending. Tiles then disable their button, rows leave it out.
   */
  onRemove: ((id: number) => void) | undefined
}

/**
 * Chooses the view by kind and number: one picture large, several as tiles, one video or recording
 * with its player, and anything else as rows. Several videos therefore appear as rows, too.
 */
function Preview({ items, kind, onRemove }: PreviewProps) {
  const intl = useIntl()
  const [first] = items
  // The last item can be removed or sent while the dialog is still there, and nothing is drawn
  // then.
  if (!first) return null
  // A single item has no remove button in any of these views; closing the dialog does that.
  const isSingle = items.length === 1
  if (kind === 'photo' || kind === 'animation')
    return isSingle ? (
      <Single item={first}>
        <Picture item={first} className="mx-auto max-h-[45vh] rounded-xl object-contain" />
      </Single>
    ) : (
      <ul className={cx('grid gap-2', items.length === 2 ? 'grid-cols-2' : 'grid-cols-3')}>
        {items.map((item) => (
          <Tile key={item.id} item={item} onRemove={onRemove} />
        ))}
      </ul>
    )
  if (isSingle && kind === 'video')
    return (
      <Single item={first}>
        <Video item={first} />
      </Single>
    )
  if (isSingle && kind === 'voice')
    return (
      <Single item={first}>
        <Recording item={first} />
      </Single>
    )
  // Also the place for a null kind, where Row picks the icon by each item's own kind.
  return (
    <>
      {!isSingle && (
        <p className="pb-1 text-sm text-typo-secondary">{intl.formatMessage({ id: 'modal.attachments.file' }, { count: items.length })}</p>
      )}
      <ul className="flex flex-col">
        {items.map((item) => (
          <Row key={item.id} item={item} onRemove={isSingle ? undefined : onRemove} />
        ))}
      </ul>
    </>
  )
}

/**
 * The reason that send wrote into the item. Its alert role has screen readers announce it as it
 * appears.
 */
const Failure = ({ item: { failure } }: { item: Item }) =>
  failure ? (
    <p role="alert" className="pt-1 text-error text-xs leading-5" data-testid="attachment-failure">
      {failure}
    </p>
  ) : null

const Single = ({ item, children }: { item: Item; children: React.ReactNode }) => (
  <div>
    {children}
    <Failure item={item} />
  </div>
)

/** A picture that the browser can't draw shows its name instead. */
function Picture({ item: { file }, className }: { item: Item; className: string }) {
  const url = useFileUrl(file)
  // Belongs to this one picture. The items' ids as keys keep it with its file when a neighbour is
  // removed.
  const [hasFailed, setFailed] = useState(false)
  if (hasFailed)
    return (
      <span className="flex h-full min-h-24 items-center justify-center gap-2 rounded-xl bg-background-backgroundLight px-3 text-sm text-typo-secondary">
        <ImageIcon color="secondary" />
        <bdi className="truncate">{file.name}</bdi>
      </span>
    )
  // Until there is a URL nothing is drawn. The browser finds out while decoding whether it can
  // show the file, so the fallback hangs on onError and not on the file's type.
  return url && <img src={url} alt={file.name} draggable={false} onError={() => setFailed(true)} className={className} />
}

/**
 * The bar with name and button lies over the picture, and the failure below the cropped box, where
 * it isn't cut off. The button stays in place while disabled, so the name doesn't jump when
 * sending starts.
 */
function Tile({ item, onRemove }: { item: Item; onRemove: PreviewProps['onRemove'] }) {
  const text = useKitTexts()
  return (
    <li data-testid="attachment-item">
      <div className="relative h-40 overflow-hidden rounded-xl bg-background-backgroundLight">
        <Picture item={item} className="size-full object-cover" />
        <div className="absolute inset-x-0 top-0 flex items-center gap-1 bg-gradient-to-b from-black/65 to-transparent ps-2 pb-3 text-white [--icon-color:#fff]">
          <bdi className="min-w-0 flex-1 truncate text-xs" dir="ltr">
            {item.file.name}
          </bdi>
          <IconButton
            size="small"
            aria-label={`${text('remove')} ${item.file.name}`}
            tooltip={false}
            disabled={!onRemove}
            onPress={() => onRemove?.(item.id)}
          >
            <CloseIcon className="w-4.5" />
          </IconButton>
        </div>
      </div>
      <Failure item={item} />
    </li>
  )
}

/**
 * Plays the picked file itself. With preload at "metadata" the browser is asked not to fetch all
 * of it before someone presses play.
 */
function Video({ item: { file } }: { item: Item }) {
  const url = useFileUrl(file)
  return (
    <video src={url} controls playsInline preload="metadata" className="mx-auto max-h-[45vh] w-full rounded-xl bg-black">
      <track kind="captions" />
    </video>
  )
}

/**
 * Dresses a file that isn't sent yet as the content of a voice message, so that the player of the
 * conversation can be used for it.
 */
function Recording({ item: { file, duration = 0 } }: { item: Item }) {
  const fileUrl = useFileUrl(file)
  // The player gets the item's duration times 1000: 2.5 becomes 2500. A missing one counts as 0.
  const voice = {
    fileName: file.name,
    fileExtension: null,
    fileSizeText: '',
    isUploading: false,
    caption: null,
    duration: duration * 1000,
  } as const
  // Name and size are the file's own, the ids are fixed; what is to be heard comes in through
  // fileUrl.
  const fileReference = { fileId: '0', accessHash: '0', fileName: file.name, fileSize: file.size }
  // The player is mounted once there is a URL, so it doesn't have to cope with a missing one.
  return fileUrl && <VoicePlayer content={{ content: 'voice', ...voice, fileReference, fileUrl }} />
}

/**
 * Row looks up its icon here by the item's kind, so a new kind needs an entry, or there would be
 * no component to draw.
 */
const ROW_ICONS = { photo: ImageIcon, animation: ImageIcon, video: VideoCameraIcon, voice: DocumentIcon, document: DocumentIcon }

/**
 * Shows a file by icon, name and size, without opening it. The file's name is part of the button's
 * label, so the buttons of several rows sound different in a screen reader.
 */
function Row({ item, onRemove }: { item: Item; onRemove: PreviewProps['onRemove'] }) {
  const text = useKitTexts()
  const { file, kind } = item
  const Drawing = ROW_ICONS[kind]
  return (
    <li className="py-1.5" data-testid="attachment-item">
      <div className="flex items-center gap-3">
        <span className="flex size-11 shrink-0 items-center justify-center rounded-lg bg-primary/12">
          <Drawing color="primary" />
        </span>
        <span className="min-w-0 flex-1">
          <bdi className="block truncate text-sm text-typo-primary leading-5">{file.name}</bdi>
          <span className="block text-typo-secondary text-xs leading-5">{formatFileSize(file.size)}</span>
        </span>
        {onRemove && (
          <IconButton size="small" aria-label={`${text('remove')} ${file.name}`} tooltip={false} onPress={() => onRemove(item.id)}>
            <CloseIcon color="secondary" className="w-5" />
          </IconButton>
        )}
      </div>
      <Failure item={item} />
    </li>
  )
}
