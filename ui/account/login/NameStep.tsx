/*
 * Draws the form that asks for a first name and a surname. It keeps nothing itself: the values,
 * error texts and busy flag come in as props, and typing and sending go back to the parent through
 * change and submit. While isBusy is set, both fields are disabled.
 */
import { useIntl } from 'react-intl'
import { Button } from '../../kit/components/Button'
import { TextField } from '../../kit/components/fields/TextField'
import { Typography } from '../../kit/components/Typography'

export function NameStep({
  values,
  errors,
  change,
  isBusy,
  submit,
}: {
  values: { name: string; surname: string }
  errors: { name?: string; surname?: string }
  /**
   * Called once per field while drawing, it must only return that field's handler; change('name')
   * must not alter state by itself.
   */
  change: (field: 'name' | 'surname') => (value: string) => void
  isBusy: boolean
  submit: () => void
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  return (
    <form
      noValidate
      className="flex flex-col"
      onSubmit={(event) => {
        // Without this the browser would send the form itself and load a page, losing what the
        // login holds.
        event.preventDefault()
        submit()
      }}
    >
      <Typography variant="subtitle1" component="h1" align="center" fontWeight="medium" className="mb-6 text-success">
        {text('login.welcome.nameHeader')}
      </Typography>
      <TextField
        labelId="login.yourName"
        value={values.name}
        onChange={change('name')}
        error={errors.name}
        showError
        disabled={isBusy}
        autoFocus
        autoComplete="given-name"
        testId="login-name"
      />
      <TextField
        labelId="login.yourSurname"
        value={values.surname}
        onChange={change('surname')}
        error={errors.surname}
        showError
        disabled={isBusy}
        autoComplete="family-name"
        testId="login-surname"
      />
      <Button type="submit" variant="contained" size="large" fullWidth isBusy={isBusy} data-testid="submit-name">
        {text('button.signIn')}
      </Button>
    </form>
  )
}
