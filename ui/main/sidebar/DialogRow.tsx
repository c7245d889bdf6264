/*
 * Draws one conversation in the list: picture, title with its marks, date, unread count and one
 * line of text. DialogRow gathers what it needs from the dialog and from live stores, then picks
 * what the line says; Summary words the last message when nothing more pressing takes its place.
 * Layout and the current, active and selected states are left to ListItem.
 */
import { memo } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsDialog, type JsGroup, type JsMessageState } from '../../../api'
import { isRtlText } from '../../../api/direction'
import { useGroup, useTyping, useUser } from '../../../app/peers/live'
import { useToday } from '../../../app/state'
import { CountBadge } from '../../kit/components/CountBadge'
import { cx } from '../../kit/components/cx'
import { PersonMark } from '../../kit/components/fields/PersonMark'
import { GroupTypeIcon, PeerAvatar } from '../../kit/components/PeerAvatar'
import { CheckIcon, ClockIcon, DoubleCheckIcon, ErrorIcon, LockIcon, NotificationsOffIcon, SuccessIcon } from '../../kit/icons'
import { cutOff } from '../../kit/text/cut-off'
import { EmojiText, WrittenLine } from '../../kit/text/EmojiText'
import { useKitTexts } from '../../kit/texts'
import { ListItem } from './ListItem'
import { listDate } from './list-date'

/** How far the last own message has come. */
function StateMark({ state }: { state: JsMessageState }) {
  // Both hooks run before the switch, though a given state uses at most one of them, because React
  // needs the same hooks on every drawing.
  const intl = useIntl()
  const text = useKitTexts()
  switch (state) {
    case 'pending':
      return <ClockIcon className="w-3.5" color="secondary" aria-label={text('statePending')} />
    case 'sent':
    // The two states share one mark and one label, so a message that goes from one to the other
    // looks unchanged.
    case 'received':
      return <CheckIcon className="w-4" color="secondary" aria-label={text('stateSent')} />
    case 'read':
      return <DoubleCheckIcon className="w-4" color="primary" aria-label={text('stateRead')} />
    case 'error':
      return <ErrorIcon className="w-4" color="error" aria-label={intl.formatMessage({ id: 'message.notSent' })} />
    // A dialog whose state is none of the above gets no mark, and the date stands alone.
    default:
      return null
  }
}

/** A group may keep its texts off screens that others see; its owner and admins read them all the same. */
const isTextHidden = (group: JsGroup | null, uid: number): boolean =>
  !!group?.isNotificationTextHidden &&
  group.ownerId !== uid &&
  !group.members.some(({ isAdmin, peerInfo }) => isAdmin && peerInfo.peer.id === uid)

/**
 * The memo below compares these props one by one with Object.is. A dialog must therefore be a new
 * object when its content changes, and stay the same object when it doesn't, or rows go stale or
 * are drawn needlessly.
 */
interface DialogRowProps {
  dialog: JsDialog
  /** Another one in the list has the same name. */
  isShared?: boolean
  /**
   * These three are not read in this row: they travel in `state` straight to ListItem.
   */
  isCurrent: boolean
  isActive: boolean
  isSelected: boolean
}

/** Every message makes a new list, in which most conversations are the same: those aren't drawn again. */
export const DialogRow = memo(function DialogRow({ dialog, isShared = false, ...state }: DialogRowProps) {
  // The memo only holds back drawings that come from the parent. The group, user, typing and day
  // hooks below can still redraw a single row by themselves.
  const intl = useIntl()
  const text = useKitTexts()
  const { peer: info, type, parentId } = dialog
  const { peer } = info
  const isGroup = peer.type === 'group'
  // Hooks can't be skipped, so the one that doesn't fit the peer gets null: a group asks for no
  // user, and a person for no group.
  const group = useGroup(isGroup ? peer.id : null)
  // The group that this one belongs to, if any. It adds the small picture on the avatar and a name
  // that only screen readers get.
  const parent = useGroup(parentId)
  const isBot = useUser(isGroup ? null : peer.id)?.isBot
  const typing = useTyping(peer)
  const today = useToday()
  const uid = Api.getUid()
  const isHidden = isTextHidden(group, uid)
  // A conversation with oneself is the place for saved messages, so its title is replaced by that
  // name. The id is compared only for people, since a group could carry the same number.
  const isSaved = !isGroup && peer.id === uid

  // The order of choice for the line matters: typing comes first, then the lock for hidden texts,
  // then the notice that one is no member, and only then the message. Moving Summary ahead of the
  // lock would show the text that the group hides.
  return (
    <ListItem
      {...state}
      avatar={
        <PeerAvatar
          size="md"
          name={info.title}
          src={info.avatar}
          placeholder={info.placeholder ?? undefined}
          uid={isGroup ? undefined : peer.id}
          shouldShowMiniAvatar={parent !== null}
          badgeProps={
            parent
              ? { position: 'bottom-right', src: parent.avatar, name: parent.name, placeholder: parent.placeholder, gid: parent.id }
              : undefined
          }
        />
      }
      title={
        <>
          {isGroup && <GroupTypeIcon type={type} className="w-4 [--icon-color:var(--color-text-secondary)]" />}
          {isBot && (
            <span className="rounded bg-background-backgroundDark px-1 text-typo-secondary text-xs">
              {intl.formatMessage({ id: 'profile.bot' })}
            </span>
          )}
          <span dir="auto" className={cx(cutOff(info.title), 'font-medium text-[0.9375rem] text-typo-primary')}>
            {isSaved ? intl.formatMessage({ id: 'menu.savedMessages' }) : <EmojiText text={info.title} />}
          </span>
          {isShared && <PersonMark peerKey={peer.key} isShared className="min-w-12 truncate text-typo-secondary text-xs" />}
          {info.isVerified && <SuccessIcon className="w-4" color="primary" aria-label={text('verified')} />}
          {parent && <span className="sr-only">{parent.name}</span>}
          {!dialog.isNotificationsEnabled && <NotificationsOffIcon className="w-3.5" color="disabled" aria-label={text('muted')} />}
        </>
      }
      titleEnd={
        <>
          <StateMark state={dialog.state} />
          <span data-testid="recent-date">{dialog.date && listDate(dialog.fullDate, today)}</span>
        </>
      }
      line={
        typing ? (
          <span className="truncate text-primary">{typing}…</span>
        ) : isHidden ? (
          <>
            <LockIcon className="w-4" color="secondary" />
            {intl.formatMessage({ id: 'confidential' })}
          </>
        ) : group && !group.isMember ? (
          <span className="truncate">{intl.formatMessage({ id: 'compose.notGroupMember' })}</span>
        ) : (
          <Summary dialog={dialog} uid={uid} />
        )
      }
      lineEnd={
        <span data-testid="recentItem-unreadCounter" className="empty:hidden">
          <CountBadge
            isInList
            count={dialog.counter}
            label={intl.formatMessage({ id: 'message.unreadCount' }, { count: dialog.counter })}
            isMuted={!dialog.isNotificationsEnabled}
          />
        </span>
      }
    />
  )
})

/** Who said it, or in which group below this one, and what. */
function Summary({ dialog: { peer, header, showSender, sender, text }, uid }: { dialog: JsDialog; uid: number }) {
  const intl = useIntl()
  // The type is checked as well as the id, because a sender that is a group may have the same
  // number as the person.
  const own = sender?.peer.type === 'user' && sender.peer.id === uid
  const name = sender && (own ? intl.formatMessage({ id: 'you' }) : sender.title)
  // The header wins over the sender: with header 'Site' and sender Anna the line starts with
  // 'Site'. With neither a header nor showSender nothing stands before the words.
  const from = header ?? (showSender ? name : null)
  // What has no words of its own, like a guest of a meeting or an album: a name alone, or nothing, would look cut off.
  const act = name && !text && intl.formatMessage({ id: `messageContentService.${own ? 'you' : 'name'}.act` }, { name })
  // The sentence already holds the name, so it is drawn without the prefix, which would say "Anna"
  // twice. Under a header it goes on below as the words: 'Site:' and then 'Anna did something
  // new'.
  if (act && !header)
    return (
      <span className="truncate">
        <EmojiText text={act} />
      </span>
    )
  // `act` is falsy when there is text or no sender, so the text is used then, even when it is
  // empty.
  const words = act || text
  // Somebody has cleared the conversation.
  if (!words) return null
  // The prefix doesn't shrink but stops at 55% of the width, so a long name is cut and still
  // leaves room for the words.
  return (
    <>
      {from && (
        <span className="flex max-w-[55%] shrink-0 text-typo-primary">
          <span dir="auto" className="truncate">
            <EmojiText text={from} />
          </span>
          :
        </span>
      )}
      {/* What people write runs and is cut in its own direction; what the program says of a group runs in the interface's. */}
      <span dir={peer.peer.type === 'group' && !showSender ? undefined : isRtlText(words) ? 'rtl' : 'ltr'} className="truncate">
        <WrittenLine text={words} />
      </span>
    </>
  )
}
