/*
 * Draws the rows for search results that aren't conversations in the list: contacts, peers found
 * by the service, and groups that can be joined. Each turns its own kind of data into the same
 * ListItem slots and hands the active and current states through untouched. Name is shared, so
 * that titles look and are cut alike.
 */
import { useIntl } from 'react-intl'
import type { JsContact, JsGroup, JsPeerResult } from '../../../api'
import { groupStore } from '../../../app/peers/live'
import { capital } from '../../../app/texts'
import { cx } from '../../kit/components/cx'
import { PersonMark } from '../../kit/components/fields/PersonMark'
import { GroupTypeIcon, PeerAvatar } from '../../kit/components/PeerAvatar'
import { SuccessIcon } from '../../kit/icons'
import { cutOff } from '../../kit/text/cut-off'
import { EmojiText } from '../../kit/text/EmojiText'
import { useKitTexts } from '../../kit/texts'
import { ListItem } from './ListItem'

/**
 * What every row here takes besides its own data. The rows collect it with a rest parameter, so a
 * field added here reaches ListItem without further changes.
 */
interface State {
  isActive: boolean
  isCurrent: boolean
}

/**
 * The direction follows the name itself, so a right-to-left name reads properly in a left-to-right
 * interface.
 */
const Name = ({ text }: { text: string }) => (
  <span dir="auto" className={cx(cutOff(text), 'font-medium text-[0.9375rem] text-typo-primary')}>
    <EmojiText text={text} />
  </span>
)

/**
 * A contact carries a bare uid and no peer, so the key for the mark is built here: uid 2 becomes
 * 'u2'.
 */
export function ContactRow({ contact, isShared, ...state }: State & { contact: JsContact; isShared: boolean }) {
  const intl = useIntl()
  return (
    <ListItem
      {...state}
      avatar={<PeerAvatar size="md" name={contact.completeName} src={contact.avatar} placeholder={contact.placeholder} uid={contact.uid} />}
      title={
        <>
          <Name text={contact.completeName} />
          {isShared && <PersonMark peerKey={`u${contact.uid}`} isShared className="min-w-12 truncate text-typo-secondary text-xs" />}
        </>
      }
      line={intl.formatMessage({ id: 'sidebar.recents.contact' })}
    />
  )
}

/** Somebody or something that the service knows under the words searched for. */
export function PeerRow({ result: { peerInfo }, ...state }: State & { result: JsPeerResult }) {
  const intl = useIntl()
  const text = useKitTexts()
  const { peer, title, avatar, placeholder, userName, isVerified } = peerInfo
  // A search result doesn't say what type of group it is, so the type is looked up in the group
  // store as the row is drawn. It stays undefined for people and for a group whose state isn't
  // held.
  const type = peer.type === 'group' ? groupStore(peer.id).getState()?.type : undefined
  // A group of type 'meeting' asks for 'groupTypes.meeting.name', and one of unknown type for
  // 'groupTypes.group.name'.
  const kind = peer.type === 'user' ? 'contentTypes.user' : `groupTypes.${type ?? 'group'}.name`
  return (
    <ListItem
      {...state}
      avatar={
        <PeerAvatar
          size="md"
          name={title}
          src={avatar}
          placeholder={placeholder ?? undefined}
          uid={peer.type === 'user' ? peer.id : undefined}
        />
      }
      title={
        <>
          <GroupTypeIcon type={type} className="w-4 [--icon-color:var(--color-text-secondary)]" />
          <Name text={title} />
          {isVerified && <SuccessIcon className="w-4" color="primary" aria-label={text('verified')} />}
        </>
      }
      line={
        <>
          {capital(intl.formatMessage({ id: kind }))}
          {userName && (
            <span dir="ltr" className="ms-2">
              @{userName}
            </span>
          )}
        </>
      }
    />
  )
}

/** A press anywhere on it joins. */
export function JoinRow({ group, network, ...state }: State & { group: JsGroup; network: string }) {
  // The joining label at the end is a plain span that only looks like a button. It has no handler
  // and takes no focus of its own, which keeps the row a single target.
  const intl = useIntl()
  return (
    <ListItem
      {...state}
      avatar={<PeerAvatar size="md" name={group.name} src={group.avatar} placeholder={group.placeholder} />}
      title={
        <>
          <GroupTypeIcon type={group.type} className="w-4 [--icon-color:var(--color-text-secondary)]" />
          <Name text={group.name} />
        </>
      }
      line={
        <span className="truncate">
          {capital(intl.formatMessage({ id: `groupTypes.${group.type}.name` }))} · {network}
        </span>
      }
      end={
        <span className="rounded-lg bg-primary px-3 font-medium text-primary-contrastText text-sm leading-7">
          {intl.formatMessage({ id: 'joinNetwork' })}
        </span>
      }
    />
  )
}
