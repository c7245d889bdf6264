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
      return <ErrorIcon color="error" className="w-4" data-state={state} />
  }
}
