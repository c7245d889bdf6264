/*
 * Shows the people who match the name being typed as a listbox and marks the row at `active`. The
 * component holds no choice of its own: the index comes in as a prop, and a press on a row goes
 * out through `choose`. A change of the index scrolls its row into sight. `Marked` draws both
 * lines of a row and sets the matched ranges in bold.
 */
import { useEffect, useRef } from 'react'
import { useIntl } from 'react-intl'
import type { JsMention, TextRange } from '../../../api'
import { cx } from '../../kit/components/cx'
import { MovingRows } from '../../kit/components/MovingRows'
import { PeerAvatar } from '../../kit/components/PeerAvatar'
import { pressInPlace } from '../../kit/emoji/EmojiButton'

interface MentionListProps {
  id: string
  found: readonly JsMention[]
  active: number
  choose: (mention: JsMention) => void
}

/** Members to mention, above the field. The field keeps the focus. */
export function MentionList({ id, found, active, choose }: MentionListProps) {
  const intl = useIntl()
  const list = useRef<HTMLDivElement>(null)
  // `children[active]` counts elements of the box, so the index fits `found` only while no other
  // element stands before the options. With "nearest" a row already in full view doesn't move.
  useEffect(() => {
    list.current?.children[active]?.scrollIntoView({ block: 'nearest' })
  }, [active])
  // This return has to stay below the hooks, which React needs in the same order at each render.
  // Without a box the ref is null, hence the `?.` in the effect.
  if (found.length === 0) return null
  return (
    <div
      ref={list}
      id={id}
      role="listbox"
      aria-label={intl.formatMessage({ id: 'modals.meeting.members' })}
      data-testid="mention-list"
      className="absolute start-2 bottom-full mb-2 max-h-66 w-80 max-w-[calc(100%-1rem)] animate-[rise-in_140ms_ease-out] overflow-y-auto rounded-xl border border-dividerBorder bg-background-backgroundPaper p-1.5 shadow-8"
    >
      <MovingRows list={list} rows={found} />
      {found.map((mention, index) => {
        // The inner `peer` identifies the person and gives the React key, which follows him when
        // the order changes, while the element id follows the place in the list.
        const { peer, title, avatar, placeholder } = mention.peer
        return (
          // biome-ignore lint/a11y/useFocusableInteractive: the field keeps the focus and names the active one
          <div
            key={peer.key}
            id={`${id}-${index}`}
            role="option"
            aria-selected={index === active}
            className={cx(
              'flex cursor-default select-none items-center gap-3 rounded-lg px-2 py-1.5 hover:bg-background-backgroundLight',
              index === active && 'bg-background-backgroundLight',
            )}
            {...pressInPlace(() => choose(mention))}
          >
            <PeerAvatar size="xs" src={avatar} placeholder={placeholder ?? undefined} name={title} />
            <span className="flex min-w-0 flex-1 flex-col text-sm leading-5">
              <bdi className="truncate text-typo-primary">
                <Marked text={mention.mentionText} ranges={mention.mentionMatches} />
              </bdi>
              {mention.secondText && (
                <span className="truncate text-typo-secondary text-xs">
                  <Marked text={mention.secondText} ranges={mention.secondMatches} />
                </span>
              )}
            </span>
          </div>
        )
      })}
    </div>
  )
}

/** A text with the matching places in bold. */
function Marked({ text, ranges }: { text: string; ranges: readonly TextRange[] }) {
  let end = 0
  return (
    <bdi>
      {ranges.map(({ start, length }) => {
        const before = text.slice(end, start)
        end = start + length
        return (
          <span key={start}>
            {before}
            <b>{text.slice(start, end)}</b>
          </span>
        )
      })}
      {text.slice(end)}
    </bdi>
  )
}
