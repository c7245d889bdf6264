/*
 * Draws one button for each reaction that has a known picture and at least one giver. It keeps no
 * state of its own: a press hands the message and the emoji to onToggle, and the pressed look
 * follows what the message says. Between two people, the faces come from user queries.
 */
import { useQueries } from '@tanstack/react-query'
import { Api } from '../../../api'
import type { UiMessage, UiReaction } from '../../../app/messages/message'
import { localizeDigits } from '../../../app/texts'
import { PeerAvatar } from '../../kit/components/PeerAvatar'
import { ReactionPicture } from '../../kit/emoji/reactions/ReactionPicture'
import { knownReaction } from '../../kit/emoji/reactions/reactions'

/** Who gave which reaction: faces where two people talk, numbers in a group. A press gives the same one or takes it back. */
export function Reactions({
  message,
  isGroup,
  onToggle,
}: {
  message: UiMessage
  isGroup: boolean
  onToggle: (message: UiMessage, emoji: string) => void
}) {
  // Filtered before the check for emptiness, so a message whose reactions are all unknown or taken
  // back gets no empty row with a margin.
  const shown = message.reactions.filter(({ reaction, uids }) => knownReaction(reaction) && uids.length > 0)
  if (shown.length === 0) return null
  return (
    <div data-uncopied="" className="mt-1 flex flex-wrap justify-end gap-1">
      {shown.map((given) => (
        <button
          key={given.reaction}
          type="button"
          aria-label={`${given.reaction} ${localizeDigits(given.uids.length)}`}
          aria-pressed={given.isOwnSet}
          data-testid="reaction"
          onClick={(event) => {
            // While messages are being selected, the row's capture handler stops the click before
            // it gets here, so a press then selects and doesn't react.
            event.stopPropagation()
            onToggle(message, given.reaction)
          }}
          className="flex h-7 items-center gap-1 rounded-full bg-[color-mix(in_oklab,var(--link)_10%,transparent)] px-2 text-(--link) text-xs [--emoji-height:1.125rem] [--emoji-width:1.125rem] hover:bg-[color-mix(in_oklab,var(--link)_18%,transparent)] aria-pressed:bg-[color-mix(in_oklab,var(--link)_26%,transparent)]"
        >
          {isGroup ? localizeDigits(given.uids.length) : <Faces given={given} />}
          <ReactionPicture native={given.reaction} />
        </button>
      ))}
    </div>
  )
}

function Faces({ given }: { given: UiReaction }) {
  // The number of givers can change between renders, which a hook called in a loop wouldn't allow.
  // With the uid in the key, a person who gave several reactions is one cache entry.
  const users = useQueries({
    queries: given.uids.map((uid) => ({ queryKey: ['loadAndGetUser', uid], queryFn: () => Api.loadAndGetUser(uid) })),
  })
  // Results keep the order of the queries, so the index finds the uid again. Until a user is
  // loaded, an empty face holds the place.
  return users.map(({ data }, index) => (
    <PeerAvatar
      key={given.uids[index]}
      size="xxxs"
      src={data?.avatar}
      placeholder={data?.placeholder ?? 'empty'}
      name={data?.completeName}
      className="-ms-1"
    />
  ))
}
