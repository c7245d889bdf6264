/*
 * Draws one outline entry as a card of fixed height: a wide button with picture, title, second
 * line and unread count, and beside it the buttons for editing and deleting. The card keeps no
 * state of its own; what it shows comes from the entry, the other props and whether a change to
 * the entry is still pending.
 */
import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { useIsPending } from '../../../app/bridge/pending'
import { CountBadge } from '../../kit/components/CountBadge'
import { cx } from '../../kit/components/cx'
import { IconButton } from '../../kit/components/IconButton'
import { UNDER_WAY } from '../../kit/components/Spinner'
import { ChevronDownIcon, DeleteIcon, EditIcon } from '../../kit/icons'
import { cutOff } from '../../kit/text/cut-off'
import { EmojiText } from '../../kit/text/EmojiText'
import { EntryPicture } from './EntryPicture'
import type { Entry } from './entries'

/** With the room between two cards. */
export const CARD_HEIGHT = 84

export interface EntryCardProps {
  entry: Entry
  /** Stands in place of the description. */
  note?: ReactNode
  /**
   * Left out, it counts as 0.
   */
  unseen?: number
  /**
   * Runs for a press anywhere on the card except the edit and delete buttons. Those stand beside
   * the wide button, not inside it, so pressing them doesn't open the entry too.
   */
  onOpen: () => void
  /** Given while the outline is edited. */
  onEdit?: (() => void) | undefined
  /**
   * Has an effect only together with onEdit, since its button is drawn inside the same block.
   */
  onDelete?: (() => void) | undefined
  /** Of a section whose items are listed below it. */
  isUnfolded?: boolean | undefined
  /**
   * Indents the card and makes its picture smaller, for an item listed below its section.
   */
  isInside?: boolean
  /**
   * Without one the id comes from the entry's kind, as "entry-" and the kind.
   */
  testId?: string
}

/** One section, lesson or subject of an outline. */
export function EntryCard({ entry, note, unseen = 0, onOpen, onEdit, onDelete, isUnfolded, isInside, testId }: EntryCardProps) {
  const intl = useIntl()
  // The hook stands first so that it runs on every draw; after a true isNew the || would skip it
  // and break React's order of hooks.
  const isPending = useIsPending(entry.rid) || entry.isNew
  // Only a null or undefined note falls back to the description. An empty string counts as a note
  // and leaves the second line out.
  const second = note ?? entry.description
  // The height is (84 - 10) / 16 = 4.625rem, which at 16 pixels to the rem leaves 10 of the 84
  // pixels as the gap to the next card. A list that uses CARD_HEIGHT as its row height relies on
  // this.
  return (
    <div
      className={cx(
        'mx-auto flex max-w-3xl items-center rounded-2xl border border-dividerBorder bg-background-backgroundPaper transition-[background-color,box-shadow] duration-150 hover:shadow-2',
        isPending && UNDER_WAY,
        isInside ? 'ms-8 tablet:ms-12' : '',
      )}
      style={{ height: `${(CARD_HEIGHT - 10) / 16}rem` }}
    >
      <button
        type="button"
        onClick={onOpen}
        aria-expanded={isUnfolded}
        data-testid={testId ?? `entry-${entry.kind}`}
        className="flex h-full min-w-0 flex-1 items-center gap-4 rounded-2xl px-4 text-start"
      >
        <EntryPicture entry={entry} className={isInside ? 'size-10' : ''} />
        <span className="flex min-w-0 flex-1 flex-col">
          <bdi className={cx(cutOff(entry.title), 'max-w-full self-start font-medium text-[0.9375rem] text-typo-primary leading-6')}>
            <EmojiText text={entry.title || '–'} />
          </bdi>
          {second && (
            <bdi className="max-w-full self-start truncate text-[0.8125rem] text-typo-secondary leading-5">
              {typeof second === 'string' ? <EmojiText text={second} /> : second}
            </bdi>
          )}
        </span>
        <CountBadge count={unseen} label={intl.formatMessage({ id: 'message.unreadCount' }, { count: unseen })} />
        {isUnfolded !== undefined && (
          <ChevronDownIcon color="secondary" className={cx('w-5 transition-transform duration-200', isUnfolded && 'rotate-180')} />
        )}
      </button>
      {onEdit && (
        <span className="flex pe-2">
          <IconButton
            aria-label={`${intl.formatMessage({ id: 'button.edit' })}: ${entry.title}`}
            color="secondary"
            onPress={onEdit}
            data-testid="entry-edit"
          >
            <EditIcon />
          </IconButton>
          {onDelete && (
            <IconButton
              aria-label={`${intl.formatMessage({ id: 'button.delete' })}: ${entry.title}`}
              color="error"
              onPress={onDelete}
              data-testid="entry-delete"
            >
              <DeleteIcon />
            </IconButton>
          )}
        </span>
      )}
    </div>
  )
}
