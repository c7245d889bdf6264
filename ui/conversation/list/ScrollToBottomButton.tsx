import { useIntl } from 'react-intl'
import { commaText, localizeDigits } from '../../../app/texts'
import { CountBadge } from '../../kit/components/CountBadge'
import { Spinner } from '../../kit/components/Spinner'
import { ChevronDownIcon } from '../../kit/icons'

/** The way back to the newest messages, with the number of those that weren't read. */
export function ScrollToBottomButton({
  unreadCount,
  isLoading,
  onClick,
}: {
  unreadCount: number
  isLoading: boolean
  onClick: () => void
}) {
  const intl = useIntl()
  return (
    <button
      type="button"
      aria-label={commaText([intl.formatMessage({ id: 'message.toNewest' }), unreadCount > 0 && localizeDigits(unreadCount)])}
      data-testid="to-end"
      onClick={onClick}
      className="absolute end-4 bottom-4 z-10 flex size-11 animate-[fade-in_150ms] items-center justify-center rounded-full border border-dividerBorder bg-background-backgroundPaper text-primary shadow-4 [--icon-color:var(--color-text-secondary)] hover:bg-background-backgroundLight"
    >
      {isLoading ? <Spinner className="size-6" /> : <ChevronDownIcon className="w-7" />}
      <CountBadge count={unreadCount} className="absolute -top-2 left-1/2 -translate-x-1/2" />
    </button>
  )
}
