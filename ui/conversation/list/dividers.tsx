import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { cx } from '../../kit/components/cx'
import { LockIcon } from '../../kit/icons'

const PILL = 'rounded-full bg-black/55 px-3 text-white text-xs leading-6'

export const DateDivider = ({ label }: { label: string }) => (
  <div data-uncopied="" className="flex justify-center py-2" data-testid="day-divider">
    <span className={cx(PILL, 'font-medium')}>{label}</span>
  </div>
)

/** Where the unread messages began. Faded, it keeps its room. */
export function UnreadDivider({ isShown }: { isShown: boolean }) {
  const intl = useIntl()
  return (
    <div
      data-uncopied=""
      data-testid={isShown ? 'unread-divider' : undefined}
      aria-hidden={!isShown}
      className={cx(
        'my-2 bg-background-backgroundPaper/85 text-center font-medium text-primary text-xs leading-7 transition-opacity duration-500',
        !isShown && 'opacity-0',
      )}
    >
      {capital(intl.formatMessage({ id: 'message.unread' }))}
    </div>
  )
}

/** Above the first message that is here, where the ones before it can't be had now. */
export function OfflineNotice() {
  const intl = useIntl()
  return (
    <div data-uncopied="" className="flex justify-center pt-4 pb-2" data-testid="older-offline">
      <span className={PILL}>{intl.formatMessage({ id: 'message.olderOffline' })}</span>
    </div>
  )
}

/** Above the very first message of a conversation. */
export function SafeChatNotice() {
  const intl = useIntl()
  return (
    <div data-uncopied="" className="flex justify-center pt-4 pb-2" data-testid="safe-notice">
      <span className="flex items-center gap-1.5 rounded-full bg-success px-3 text-success-contrastText text-xs leading-6 [--icon-color:var(--color-success-contrast-text)]">
        <LockIcon className="w-3.5" />
        {intl.formatMessage({ id: 'message.safe' })}
      </span>
    </div>
  )
}
