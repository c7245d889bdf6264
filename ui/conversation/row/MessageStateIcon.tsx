import { FormattedMessage } from 'react-intl'
import type { MessageState } from '../../../app/messages/message'
import { CheckIcon, ClockIcon, DoubleCheckIcon, ErrorIcon } from '../../kit/icons'

const ACCENT = 'var(--link)'
const QUIET = 'var(--quiet)'

/** How far an own message got. */
export function MessageStateIcon({ state }: { state: MessageState }) {
  switch (state) {
    case 'pending':
      return <ClockIcon color={QUIET} className="w-3.5" data-state={state} />
    case 'sent':
    case 'unknown':
      return <CheckIcon color={ACCENT} className="w-4" data-state={state} />
    case 'received':
      return <CheckIcon color={QUIET} className="w-4" data-state={state} />
    case 'read':
      return <DoubleCheckIcon color={ACCENT} className="w-4" data-state={state} />
    case 'error':
      return (
        <span className="inline-flex items-center gap-1 text-(--failed) [--failed:var(--on-dark-error,var(--color-error))]">
          <FormattedMessage id="message.notSent" />
          <ErrorIcon color="var(--failed)" className="w-4" data-state={state} />
        </span>
      )
  }
}
