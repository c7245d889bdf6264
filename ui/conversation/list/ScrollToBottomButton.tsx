import { useIntl } from 'react-intl'
import { unreadAfter } from '../../../app/chat/message-list'
import { useSelected } from '../../../app/state'
import { commaText, localizeDigits } from '../../../app/texts'
import { CountBadge } from '../../kit/components/CountBadge'
import { Spinner } from '../../kit/components/Spinner'
import { ChevronDownIcon } from '../../kit/icons'
import { useChat } from '../chat-context'

/** The way back to the newest messages, with the number of those that weren't read. */
export function ScrollToBottomButton({ isLoading, onClick }: { isLoading: boolean; onClick: () => void }) {
  const intl = useIntl()
  const chat = useChat()
  const isThread = Boolean(chat.target()?.parentId)
  const unreadCount = useSelected(chat.messages, (state) => (isThread ? 0 : unreadAfter(state, state.readByMeDate)))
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
