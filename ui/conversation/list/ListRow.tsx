import { memo, type ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { usePending } from '../../../app/bridge/pending'
import { commaText } from '../../../app/texts'
import { cx } from '../../kit/components/cx'
import { ErrorBoundary } from '../../kit/components/ErrorBoundary'
import { useKitTexts } from '../../kit/texts'
import { NotSupportedContent } from '../content/cards/people-and-places'
import { MessageItem, type MessageItemProps } from '../row/MessageItem'
import { DateDivider, OfflineNotice, SafeChatNotice, UnreadDivider } from './dividers'
import { useSpoken, writerOf } from './spoken'

interface ListRowProps extends MessageItemProps {
  /** Nothing was written before it, or nothing that can be had now. */
  above: 'nothing' | 'missing' | null
  /** The line above the first unread message, or what is left of it. */
  unreadLine: 'shown' | 'faded' | null
  /** The day that begins with it. */
  day: string | null
  /** Somebody else has written the message before it. */
  isTurn: boolean
  mark?: ((message: MessageItemProps['message']) => ReactNode) | undefined
}

/** A message with the lines above it. While nothing of it changes, it isn't drawn again: a busy list has hundreds. */
export const ListRow = memo(function ListRow({ above, unreadLine, day, isTurn, mark, ...item }: ListRowProps) {
  const { message, state } = item
  const intl = useIntl()
  const text = useKitTexts()
  const spoken = useSpoken()
  const isGoing = usePending(message.rid) === 'delete'
  return (
    <div
      data-rid={message.rid}
      data-writer={message.content.content === 'service' ? undefined : writerOf(message, item.group)}
      role="listitem"
      aria-label={commaText([
        day,
        item.isSelected && text('selected'),
        unreadLine === 'shown' && intl.formatMessage({ id: 'message.unread' }),
        spoken(message, state, item.group),
      ])}
      tabIndex={-1}
      className={cx(
        '-outline-offset-2 focus-visible:bg-[color-mix(in_oklab,var(--color-primary)_10%,transparent)]',
        isTurn && 'pt-1.5',
        isGoing && 'opacity-40',
      )}
    >
      {above === 'nothing' && <SafeChatNotice />}
      {above === 'missing' && <OfflineNotice />}
      {unreadLine && <UnreadDivider isShown={unreadLine === 'shown'} />}
      {day && <DateDivider label={day} />}
      {mark?.(message)}
      <ErrorBoundary fallback={notShown}>
        <MessageItem {...item} />
      </ErrorBoundary>
    </div>
  )
})

/** A message that can't be drawn takes no other with it. */
const notShown = () => (
  <div className="mx-3 my-1 w-fit rounded-2xl bg-background-message px-3 py-1.5 [--quiet:var(--color-text-secondary)]">
    <NotSupportedContent />
  </div>
)
