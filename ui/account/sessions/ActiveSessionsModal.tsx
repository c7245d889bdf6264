import { useEffect } from 'react'
import { useIntl } from 'react-intl'
import type { JsSession } from '../../../api'
import { checkOnline } from '../../../app/failures'
import { useStore } from '../../../app/state'
import { formatDateByLocale } from '../../../app/texts'
import { Button } from '../../kit/components/Button'
import { cx } from '../../kit/components/cx'
import { IconButton } from '../../kit/components/IconButton'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { CloseIcon, SessionsIcon } from '../../kit/icons'
import { loadSessions, SessionStore, terminateAllSessions, terminateSession } from '../../main/actions/sessions'
import type { DialogProps } from '../../main/modals/dialog'
import { deviceName, isPhone } from './device-name'
import { ListState } from './ListState'

/** The devices on which the account is logged in. */
export default function ActiveSessionsModal({ isOpen, onClose }: DialogProps<'activeSessions'>) {
  const intl = useIntl()
  const { sessions, isLoading, isFailed } = useStore(SessionStore)
  useEffect(() => void loadSessions(), [])
  return (
    <ModalFrame isOpen={isOpen} onClose={onClose} width="xs" titleFormattedMessageId="modals.activeSessions.title" testId="active-sessions">
      <Button
        variant="tonal"
        color="error"
        fullWidth
        isBusy={isLoading && sessions.length > 0}
        disabled={!sessions.some(({ holder }) => holder !== 'THIS_DEVICE')}
        onPress={() => checkOnline() && void terminateAllSessions()}
        data-testid="close-all-sessions"
      >
        {intl.formatMessage({ id: 'modals.activeSessions.closeAllSessions' })}
      </Button>
      <ListState isLoading={isLoading && sessions.length === 0} isFailed={isFailed} onRetry={() => void loadSessions()} />
      <ul className="pt-2">
        {sessions.map((session) => (
          <Session key={session.id} session={session} isBusy={isLoading} />
        ))}
      </ul>
    </ModalFrame>
  )
}

function Session({ session, isBusy }: { session: JsSession; isBusy: boolean }) {
  const intl = useIntl()
  const isHere = session.holder === 'THIS_DEVICE'
  return (
    <li className={cx('flex min-h-16 items-center gap-4 py-2 [--icon-color:var(--color-text-secondary)]', isHere && 'text-primary')}>
      <SessionsIcon color={isHere ? 'primary' : 'secondary'} className="w-6 shrink-0" />
      <div className="min-w-0 flex-1">
        <div dir="auto" className={cx('truncate page-side font-medium text-sm leading-6', !isHere && 'text-typo-primary')}>
          {[!isPhone(session.deviceTitle) && session.appTitle, deviceName(session.deviceTitle)].filter(Boolean).join(' · ')}
        </div>
        <div className={cx('text-xs leading-5', !isHere && 'text-typo-secondary')}>
          {isHere && `${intl.formatMessage({ id: 'preferences.security.sessions.current' })} · `}
          {formatDateByLocale(session.authTime, 'D MMMM YYYY, HH:mm', 'jD jMMMM jYYYY، HH:mm')}
        </div>
      </div>
      {!isHere && (
        <IconButton
          size="small"
          edge="end"
          disabled={isBusy}
          aria-label={intl.formatMessage({ id: 'preferences.security.sessions.terminate' })}
          onPress={() => checkOnline() && void terminateSession(session.id)}
        >
          <CloseIcon fontSize="small" />
        </IconButton>
      )}
    </li>
  )
}
