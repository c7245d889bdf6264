/*
 * Offers signing up for the course and follows the request until it is confirmed. What is shown is
 * derived from two things: whether the button was pressed here, and the member's own record among
 * `students`. Pressing leads from `notSigned` to `signUpPending`, and a record that is no longer
 * new to `signed`, which closes by itself.
 */
import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../api'
import type { UiPeer } from '../../app/peers/peer'
import { capital } from '../../app/texts'
import { Button } from '../../ui/kit/components/Button'
import { IconButton } from '../../ui/kit/components/IconButton'
import { CloseIcon, GraduationCapIcon } from '../../ui/kit/icons'
import { courseItems, type Student } from './course'

/**
 * Milliseconds the confirmation stays before the banner closes.
 */
const DONE_FOR = 4000

/** Asks a member to sign up, and says how it went. Not shown to those who have signed up. */
export function EducationSignUpBanner({ peer, students }: { peer: UiPeer; students: readonly Student[] }) {
  const intl = useIntl()
  const [wasPressed, setPressed] = useState(false)
  const [isClosed, setClosed] = useState(false)
  const own = students.find(({ uid }) => uid === Api.getUid())
  // Needs the press as well, so only a sign-up made in this banner is confirmed to the member.
  const isDone = wasPressed && own !== undefined && !own.isNew
  useEffect(() => {
    if (!isDone) return
    const timer = setTimeout(() => setClosed(true), DONE_FOR)
    return () => clearTimeout(timer)
  }, [isDone])
  // A record without a press here means the sign-up was made before or elsewhere, and there is
  // nothing to ask.
  if (isClosed || (own && !wasPressed)) return null
  const signUp = () => {
    // Set before sending, so the button is gone at once and can't be pressed twice. A failure
    // takes it back, which offers the button again unless a record has come.
    setPressed(true)
    courseItems.add(peer, 'profile_info', {}).sent.catch(() => setPressed(false))
  }
  const state = own && !own.isNew ? 'signed' : own || wasPressed ? 'signUpPending' : 'notSigned'
  return (
    <div
      role="status"
      data-testid="educationSignUp-snackbar"
      className="m-3 flex items-center gap-3 self-center rounded-2xl bg-background-backgroundPaper py-2 ps-4 pe-2 text-sm shadow-4 [--icon-color:var(--color-primary)]"
    >
      <GraduationCapIcon className="w-6 shrink-0" />
      <span className="min-w-0 flex-1 text-typo-primary">
        {capital(intl.formatMessage({ id: `education.educationSignUp.${state}Text` }))}
      </span>
      {state === 'notSigned' && (
        <Button variant="contained" size="small" onPress={signUp} data-testid="education-signup">
          {intl.formatMessage({ id: 'education.educationSignUp.signUpButton' })}
        </Button>
      )}
      {state !== 'signUpPending' && (
        <IconButton
          size="small"
          aria-label={intl.formatMessage({ id: 'button.close' })}
          tooltip={false}
          onPress={() => setClosed(true)}
          data-testid="educationSignUp-closeButton"
        >
          <CloseIcon fontSize="small" />
        </IconButton>
      )}
    </div>
  )
}
