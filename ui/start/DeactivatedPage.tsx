/*
 * Tells the user that this tab has been put out of use, and leaves for the start address when that
 * is not the case.
 */
import { useIntl } from 'react-intl'
import { Navigate } from 'react-router'
import { isDeactivated } from '../../app/start/tabs'
import { EmptyScreen } from '../kit/components/EmptyScreen'
import { SessionsIcon } from '../kit/icons'

/** Another tab has taken over; only one may have the engine. */
export function DeactivatedPage() {
  const intl = useIntl()
  // Covers somebody who opens or reloads this address directly; replace keeps it out of the
  // history, so going back does not return here.
  if (!isDeactivated()) return <Navigate to="/" replace />
  return (
    <main className="main flex h-screen bg-background-background">
      <EmptyScreen
        picture={<SessionsIcon className="w-16 opacity-80" />}
        title={intl.formatMessage({ id: 'main.deactivated.header' })}
        text={
          <>
            {intl.formatMessage({ id: 'main.deactivated.subHeader' })}
            <br />
            {intl.formatMessage({ id: 'start.returns' })}
          </>
        }
      />
    </main>
  )
}
