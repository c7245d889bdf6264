/*
 * Shows who reacted to a message, with one button for each kind of reaction above the list.
 * Pressing a button narrows the list to that kind, pressing it again brings back all. People are
 * loaded once for all kinds together and looked up by id for each row; pressing a row closes the
 * dialog and opens the conversation with that person.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsUser } from '../../../api'
import { usePresence } from '../../../app/peers/live'
import { userPeer } from '../../../app/peers/peer'
import { localizeDigits } from '../../../app/texts'
import { Avatar } from '../../kit/components/Avatar'
import { cx } from '../../kit/components/cx'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { ReactionPicture } from '../../kit/emoji/reactions/ReactionPicture'
import { knownReaction } from '../../kit/emoji/reactions/reactions'
import { useUsers } from '../../kit/hooks/entities'
import { useNavigateKeepSearch } from '../../kit/hooks/router'
import { cutOff } from '../../kit/text/cut-off'
import { EmojiText } from '../../kit/text/EmojiText'
import type { DialogProps } from '../../main/modals/dialog'

/** Who reacted to a message, and with what. Somebody who can't be loaded is left out; the others are shown. */
export default function ReactionsModal({ isOpen, onClose, reactions }: DialogProps<'reactions'>) {
  const intl = useIntl()
  // Null means that all kinds are shown.
  const [chosen, setChosen] = useState<string | null>(null)
  // Buttons, loading and rows all start from this list, so a reaction that nobody holds any more,
  // or one that isn't known here, appears in none of them.
  const kinds = reactions.filter(({ reaction, uids }) => uids.length > 0 && knownReaction(reaction))
  // Asks for everybody, whatever is chosen, so switching between kinds needs no other people. The
  // Set keeps somebody with several reactions from being asked for twice: kinds with the ids 1, 2
  // and 2, 3 ask for 1, 2, 3.
  const users = useUsers({ ids: [...new Set(kinds.flatMap(({ uids }) => uids))] })
  // Only the rows are narrowed. The buttons go on using kinds, or there would be no way to switch
  // to another one.
  const shown = kinds.filter(({ reaction }) => chosen === null || reaction === chosen)
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="xs"
      height="min(560px, 90vh)"
      isBare
      foot={null}
      titleFormattedMessageId="message.reactions"
      testId="reactions-modal"
    >
      <div className="flex shrink-0 flex-wrap gap-2 px-6 py-3 [--emoji-height:1.375rem] [--emoji-width:1.375rem]">
        {kinds.map(({ reaction, uids }) => (
          <button
            key={reaction}
            type="button"
            aria-pressed={reaction === chosen}
            onClick={() => setChosen(reaction === chosen ? null : reaction)}
            className={cx(
              'flex h-9 items-center gap-1.5 rounded-full border border-transparent bg-background-backgroundLight px-3 text-sm tabular-nums transition-colors',
              reaction === chosen && 'border-primary text-primary',
            )}
          >
            <ReactionPicture native={reaction} />
            {localizeDigits(uids.length)}
          </button>
        ))}
      </div>
      <ul className="min-h-0 flex-1 overflow-y-auto px-4 pb-4" aria-label={intl.formatMessage({ id: 'message.reactions' })}>
        {users.length === 0 && <EmptyScreen isBusy />}
        {shown.flatMap(({ reaction, uids }) =>
          uids.flatMap((uid) => {
            // Looked up by id instead of by position, because users can be shorter than the ids
            // asked for.
            const user = users.find(({ id }) => id === uid)
            // An empty array makes flatMap leave the row out. The key needs the reaction as well
            // as the id: somebody who reacted in two ways has two rows, and the id alone would
            // occur twice in the list.
            return user ? [<Person key={`${reaction} ${uid}`} user={user} reaction={reaction} onClose={onClose} />] : []
          }),
        )}
      </ul>
    </ModalFrame>
  )
}

/**
 * One row: a person with the reaction given. The presence is asked for in the own row too, since a
 * hook can't be called conditionally; its line is just not drawn there.
 */
function Person({ user, reaction, onClose }: { user: JsUser; reaction: string; onClose: () => void }) {
  const go = useNavigateKeepSearch()
  const peer = userPeer(user.id)
  const presence = usePresence(peer)
  return (
    <li>
      <button
        type="button"
        data-testid="reaction-person"
        onClick={() => {
          // The dialog closes before the address changes, so it isn't left standing over the
          // conversation that opens.
          onClose()
          go(`/im/${peer.key}`)
        }}
        className="flex h-15 w-full items-center gap-3 rounded-xl px-2 text-start outline-offset-[-2px] hover:bg-background-backgroundLight"
      >
        <Avatar src={user.avatar} name={user.completeName} placeholder={user.placeholder} />
        <span className="min-w-0 flex-1">
          <bdi className={cx(cutOff(user.completeName), 'block text-sm text-typo-primary leading-5')}>
            <EmojiText text={user.completeName} />
          </bdi>
          {user.id !== Api.getUid() && (
            <span className="block truncate text-typo-secondary text-xs leading-5">{localizeDigits(presence?.message ?? '')}</span>
          )}
        </span>
        <ReactionPicture native={reaction} className="size-6" />
      </button>
    </li>
  )
}
