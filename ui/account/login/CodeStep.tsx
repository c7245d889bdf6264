/*
 * Draws the login step in which the code is typed, with a password field when the account has one.
 * It keeps no typed values: LoginPage owns them, sends the requests and passes errors and busy
 * flags back. What this step adds is the focus: its effects wait until a request is over and then
 * move to the field that has to be corrected.
 */
import { useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { localizeDigits } from '../../../app/texts'
import { Button } from '../../kit/components/Button'
import { CodeField } from '../../kit/components/fields/CodeField'
import { TextField } from '../../kit/components/fields/TextField'
import { useLayer } from '../../kit/hooks/layers'
import { StepHeader } from './StepHeader'
import { useFocusWhen } from './use-focus-when'

/** Whether the code has been sent once more. */
function useResent(isResending: boolean, hasFailed: boolean): boolean {
  const [wasResent, setResent] = useState(false)
  // Holds the flag of the previous run, so the effect can tell the end of a resend from a step
  // that wasn't resending.
  const wasResending = useRef(isResending)
  useEffect(() => {
    // Only the change from true to false counts, and a failed resend takes back the notice of an
    // earlier one. The error has to be set no later than isResending goes down, as LoginPage's run
    // does, or a failure would count as sent.
    if (wasResending.current && !isResending) setResent(!hasFailed)
    wasResending.current = isResending
  }, [isResending, hasFailed])
  return wasResent
}

export function CodeStep({
  phone,
  value,
  error,
  onChange,
  password,
  isBusy,
  isResending,
  submit,
  resend,
  back,
}: {
  phone: string
  value: string
  error: string | undefined
  onChange: (code: string) => void
  /** For accounts that have one beside the code. */
  password: { value: string; error: string | undefined; onChange: (password: string) => void } | null
  isBusy: boolean
  isResending: boolean
  submit: () => void
  resend: () => void
  back: () => void
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const field = useFocusWhen(!isBusy)
  const wasResent = useResent(isResending, Boolean(error))
  // Whoever goes back on a phone wants to mend the number.
  useLayer(true, { close: back })
  // The next code takes the place of a wrong or old one.
  useEffect(() => {
    if (isBusy || isResending || !(error || wasResent)) return
    field.current?.focus()
    // With the old digits selected, the first one typed replaces them all.
    field.current?.select()
  }, [error, isBusy, isResending, wasResent, field])
  const passwordField = useRef<HTMLInputElement & HTMLTextAreaElement>(null)
  // Taken out of the object because LoginPage builds that object anew at each render. As a
  // dependency it would run the effect each time and pull the focus back here.
  const passwordError = password?.error
  // isBusy is a dependency too, so a second refusal with the same text focuses the field again.
  // When both effects act in one pass, this one comes later and the password gets the focus.
  useEffect(() => {
    if (!isBusy && passwordError) passwordField.current?.focus()
  }, [isBusy, passwordError])
  return (
    <form
      noValidate
      className="flex flex-col"
      onSubmit={(event) => {
        // Without this the browser would submit the form by itself and leave the page.
        event.preventDefault()
        submit()
      }}
    >
      <StepHeader title={text('login.welcome.codeFirstHeader')}>
        {text('login.welcome.codeSecondHeader')}
        <span dir="ltr" className="mt-1 block font-medium text-typo-primary [unicode-bidi:bidi-override]">
          {localizeDigits(phone)}
        </span>
      </StepHeader>
      <CodeField
        className="text-center [&_input]:h-14 [&_input]:text-center [&_input]:font-medium [&_input]:text-2xl [&_input]:tracking-[0.4em]"
        value={value}
        onChange={onChange}
        error={error}
        showError
        disabled={isBusy}
        ref={field}
        autoComplete="one-time-code"
        maxLength={8}
        aria-label={text('login.welcome.codeFirstHeader')}
        testId="login-code"
      />
      {password && (
        <TextField
          labelId="login.welcome.password"
          type="password"
          {...password}
          ref={passwordField}
          showError
          disabled={isBusy}
          autoComplete="current-password"
          testId="login-password"
        />
      )}
      <Button type="submit" variant="contained" size="large" fullWidth isBusy={isBusy} data-testid="submit-code">
        {text('button.confirmCode')}
      </Button>
      <div className="mt-3 flex justify-between">
        <Button onPress={back} data-testid="login-back">
          {text('button.back')}
        </Button>
        <Button onPress={resend} isBusy={isResending} data-testid="resend-code">
          {text('button.resend')}
        </Button>
      </div>
      <p role="status" className="min-h-6 pt-2 text-center text-sm text-typo-secondary">
        {wasResent && text('login.welcome.codeSentAgain')}
      </p>
    </form>
  )
}
