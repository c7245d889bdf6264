import { useIntl } from 'react-intl'
import { localizeDigits } from '../../../app/texts'
import { Button } from '../../kit/components/Button'
import { CodeField } from '../../kit/components/fields/CodeField'
import { StepHeader } from './StepHeader'
import { useFocusWhen } from './use-focus-when'

export function CodeStep({
  phone,
  value,
  error,
  onChange,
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
  isBusy: boolean
  isResending: boolean
  submit: () => void
  resend: () => void
  back: () => void
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const field = useFocusWhen(!isBusy)
  return (
    <form
      noValidate
      className="flex flex-col"
      onSubmit={(event) => {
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
    </form>
  )
}
