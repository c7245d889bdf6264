/*
 * Draws one person as a full-width button: the avatar, then the name with an optional mark beside
 * it and an optional second line below, then whatever the caller wants at the far edge. The button
 * takes its height from its container, so a list has to give it the height of PERSON_ROW itself.
 */
import type { ReactNode } from 'react'
import type { PlaceholderColor } from '../../../api'
import { PeerAvatar } from '../../kit/components/PeerAvatar'
import { EmojiText } from '../../kit/text/EmojiText'

/** Height in px, for the lists that draw only what is in sight. */
export const PERSON_ROW = 64

/** Somebody to talk to; a press opens the conversation. */
export const PersonRow = ({
  person,
  line,
  mark,
  end,
  onClick,
}: {
  person: { completeName: string; avatar: string | null; placeholder: PlaceholderColor }
  /**
   * Left out when falsy, and the name then stands alone in the middle of the row.
   */
  line?: ReactNode
  mark?: ReactNode
  end?: ReactNode
  onClick: () => void
}) => (
  <button
    type="button"
    onClick={onClick}
    className="flex h-full w-full items-center gap-3 px-6 text-start hover:bg-background-backgroundLight focus-visible:-outline-offset-2"
  >
    <PeerAvatar size="md" name={person.completeName} src={person.avatar} placeholder={person.placeholder} />
    <span className="flex min-w-0 flex-1 flex-col">
      <span className="flex items-center gap-1 font-medium text-sm text-typo-primary leading-6">
        <span dir="auto" className="truncate">
          <EmojiText text={person.completeName} />
        </span>
        {mark}
      </span>
      {line && <span className="truncate text-typo-secondary text-xs leading-5">{line}</span>}
    </span>
    {end}
  </button>
)
