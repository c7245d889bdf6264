/*
 * Lists the people a teacher may have to answer, with the number of unread messages from each. The
 * ids come from two sources, the sign-ups and those who have asked, and names, membership and
 * unread counts are then looked up for them. Each row watches its own user and presence, so a
 * change of presence needn't redraw the whole list. What opening a student means is left to the
 * caller.
 */
import { FormattedMessage, useIntl } from 'react-intl'
import { openModal } from '../../app/modals'
import { useGroup, usePresence, useUser } from '../../app/peers/live'
import { userPeer } from '../../app/peers/peer'
import { personName } from '../../app/peers/people'
import { localizeDigits } from '../../app/texts'
import { useMembership } from '../../ui/groups/invite/membership'
import { CountBadge } from '../../ui/kit/components/CountBadge'
import { EmptyScreen } from '../../ui/kit/components/EmptyScreen'
import { PersonMark, useShared } from '../../ui/kit/components/fields/PersonMark'
import { PeerAvatar } from '../../ui/kit/components/PeerAvatar'
import { VirtualList } from '../../ui/kit/components/VirtualList'
import { EmojiText } from '../../ui/kit/text/EmojiText'
import { useCourseOrNone } from './course'
import { useAsking, useUnseen } from './unseen'

/**
 * Height in pixels of every row, which the virtual list is told beforehand. The rows fill it and
 * truncate their texts, so a taller layout needs a larger number here.
 */
const ROW = 68

/** Everybody who signed up or asked something, with what they wrote to the teachers and isn't read. */
export function EducationStudentsListView({ gid, onOpen }: { gid: number; onOpen: (uid: number) => void }) {
  // The variant with an empty course is used because the hooks below need an outline even before
  // the course was read.
  const { students, outline } = useCourseOrNone({ id: gid })
  const { ofStudent } = useUnseen(`g${gid}`, outline, true)
  // Sign-ups come first, then those who only asked. With sign-ups 7 and 8 and questions from 8 and
  // 9 the list is 7, 8, 9. The set matters because the id is also the row's key.
  const uids = [...new Set([...students.map(({ uid }) => uid), ...useAsking(`g${gid}`)])]
  // Whoever has left reads no answer. Large groups tell of their members a moment later.
  const members = useMembership(useGroup(gid), uids)
  // Compares the names within this list, so that namesakes get a mark to tell them apart.
  const isShared = useShared(uids.map(personName))
  if (uids.length === 0) return <EmptyScreen text={<FormattedMessage id="education.common.noStudentToShow" />} />
  return (
    <VirtualList items={uids} keyOf={(uid) => uid} rowHeight={ROW} className="h-full px-3 py-2" testId="education-studentList">
      {(uid) => (
        <StudentRow
          uid={uid}
          isShared={isShared(personName(uid))}
          hasLeft={members.size > 0 && !members.has(uid)}
          unseen={ofStudent(uid).all}
          onOpen={() => onOpen(uid)}
        />
      )}
    </VirtualList>
  )
}

/**
 * Two buttons side by side, as a button can't contain another: the picture opens the person's
 * info, the rest of the row his talks.
 */
function StudentRow({
  uid,
  isShared,
  hasLeft,
  unseen,
  onOpen,
}: {
  uid: number
  /** Another student has the same name. */
  isShared: boolean
  /**
   * Stays false while no member at all is known, or everybody would seem to have left until the
   * members arrive.
   */
  hasLeft: boolean
  unseen: number
  onOpen: () => void
}) {
  const intl = useIntl()
  const user = useUser(uid)
  const presence = usePresence(userPeer(uid))
  // Without the user there is neither name nor picture to draw.
  if (!user) return null
  return (
    <div className="flex h-full items-center gap-1 rounded-xl hover:bg-background-backgroundLight" data-testid="education-studentListView">
      <button
        type="button"
        aria-label={user.completeName}
        className="ms-2 shrink-0 rounded-full"
        onClick={() => openModal('dialogInfo', { info: user, peer: userPeer(uid) })}
      >
        <PeerAvatar size="sm" src={user.avatar} name={user.completeName} placeholder={user.placeholder} />
      </button>
      <button type="button" onClick={onOpen} className="flex h-full min-w-0 flex-1 items-center gap-3 rounded-xl px-2 text-start">
        <span className="flex min-w-0 flex-1 flex-col">
          <span className="flex items-baseline gap-2">
            <bdi className="truncate font-medium text-[0.9375rem] text-typo-primary">
              <EmojiText text={user.completeName} />
            </bdi>
            {isShared && <PersonMark peerKey={`u${uid}`} isShared className="min-w-12 truncate text-typo-secondary text-xs" />}
          </span>
          <span className="truncate text-[0.8125rem] text-typo-secondary">
            {hasLeft ? <FormattedMessage id="education.common.hasLeft" /> : localizeDigits(presence?.message ?? '')}
          </span>
        </span>
        <CountBadge count={unseen} label={intl.formatMessage({ id: 'message.unreadCount' }, { count: unseen })} />
      </button>
    </div>
  )
}
