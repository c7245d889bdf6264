import { type ClipboardEvent, type KeyboardEvent, type MouseEvent, type RefObject, Suspense, useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { PreferencesStore } from '../../../app/account/preferences'
import type { ChatTarget } from '../../../app/chat/chat'
import { writtenText } from '../../../app/chat/composer'
import { MAX_MESSAGE_LENGTH } from '../../../app/chat/text-parts'
import { ModalStore, openModal } from '../../../app/modals'
import { tell } from '../../../app/notices'
import { takeFiles } from '../../../app/picked-files'
import { useSelected, useStore } from '../../../app/state'
import { clockDigits } from '../../../app/texts'
import { useChat } from '../../conversation/chat-context'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { IconButton } from '../../kit/components/IconButton'
import { EmojiPickerButton } from '../../kit/emoji/picker/EmojiPickerButton'
import { useLayer } from '../../kit/hooks/layers'
import { useIsTouch, useVisualViewport, useWidthClass } from '../../kit/hooks/layout'
import { useIsDrawn } from '../../kit/hooks/request'
import { CheckIcon, SendIcon } from '../../kit/icons'
import { lazyUnit } from '../../kit/lazy-unit'
import { expectField } from '../../kit/page/early-keys'
import { placesOf } from '../../main/modals/kept'
import { wait } from '../../main/modals/waiting'
import { ComposeAttachmentButton, RecordingMark } from '../attach/ComposeAttachmentButton'
import { ComposeSpeedDial } from '../attach/ComposeSpeedDial'
import { DropZone } from '../attach/DropZone'
import { type Item, pastedFiles, toItems, toVoiceItem } from '../attach/items'
import { VoiceRecorder } from '../attach/VoiceRecorder'
import { ComposeContextMenu } from './ComposeContextMenu'
import { insertText } from './caret'
import { Field } from './Field'
import { enterMeans, isOfInputMethod } from './keys'
import { MentionList } from './MentionList'
import { rememberEmoji } from './recent-emoji'
import { SourceBox } from './SourceBox'
import { useComposerFocus } from './use-composer-focus'
import { useMentions } from './use-mentions'
import { useTypingAnywhere } from './use-typing-anywhere'

const EmojiPanel = lazyUnit(async () => ({ default: (await import('../../kit/emoji/picker/EmojiStickerPanel')).EmojiStickerPanel }))

/** The field in which messages are written, and what stands around it. The text itself lives in the place that it is written for. */
export function ComposeBox({ target, canSendFile, isHidden }: { target: ChatTarget; canSendFile: boolean; isHidden: boolean }) {
  const chat = useChat()
  const intl = useIntl()
  const { text, editText, editMessage, replySource } = useStore(chat.compose)
  const isSendByEnterEnabled = useSelected(PreferencesStore, (preferences) => preferences.isSendByEnterEnabled)
  const field = useRef<HTMLTextAreaElement>(null)
  const isTouch = useIsTouch()
  useComposerFocus(chat, field, isTouch)
  useTypingAnywhere(field, target.peer, isTouch)
  const mentions = useMentions(field, editMessage || target.parentId ? null : target.peer)
  const [menu, setMenu] = useState<{ x: number; y: number } | null>(null)
  const emoji = useEmojiPanel(field, isTouch)
  useLayer(emoji.isPanelShown, { close: () => void emoji.hidePanel() })
  /** How long the microphone has been open. */
  const [recorded, setRecorded] = useState<number | null>(null)
  const isRecording = recorded !== null
  const isDrawn = useIsDrawn()

  const value = editMessage ? editText : text
  // A half-space alone is soon typed, and nobody would see it.
  const isBlank = !/[^\s\p{Cf}]/u.test(value)
  // A caption may be taken away, a text may not.
  const canSave = editMessage !== null && (!isBlank || (editMessage.content.content !== 'text' && writtenText(editMessage) !== ''))

  /**
   * Opens what somebody has picked or said. It may take a while to be ready: whoever has gone elsewhere by then finds it when he is back
   * here, with what he typed for it.
   */
  const attach = (picked: Promise<readonly Item[]>, isPasted = false) => {
    // A recording also ends when its writer leaves.
    const isHere = isDrawn.current
    const places = isHere ? placesOf({ target }) : [target.peer.key]
    let typed = isHere ? undefined : ''
    const shown = picked.then((items) => {
      if (items.length === 0) return
      if (typed !== undefined || ModalStore.getState().attachments?.isOpen) {
        const written = new Map([
          ['items', { typed: { items }, first: {} }],
          ['caption', { typed: { caption: typed ?? '' }, first: {} }],
        ])
        return wait({ name: 'attachments', fields: { target, items }, written, at: places })
      }
      field.current?.blur()
      // What was written so far goes along with a pasted picture. In a discussion it is a message of its own.
      const { text, editMessage } = chat.compose.getState()
      const caption = isPasted && !editMessage && !target.parentId && chat.isAt(target) ? text : ''
      openModal('attachments', { target, items, caption })
    })
    if (isHere) expectField(shown, (text) => (typed = text))
  }
  const pick = (files: Promise<File[]>, isPasted?: boolean) => attach(files.then(toItems), isPasted)

  const onPaste = (event: ClipboardEvent) => {
    const files = canSendFile ? pastedFiles(event.clipboardData) : []
    if (files.length === 0) return
    event.preventDefault()
    pick(takeFiles(files), true)
  }

  const submit = () => {
    void rememberEmoji(text).catch((error) => console.warn('The emoji are not remembered', error))
    try {
      // An answer that was begun stays: one Enter too many throws nothing away.
      if (isBlank) chat.type('')
      else chat.sendText()
    } catch (error) {
      // What was written is still in the field.
      console.error('A message could not be sent', error)
      tell('message.notSent')
    }
    if (!emoji.isPanelShown) field.current?.focus()
  }

  const saveEdit = () => {
    if (!editMessage || !canSave) return
    if (editText === writtenText(editMessage)) chat.cancelEdit()
    else if (editText.length > MAX_MESSAGE_LENGTH && !target.parentId) openModal('info', { textId: 'modals.info.longMessage' })
    else void chat.saveEdit()
  }

  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (isOfInputMethod(event.nativeEvent) || mentions.onKeyDown(event)) return
    // An on-screen keyboard has no other key for a new line.
    const enter = enterMeans(event.nativeEvent, isSendByEnterEnabled && !isTouch)
    if (enter === 'send') (editMessage ? saveEdit : submit)()
    // The browser itself makes a new line only without these keys.
    else if (enter === 'line' && (event.ctrlKey || event.metaKey)) insertText(event.currentTarget, '\n')
    else if (event.key === 'Escape' && emoji.isPanelShown) emoji.hidePanel()
    else if (event.key === 'Escape' && editMessage) chat.cancelEdit()
    else if (event.key === 'Escape' && replySource) chat.cancelReply()
    else if (event.key === 'ArrowUp' && value === '' && !editMessage) chat.editLastMessage()
    else if (event.key === 'PageUp' || event.key === 'PageDown') return turnPage(event)
    else return
    event.preventDefault()
    // Escape would also close the dialog that a discussion stands in.
    event.stopPropagation()
  }

  /** The field hears Escape by itself. The emoji and their button pass no keys on, so they are heard on the way down. */
  const onKeyBeside = (event: KeyboardEvent) => {
    const { target, currentTarget } = event
    if (event.key !== 'Escape' || !emoji.isPanelShown || target === field.current || !currentTarget.contains(target as Node)) return
    event.stopPropagation()
    emoji.hidePanel()
    field.current?.focus()
  }

  const openMenu = (event: MouseEvent) => {
    // On a touch screen the system's own menu comes with the selection.
    if (isTouch) return
    event.preventDefault()
    setMenu({ x: event.clientX - 2, y: event.clientY - 4 })
  }

  const sendLabel = intl.formatMessage({ id: 'compose.send' })
  const source = editMessage ?? replySource
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu's entries have their keys
    <div hidden={isHidden} onContextMenu={openMenu} onKeyDownCapture={onKeyBeside} data-testid="composer" className="mx-auto max-w-4xl">
      {source && <SourceBox message={source} isEdit={editMessage !== null} onClose={editMessage ? chat.cancelEdit : chat.cancelReply} />}
      {/* With large print the buttons take a second line. */}
      <div className="relative flex flex-wrap items-end justify-end gap-1 ps-4 pe-2 py-1.5">
        <MentionList {...mentions} />
        {isRecording ? (
          <RecordingMark />
        ) : (
          canSendFile && (
            <ComposeAttachmentButton disabled={editMessage !== null || Boolean(target.parentId && replySource)} onPick={pick} />
          )
        )}
        <Field
          ref={field}
          // An edit has a history of its own, so that undoing it never brings up what was being written.
          key={editMessage?.rid ?? ''}
          value={value}
          placeholder={
            isRecording ? clockDigits(Math.floor(recorded / 60), recorded % 60) : intl.formatMessage({ id: 'compose.placeholder' })
          }
          onChange={({ target }) => {
            chat.type(target.value)
            mentions.look()
          }}
          onPaste={onPaste}
          onSelect={mentions.look}
          // Who goes back to the field wants the on-screen keyboard there.
          onFocus={() => isTouch && emoji.hidePanel()}
          onBlur={mentions.close}
          onKeyDown={onKeyDown}
          {...mentions.fieldProps}
        />
        {!isRecording && !editMessage && text === '' && <ComposeSpeedDial target={target} />}
        {!isRecording && (
          <EmojiPickerButton
            open={emoji.isOpen}
            setOpen={emoji.setOpen}
            hasOwnPanel={emoji.hasOwnPanel}
            onSelect={emoji.insert}
            {...(!editMessage && { onSticker: chat.sendSticker })}
          />
        )}
        {editMessage ? (
          <IconButton
            size="large"
            color="primary"
            aria-label={intl.formatMessage({ id: 'compose.edit' })}
            data-testid="confirm-edit-button"
            preventFocusOnPress
            disabled={!canSave}
            onPress={saveEdit}
          >
            <CheckIcon />
          </IconButton>
        ) : canSendFile && (text === '' || isRecording) ? (
          <VoiceRecorder
            isRecording={isRecording}
            onSeconds={setRecorded}
            onFinish={(voice) => attach(voice.then((voice) => (voice ? [toVoiceItem(voice.file, voice.duration)] : [])))}
          />
        ) : (
          <IconButton
            size="large"
            color="primary"
            aria-label={sendLabel}
            data-testid="send-button"
            preventFocusOnPress
            disabled={isBlank}
            onPress={submit}
          >
            <SendIcon />
          </IconButton>
        )}
      </div>
      {emoji.isPanelShown && (
        <div className="flex h-72 max-h-[50dvh] low:max-h-44 flex-col border-dividerBorder border-t">
          <Suspense fallback={<EmptyScreen isBusy />}>
            <EmojiPanel onSelect={emoji.insert} {...(!editMessage && { onSticker: chat.sendSticker })} className="flex-1" />
          </Suspense>
        </div>
      )}
      {canSendFile && !editMessage && (
        <DropZone onDropComplete={(files) => pick(takeFiles(files))}>{intl.formatMessage({ id: 'compose.dropzone' })}</DropZone>
      )}
      <ComposeContextMenu place={menu} field={field} onClose={() => setMenu(null)} />
    </div>
  )
}

/** The keyboard seldom leaves the field, so the messages above it are scrolled from there. */
function turnPage(event: KeyboardEvent<HTMLTextAreaElement>): void {
  const { currentTarget: field, key } = event
  const list = field.closest('footer')?.parentElement?.querySelector('[data-testid=message-list]')
  if (!list || field.scrollHeight > field.clientHeight) return
  event.preventDefault()
  list.scrollBy({ top: (key === 'PageUp' ? -0.9 : 0.9) * list.clientHeight, behavior: 'smooth' })
}

/** The emoji pop up above their button; on narrow windows they stand below the field, in the place of the on-screen keyboard. */
function useEmojiPanel(field: RefObject<HTMLTextAreaElement | null>, isTouch: boolean) {
  const [isOpen, setIsOpen] = useState(false)
  const width = useWidthClass()
  const hasOwnPanel = width === 'xs' || width === 'sm'
  const isKeyboardOpen = useVisualViewport() < window.innerHeight - 10
  useEffect(() => {
    // When the pop-up closes, the keyboard returns to the field.
    if (!isOpen && !hasOwnPanel && document.activeElement === document.body) field.current?.focus()
  }, [isOpen, hasOwnPanel, field])
  return {
    isOpen,
    hasOwnPanel,
    isPanelShown: isOpen && hasOwnPanel && !isKeyboardOpen,
    setOpen(next: boolean) {
      if (hasOwnPanel && isTouch) {
        if (next) field.current?.blur()
        else field.current?.focus()
      }
      setIsOpen(next)
    },
    hidePanel: () => hasOwnPanel && setIsOpen(false),
    insert: (native: string) => field.current && insertText(field.current, native, { isInPlace: hasOwnPanel && isTouch }),
  }
}
