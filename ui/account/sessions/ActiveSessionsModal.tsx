/*
 * Shows the account's sessions from SessionStore, asks for a fresh load when the dialog mounts,
 * and lets its user end one other session or the others together. Both kinds of button go through
 * end, which wants a connection, asks, looks at the connection again and then runs the action it
 * was given. Neither button changes the list itself: the rows follow the store. Its isLoading also
 * holds the buttons back, so no second ending starts from here during a load.
 */
import { useEffect } from 'react'
import { useIntl } from 'react-intl'
import type { JsSession } from '../../../api'
import { checkOnline } from '../../../app/failures'
import { ask } from '../../../app/modals'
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

/**
 * On a phone the first part becomes false, and filter drops it along with empty strings, so no
 * stray dot is left. With the appTitle "Web", a title that starts with "Mozilla/" and names
 * Windows and Firefox/ gives "Web · Firefox, Windows"; an Android browser's gives just its browser
 * and system.
 */
const nameOf = ({ appTitle, deviceTitle }: JsSession): string =>
  [!isPhone(deviceTitle) && appTitle, deviceName(deviceTitle)].filter(Boolean).join(' · ')

/** A device that was without a network may hold what its person has written there since. It goes with the login. */
async function end(sessions: readonly JsSession[], run: () => Promise<void>): Promise<void> {
  // Asked before the question, so that nobody confirms something that can't be carried out.
  if (!checkOnline()) return
  const question = { what: sessions.map(nameOf).join('\n'), answerId: 'preferences.security.sessions.terminate' }
  // The question may stand open for long and the connection may go meanwhile, hence the second
  // look before run.
  if ((await ask('modal.confirm.endSession', question)) && checkOnline()) await run()
}

/** The devices on which the account is logged in. */
export default function ActiveSessionsModal({ isOpen, onClose }: DialogProps<'activeSessions'>) {
  const intl = useIntl()
  // One isLoading serves two looks: the spinner while there are no sessions yet, and a busy button
  // once there are some.
  const { sessions, isLoading, isFailed } = useStore(SessionStore)
  useEffect(() => void loadSessions(), [])
  // These fill the question's list, and with none of them the button is disabled.
  // terminateAllSessions isn't given them.
  const others = sessions.filter(({ holder }) => holder !== 'THIS_DEVICE')
  return (
    <ModalFrame isOpen={isOpen} onClose={onClose} width="xs" titleFormattedMessageId="modals.activeSessions.title" testId="active-sessions">
      <Button
        variant="tonal"
        color="error"
        fullWidth
        isBusy={isLoading && sessions.length > 0}
        disabled={others.length === 0}
        onPress={() => void end(others, terminateAllSessions)}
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
  // The row of this device is coloured, says that it is the current one and has no button to end
  // it.
  const isHere = session.holder === 'THIS_DEVICE'
  return (
    <li className={cx('flex min-h-16 items-center gap-4 py-2 [--icon-color:var(--color-text-secondary)]', isHere && 'text-primary')}>
      <SessionsIcon color={isHere ? 'primary' : 'secondary'} className="w-6 shrink-0" />
      <div className="min-w-0 flex-1">
        <div dir="auto" className={cx('truncate page-side font-medium text-sm leading-6', !isHere && 'text-typo-primary')}>
          {nameOf(session)}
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
          onPress={() => void end([session], () => terminateSession(session.id))}
        >
          <CloseIcon fontSize="small" />
        </IconButton>
      )}
    </li>
  )
}
