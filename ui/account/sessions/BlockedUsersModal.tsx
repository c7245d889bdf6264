/*
 * Lists the blocked people from BlockedUsersStore and unblocks one at the press of a button.
 * Mounting asks for a load, and ListState offers the same load again after a failure. Unblocking
 * doesn't touch the list here; a row goes when the store's users change. Names that isShared picks
 * out get a PersonMark beneath them, so that two people called the same can be told apart.
 */
import { useEffect, useMemo } from 'react'
import { useIntl } from 'react-intl'
import { checkOnline, tellFailure } from '../../../app/failures'
import { useStore } from '../../../app/state'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { PersonMark, useShared } from '../../kit/components/fields/PersonMark'
import { IconButton } from '../../kit/components/IconButton'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { PeerAvatar } from '../../kit/components/PeerAvatar'
import { BlockPersonIcon, CloseIcon } from '../../kit/icons'
import { EmojiText } from '../../kit/text/EmojiText'
import { BlockedUsersStore, loadBlockedUsers, unblockUser } from '../../main/actions/blocked-users'
import type { DialogProps } from '../../main/modals/dialog'
import { ListState } from './ListState'

/** The people who may not write to the own user. */
export default function BlockedUsersModal({ isOpen, onClose }: DialogProps<'blockedUsers'>) {
  const intl = useIntl()
  const { users, isLoading, isFailed } = useStore(BlockedUsersStore)
  useEffect(() => void loadBlockedUsers(), [])
  // Without a connection nothing is sent. A refused request ends in tellFailure, so the promise
  // can be left alone. No question comes first.
  const unblock = (uid: number) => checkOnline() && void unblockUser(uid, true).catch(tellFailure)
  // Splits the states: empty and loading shows the spinner, empty without loading or failure shows
  // the empty screen. With people in the list a reload shows no spinner, while a failure still
  // appears above them.
  const isEmpty = users.length === 0
  // The memo hands useShared the same array until users changes; a bare map would make a new one
  // at each render.
  const isShared = useShared(useMemo(() => users.map(({ completeName }) => completeName), [users]))
  return (
    <ModalFrame isOpen={isOpen} onClose={onClose} width="xs" titleFormattedMessageId="modals.blockedUsers.title" testId="blocked-users">
      <ListState isLoading={isLoading && isEmpty} isFailed={isFailed} onRetry={() => void loadBlockedUsers()} />
      {isEmpty && !isLoading && !isFailed && (
        <EmptyScreen
          picture={<BlockPersonIcon className="w-12" color="disabled" />}
          text={intl.formatMessage({ id: 'modals.blockedUsers.emptyState' })}
        />
      )}
      <ul>
        {users.map(({ id, completeName, placeholder, avatar }) => (
          <li key={id} className="flex min-h-14 items-center gap-4 text-sm">
            <PeerAvatar name={completeName} placeholder={placeholder} src={avatar} />
            <span className="flex min-w-0 flex-1 flex-col items-start *:max-w-full">
              <bdi className="truncate">
                <EmojiText text={completeName} />
              </bdi>
              {isShared(completeName) && (
                <PersonMark peerKey={`u${id}`} isShared className="min-w-12 truncate text-typo-secondary text-xs" />
              )}
            </span>
            <IconButton
              size="small"
              edge="end"
              aria-label={intl.formatMessage({ id: 'preferences.blocked.unblock' })}
              onPress={() => unblock(id)}
            >
              <CloseIcon fontSize="small" />
            </IconButton>
          </li>
        ))}
      </ul>
    </ModalFrame>
  )
}
