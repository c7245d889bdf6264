/*
 * Draws the form that asks for a country, a phone number and, if hasReferralCode is set, a
 * referral code. The parent holds the values and does the sending; each edit goes up through its
 * own callback and comes back as a prop. The calling code is shown beside the number field and is
 * not part of values.phone.
 */
import { useIntl } from 'react-intl'
import { isRtl, localizeDigits } from '../../../app/texts'
import { Button } from '../../kit/components/Button'
import { CodeField } from '../../kit/components/fields/CodeField'
import { TextField } from '../../kit/components/fields/TextField'
import { CountryField } from './CountryField'
import type { Country } from './countries'
import { StepHeader } from './StepHeader'
import { useFocusWhen } from './use-focus-when'

export function PhoneStep({
  countries,
  country,
  setCountry,
  code,
  values,
  errors,
  changePhone,
  changeReferral,
  hasReferralCode,
  isBusy,
  submit,
}: {
  countries: readonly Country[]
  country: Country | undefined
  setCountry: (country: Country) => void
  /**
   * Separate from country, which may be undefined; the prefix beside the number is drawn from this
   * alone.
   */
  code: string
  values: { phone: string; referral: string }
  errors: { phone?: string; referral?: string }
  changePhone: (phone: string) => void
  changeReferral: (code: string) => void
  hasReferralCode: boolean
  isBusy: boolean
  submit: () => void
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // The number gets the focus at first and each time isBusy falls back to false, even when the
  // error belongs to the referral code.
  const field = useFocusWhen(!isBusy)
  // Without dir="ltr" a right-to-left page would show "+98" as "98+". Digits are localized for
  // display only; the code prop stays as it came.
  const prefix = (
    <span dir="ltr" className="text-base">
      {localizeDigits(code)}
    </span>
  )
  return (
    <form
      noValidate
      className="flex flex-col"
      onSubmit={(event) => {
        event.preventDefault()
        submit()
      }}
    >
      <StepHeader title={text('login.welcome.phoneNumberFirstHeader')}>{text('login.welcome.phoneNumberSecondHeader')}</StepHeader>
      <CountryField countries={countries} value={country} onChange={setCountry} disabled={isBusy} />
      <CodeField
        // Numbers run from left to right in every language, and the country's code stands before them.
        {...(isRtl() ? { unit: prefix } : { start: prefix })}
        className="mt-3 [&_input]:h-12 [&_input]:px-2 [&_input]:text-left [&_input]:text-base"
        value={values.phone}
        onChange={changePhone}
        error={errors.phone}
        showError
        disabled={isBusy}
        ref={field}
        autoComplete="tel-national"
        maxLength={20}
        takesPlus
        placeholder={text('login.phone')}
        testId="phone-number"
      />
      {hasReferralCode && (
        <TextField
          labelId="login.welcome.referralCode"
          isLatin
          value={values.referral}
          onChange={changeReferral}
          error={errors.referral}
          showError
          disabled={isBusy}
        />
      )}
      <Button type="submit" variant="contained" size="large" fullWidth isBusy={isBusy} data-testid="submit-phone">
        {text('button.submit')}
      </Button>
    </form>
  )
}
