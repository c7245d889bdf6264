/*
 * Draws how far an own message got as a small icon. The colours are CSS variables, so a bubble
 * with a colour of its own, or the dark pill of a bare one, can restyle the icons from outside. A
 * pending message that uploads nothing goes to a component with a timer, which adds a reason once
 * the wait grows long.
 */
import { useEffect, useState } from 'react'
import { FormattedMessage, useIntl } from 'react-intl'
import type { MessageState } from '../../../app/messages/message'
import { CheckIcon, ClockIcon, DoubleCheckIcon, ErrorIcon } from '../../kit/icons'
import { useKitTexts } from '../../kit/texts'

const ACCENT = 'var(--link)'
const QUIET = 'var(--quiet)'

const LONG_WAIT = 10_000

/** How far an own message got. */
export function MessageStateIcon({ state, isUploading = false }: { state: MessageState; isUploading?: boolean }) {
  const text = useKitTexts()
  switch (state) {
    case 'pending':
      // When an upload ends and the message is still pending, Waiting mounts only then, so its ten
      // seconds don't include the upload.
      return isUploading ? <ClockIcon color={QUIET} className="w-3.5" data-state={state} aria-label={text('statePending')} /> : <Waiting />
    case 'sent':
    case 'unknown':
      return <CheckIcon color={ACCENT} className="w-4" data-state={state} aria-label={text('stateSent')} />
    case 'received':
      // The label is the same as for a sent message; only the colour and data-state tell the two
      // apart.
      return <CheckIcon color={QUIET} className="w-4" data-state={state} aria-label={text('stateSent')} />
    case 'read':
      return <DoubleCheckIcon color={ACCENT} className="w-4" data-state={state} aria-label={text('stateRead')} />
    case 'error':
      return (
        <span className="inline-flex items-center gap-1 text-(--failed) [--failed:var(--on-dark-error,var(--color-error))]">
          <FormattedMessage id="message.notSent" />
          <ErrorIcon color="var(--failed)" className="w-4" data-state={state} />
        </span>
      )
  }
}

/** A dead line shows only after a while; until then this says why nothing happens. */
function Waiting() {
  const [isLong, setLong] = useState(false)
  const intl = useIntl()
  useEffect(() => {
    const timer = setTimeout(() => setLong(true), LONG_WAIT)
    return () => clearTimeout(timer)
  }, [])
  const reason = isLong ? intl.formatMessage({ id: 'message.waiting' }) : undefined
  // The foot around it takes no pointer events, so without pointer-events-auto the title would
  // never show on hover.
  return (
    <span title={reason} className="pointer-events-auto inline-flex">
      <ClockIcon color={QUIET} className="w-3.5" data-state="pending" />
      {reason && <span className="sr-only">{reason}</span>}
    </span>
  )
}
