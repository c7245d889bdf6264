import { type CSSProperties, type MouseEvent, memo, type ReactNode } from 'react'
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import type { UiContent } from '../../../app/messages/content'
import { isOnItsWay, type MessageState, type UiMessage, type UiSender } from '../../../app/messages/message'
import { useUser } from '../../../app/peers/live'
import { localizeDigits } from '../../../app/texts'
import { Avatar } from '../../kit/components/Avatar'
import { AvatarStyles } from '../../kit/components/avatar-styles'
import { cssContrast } from '../../kit/components/colors'
import { cx } from '../../kit/components/cx'
import { CheckIcon, EyeIcon, ForwardIcon } from '../../kit/icons'
import { EmojiText } from '../../kit/text/EmojiText'
import { endsInLine } from '../content/cards/cards'
import { MessageContent } from '../content/MessageContent'
import { hasPictures, isAlbum } from '../media/album-items'
import { ALBUM_WIDTH } from '../media/album-layout'
import { fitMediaSize } from '../media/size'
import { MessageText } from '../text/MessageText'
import { UrlSummaryCard } from '../text/UrlSummaryCard'
import { useCommand } from '../text/use-command'
import { bubbleColor, captionOf, isBare, isOnlyEmoji } from './look'
import { MessageStateIcon } from './MessageStateIcon'
import { ForwardedFrom, Quote } from './Quote'
import { Reactions } from './Reactions'
import { Swipe } from './Swipe'

/** What people do with a message. One object for the whole list, so that rows stay as they are when it is drawn again. */
export interface RowActions {
  select(message: UiMessage): void
  openMenu(message: UiMessage, at: { x: number; y: number }, link?: string): void
  showQuoted(message: UiMessage): void
  reply(message: UiMessage): void
  /** Null where messages aren't forwarded. */
  forward: ((message: UiMessage) => void) | null
  openUser(uid: number): void
  react(message: UiMessage, emoji: string): void
  sendCommand(text: string): void
}

export interface MessageItemProps {
  message: UiMessage
  state: MessageState
  /** Of a group; null between two people. */
  group: JsGroup | null
  isThread: boolean
  /** On a small or touch screen: a press opens the menu, a long one selects, a swipe answers. */
  isCompact: boolean
  isSelected: boolean
  /** Some message is selected, so a press selects too. */
  isSelecting: boolean
  isMarked: boolean
  actions: RowActions
}

/** One message with its sender, its bubble and what can be done with it. */
export const MessageItem = memo(function MessageItem(props: MessageItemProps) {
  const { message, isCompact, actions, isSelecting } = props
  if (message.content.content === 'service') return <ServiceLine {...props} text={message.content.text} />

  const openMenu = (event: MouseEvent) => {
    // A tap on a player or button is meant for that.
    if (event.type === 'click' && (event.target as Element).closest('button, input, video, audio')) return
    event.preventDefault()
    event.stopPropagation()
    // A finger that rests selects; only its tap opens the menu.
    if (isCompact && event.type === 'contextmenu' && (event.nativeEvent as PointerEvent).pointerType === 'touch') return
    // A button of a bot sends a command, which is no address.
    const place = (event.target as Element).closest<HTMLElement>('a, [data-link]:not([data-link^="send:"])')
    // Behind other words, the address is what somebody wants to copy.
    const link = place?.dataset.link ?? place?.textContent ?? undefined
    actions.openMenu(message, { x: event.clientX, y: event.clientY }, link)
  }
  const select = (event: MouseEvent) => {
    event.preventDefault()
    event.stopPropagation()
    getSelection()?.removeAllRanges()
    actions.select(message)
  }
  const row = (
    // Keyboards reach the same through the list's own keys and the menu.
    // biome-ignore lint/a11y/noStaticElementInteractions: the row adds shortcuts to what its buttons do
    <div
      onClickCapture={isSelecting ? select : undefined}
      onDoubleClick={isCompact ? undefined : select}
      className={cx(
        'group/row relative flex items-end gap-2 px-2 py-[3px] transition-colors duration-700 @3xl:px-beside',
        !props.message.isOut && 'flex-row-reverse @3xl:flex-row',
        (props.isSelected || props.isMarked) && 'bg-[color-mix(in_oklab,var(--color-primary)_16%,transparent)] duration-0',
      )}
    >
      {!isCompact && <SelectionMark isSelected={props.isSelected} onClick={select} />}
      <SenderFace {...props} />
      <Bubble {...props} onMenu={openMenu} />
      {!isCompact && actions.forward && !isSelecting && !isOnItsWay(message) && <ForwardButton onClick={() => actions.forward!(message)} />}
    </div>
  )
  if (!isCompact) return row
  return (
    <Swipe onReply={() => actions.reply(message)} onHold={() => actions.select(message)}>
      {row}
    </Swipe>
  )
})

function ServiceLine({ message, text, group, actions, isCompact }: MessageItemProps & { text: string }) {
  const open = (event: MouseEvent) => {
    event.preventDefault()
    actions.openMenu(message, { x: event.clientX, y: event.clientY })
  }
  const isAdmin = group?.canEditAdmins
  return (
    <div className="flex justify-center px-6 py-1">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only a shortcut for administrators */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the same */}
      <span
        onContextMenu={isAdmin ? open : undefined}
        onClick={isAdmin && isCompact ? open : undefined}
        className="overflow-hidden rounded-full bg-black/55 px-3 py-0.5 text-center text-white text-xs leading-5 [--emoji-height:1rem] [--emoji-width:1rem]"
      >
        <EmojiText text={text} />
      </span>
    </div>
  )
}

function SelectionMark({ isSelected, onClick }: { isSelected: boolean; onClick: (event: MouseEvent) => void }) {
  const intl = useIntl()
  return (
    <button
      type="button"
      tabIndex={-1}
      role="checkbox"
      aria-checked={isSelected}
      aria-label={intl.formatMessage({ id: 'message.select' })}
      data-testid="select-message"
      onClick={onClick}
      className={cx(
        'order-first flex size-6 shrink-0 items-center justify-center self-center rounded-full border-2',
        isSelected
          ? 'border-primary bg-primary [--icon-color:var(--color-primary-contrast-text)]'
          : 'border-field opacity-0 hover:opacity-70 focus-visible:opacity-70',
      )}
    >
      {isSelected && <CheckIcon className="w-4" />}
    </button>
  )
}

const isFromOther = ({ message, group }: MessageItemProps) => !message.isOut && group !== null

/** Who wrote it, as they are called and pictured now. */
function useSender({ sender }: UiMessage): UiSender {
  // Without a name nobody is known who could be followed.
  const user = useUser(sender.title ? sender.peer.id : null)
  return user ? { ...sender, title: user.completeName, avatar: user.avatar } : sender
}

function SenderFace(props: MessageItemProps) {
  const sender = useSender(props.message)
  if (!isFromOther(props) || props.group?.type === 'channel') return null
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={sender.title}
      onClick={() => props.actions.openUser(sender.peer.id)}
      className="shrink-0 rounded-full"
    >
      <Avatar size="normal" src={sender.avatar} name={sender.title} placeholder={sender.placeholder} />
    </button>
  )
}

export const OWN = 'bg-[#d6efff] dark:bg-[#2d455f]'
export const OTHER = 'bg-background-message'

function Bubble(props: MessageItemProps & { onMenu: (event: MouseEvent) => void }) {
  const { message, group, isThread, isCompact, actions, onMenu } = props
  const { content, quote, isOut } = message
  const isForwarded = !!quote?.isForward
  const answered = quote && !isForwarded ? quote : null
  const bare = isBare(message) && !answered
  const color = bare ? null : bubbleColor(message)
  const isItem = isOfWork(content)
  const width = pictureWidth(content)
  const isPicture = width !== null
  const caption = captionOf(content)
  const name = isFromOther(props) && !isItem && !bare ? <SenderName {...props} /> : null
  const foot = <Foot {...props} />
  const sendCommand = useCommand(message.sender.peer.id, actions.sendCommand)

  const body = (): ReactNode => {
    if (content.content === 'text' && isOnlyEmoji(content.text) && bare) return <EmojiTextLarge text={content.text} />
    if (content.content === 'text')
      return (
        <>
          <MessageText text={content.text} mentions={content.mentions} onCommand={sendCommand} foot={foot} />
          <UrlSummaryCard text={content.text} />
        </>
      )
    if (endsInLine(content) && !caption)
      return (
        // The time stands in the last line where there is room, else below it.
        <div className="flex flex-wrap items-end justify-end gap-x-3">
          <div className="min-w-0 flex-auto">
            <MessageContent content={content} message={message} />
          </div>
          {foot}
        </div>
      )
    return (
      <>
        <div
          className={cx(
            isPicture && 'overflow-hidden',
            isPicture && (bare ? 'rounded-[inherit]' : '-mx-3 mb-1 first:-mt-1.5 first:rounded-t-[inherit] last:-mb-1.5'),
          )}
        >
          <MessageContent content={content} message={message} />
        </div>
        {caption ? (
          <MessageText text={caption} onCommand={sendCommand} foot={foot} />
        ) : (
          !bare && <div className={cx('flex justify-end', content.content === 'location' && '-mt-5')}>{foot}</div>
        )}
      </>
    )
  }

  return (
    <div className={cx('flex min-w-0 max-w-[min(30rem,100cqw-4.5rem)] flex-col', isForwarded && 'border-primary border-s-[3px] ps-2')}>
      {isForwarded && content.content !== 'sticker' && (
        <div className="mb-0.5 w-fit max-w-full rounded-md bg-background-message px-2">
          <ForwardedFrom quote={quote} isThread={isThread} />
        </div>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the menu is also reached by the keyboard's menu key */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the same */}
      <div
        data-testid="bubble"
        onContextMenu={onMenu}
        onClick={isCompact ? onMenu : undefined}
        className={cx(
          'relative w-fit min-w-0 max-w-full rounded-2xl text-[0.9375rem] text-typo-primary leading-6',
          isOut ? 'rounded-es-sm' : 'rounded-ee-sm @3xl:rounded-ee-2xl @3xl:rounded-es-sm',
          !bare && 'px-3 py-1.5 shadow-message',
          !bare && !color && (isOut ? OWN : OTHER),
        )}
        style={{ ...(color && coloured(color)), ...(isPicture && !bare && { width }) }}
      >
        {name}
        {answered && <Quote quote={answered} onOpen={() => actions.showQuoted(message)} />}
        {body()}
        {bare && (
          <span
            className={cx(
              'rounded-full bg-black/55 px-2 text-white [--link:#fff] [--on-dark-error:#ffb4ab] [--quiet:#fff]',
              // One emoji is narrower than its time.
              content.content === 'text' ? 'flex w-fit' : 'absolute end-1.5 bottom-1.5',
            )}
          >
            {foot}
          </span>
        )}
        <Reactions message={message} isGroup={group !== null} onToggle={actions.react} />
      </div>
    </div>
  )
}

/** The words below a picture don't make it wider. Null for what is no picture. */
function pictureWidth(content: UiContent): number | null {
  switch (content.content) {
    case 'photo':
    case 'animation':
    case 'video':
      return Math.max(208, fitMediaSize(content.w || 240, content.h || 240).width)
    default:
      return hasPictures(content) ? ALBUM_WIDTH : null
  }
}

/** An item of a group that carries work; an album is a message like others. */
const isOfWork = (content: UiContent) => (content.content === 'json' && !isAlbum(content)) || content.content === 'servicegroupact'

/** On a colour of its own, texts are black or white, whichever reads better. */
function coloured(color: string): CSSProperties {
  const text = cssContrast(color)
  return { backgroundColor: color, color: text, '--link': text, '--quiet': text } as CSSProperties
}

const EmojiTextLarge = ({ text }: { text: string }) => (
  <div dir="ltr" className="px-1 pb-1 text-5xl leading-none [--emoji-height:3rem] [--emoji-width:3rem]">
    <EmojiText text={text} />
  </div>
)

function SenderName({ message, group, actions, isCompact }: MessageItemProps) {
  const sender = useSender(message)
  const isChannel = group?.type === 'channel'
  return (
    <button
      type="button"
      data-uncopied=""
      // A finger aims at the bubble, whose menu it would miss; the picture beside it leads to the person. Browsers give the taps on a
      // disabled button, and those near it, to nobody.
      disabled={isChannel || isCompact}
      onClick={(event) => {
        event.stopPropagation()
        actions.openUser(sender.peer.id)
      }}
      style={{ color: `color-mix(in oklab, ${AvatarStyles.colors[sender.placeholder]} 75%, var(--color-text-primary))` }}
      className="block max-w-full truncate text-start font-medium text-[0.8125rem] leading-5 enabled:hover:underline disabled:pointer-events-none"
    >
      <bdi>
        <EmojiText text={isChannel ? group.name : sender.title} />
      </bdi>
    </button>
  )
}

/** When it was sent, whether it was changed since, and how far it got. */
function Foot({ message, group, state, isThread }: MessageItemProps) {
  const intl = useIntl()
  const { content, updateDate, date, views, isOut } = message
  const isItem = isOfWork(content)
  return (
    // Over what can't be marked, Firefox stops following the pointer: who marks a text to its end passes through here to the text.
    <span className="pointer-events-none inline-flex select-none items-center gap-1 whitespace-nowrap text-(--quiet) text-[0.6875rem] leading-5">
      {updateDate !== null && !isItem && intl.formatMessage({ id: 'message.edited' })}
      {group?.type === 'channel' && !isThread && (
        <span className="me-1 inline-flex items-center gap-0.5" data-testid="views">
          <EyeIcon className="w-3.5" color="var(--quiet)" />
          {localizeDigits(views || 1)}
        </span>
      )}
      <time dateTime={message.fullDate.toISOString()}>{date}</time>
      {isOut && <MessageStateIcon state={state} isUploading={'isUploading' in content && content.isUploading} />}
    </span>
  )
}

function ForwardButton({ onClick }: { onClick: () => void }) {
  const intl = useIntl()
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={intl.formatMessage({ id: 'message.forward' })}
      onClick={onClick}
      className="flex size-8 shrink-0 items-center justify-center self-center rounded-full bg-black/25 opacity-0 transition-opacity [--icon-color:#fff] hover:opacity-100 focus-visible:opacity-100 group-hover/row:opacity-70"
    >
      <ForwardIcon className="w-4.5" />
    </button>
  )
}
