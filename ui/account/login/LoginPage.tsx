/*
 * Holds the whole login: the typed values, errors, running request and current step live here, and
 * the step components draw them. Each submit function checks its required fields and sends its
 * request through run, which marks the step as busy and hands a refusal on to become an error. A
 * success leads to the next step or to setLoggedIn. The code step's resend is submitPhone again,
 * which looks at step to tell the two uses apart. The countries arrive later, together with a
 * number kept over a reload.
 */
import { type ReactNode, useEffect, useLayoutEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { keepTypedPhone, setLoggedIn, takeTypedPhone, whyLoggedOut } from '../../../app/account/login'
import { APP_VERSION, getWhitebrandValues } from '../../../app/brand'
import { UiStore } from '../../../app/frame/ui'
import { useSelected } from '../../../app/state'
import { getLanguage } from '../../../app/texts'
import { SplashLogo } from '../../kit/components/BrandLogo'
import { cx } from '../../kit/components/cx'
import { FullHeight } from '../../kit/components/FullHeight'
import { LatePart, lazyUnit } from '../../kit/lazy-unit'
import { ConnectionStateBar, useConnectionTold } from '../../main/shell/ConnectionStateBar'
import { CodeStep } from './CodeStep'
import { type Country, countryOf, defaultCode, loadCountries, shownPhone, splitPhone, wholePhone } from './countries'
import { takeEarlyLogin } from './early-login'
import { errorTextId } from './errors'
import { Illustration } from './Illustration'
import { LanguageChoice } from './LanguageChoice'
import { NameStep } from './NameStep'
import { PhoneStep } from './PhoneStep'

const BannedNumberDialog = lazyUnit(() => import('./BannedNumberDialog'))

/**
 * The length at which the first code sends itself. The button takes other lengths too.
 */
const CODE_LENGTH = 5

type Field = 'phone' | 'referral' | 'code' | 'password' | 'name' | 'surname'

/** Three steps lead into the program: phone number, code, and for a new account a name. */
export default function LoginPage() {
  const intl = useIntl()
  const connection = useConnectionTold()
  const isNight = useSelected(UiStore, (state) => state.isNightModeEnabled)
  const { isWhitebrand, homepage, hasReferralCode } = getWhitebrandValues()

  // Passed as a function, so React calls it for the first render and the reason stays the same
  // afterwards.
  const [reason] = useState(whyLoggedOut)
  const [step, setStep] = useState<'phone' | 'code' | 'name'>('phone')
  const [values, setValues] = useState<Record<Field, string>>({
    phone: '',
    referral: '',
    code: '',
    password: '',
    name: '',
    surname: '',
  })
  const [errors, setErrors] = useState<Partial<Record<Field, string>>>({})
  // The step whose request is running. While the code step is shown, 'phone' means a resend.
  const [busy, setBusy] = useState<'phone' | 'code' | 'name' | null>(null)
  const [hasPassword, setHasPassword] = useState(false)
  const [wasCodeSent, setCodeSent] = useState(false)
  // Undefined until a number is refused as banned, so the dialog isn't rendered before. After
  // that, true and false open and close it while it stays mounted.
  const [isBanned, setBanned] = useState<boolean>()
  const [countries, setCountries] = useState<readonly Country[]>([])
  const [country, setCountry] = useState<Country>()
  const usualCode = defaultCode(getLanguage())
  // Without a chosen country the language's usual code is used, so a number can be sent before the
  // list has loaded.
  const code = country?.code ?? usualCode

  // As a layout effect this runs once the form is in the DOM and before the browser paints it.
  useLayoutEffect(takeEarlyLogin, [])
  useEffect(() => {
    loadCountries(getLanguage()).then(
      (list) => {
        setCountries(list)
        // The kept number decides the country if it can be split; otherwise the usual code does.
        const typed = splitPhone(list, undefined, takeTypedPhone())
        setCountry(typed?.country ?? countryOf(list, defaultCode(getLanguage())))
        // Somebody may have typed before the list came, so a kept number fills only an empty
        // field.
        if (typed) setValues((before) => ({ ...before, phone: before.phone || typed.phone }))
      },
      (error) => console.error('The list of countries could not be loaded', error),
    )
  }, [])

  // Makes the change handler for one field. It clears that field's error and leaves the others.
  const change = (field: Field) => (value: string) => {
    setValues((before) => ({ ...before, [field]: value }))
    setErrors((before) => ({ ...before, [field]: undefined }))
    // The first whole code is sent as it is typed; after that the person decides.
    if (field === 'code' && value.length === CODE_LENGTH && !wasCodeSent && !hasPassword) void submitCode(value)
  }

  // A pasted number may bring its own code: +98 912 111 1111 switches the country to Iran, and the
  // field keeps the rest. What can't be split stays as typed.
  const changePhone = (typed: string) => {
    const parts = splitPhone(countries, country, typed)
    if (parts) setCountry(parts.country)
    change('phone')(parts?.phone ?? typed)
  }

  const fail = (field: Field, textId: string) => setErrors((before) => ({ ...before, [field]: intl.formatMessage({ id: textId }) }))
  // Spaces alone count as empty and mark the field as required. The value itself isn't trimmed.
  const isMissing = (field: Field) => {
    if (values[field].trim()) return false
    fail(field, 'formValidation.isRequired')
    return true
  }

  // Runs one request under a step's name. The refuse callback gets whatever was thrown and chooses
  // where to show it, so callers need no catch of their own for a failed request.
  async function run(name: 'phone' | 'code' | 'name', request: () => Promise<void>, refuse: (tag: unknown) => void): Promise<void> {
    // A second press during the same request does nothing, but a resend may start while a code is
    // being checked.
    if (busy === name) return
    setBusy(name)
    try {
      await request()
    } catch (tag) {
      // The engine rejects with the refusal's tag alone.
      if (typeof tag !== 'string') console.error('A step of the login failed', tag)
      // Comes before busy is cleared, so CodeStep sees the error by the time the resend ends.
      refuse(tag)
    } finally {
      // Clears only its own mark: another request may have set busy in the meantime.
      setBusy((now) => (now === name ? null : now))
    }
  }

  function submitPhone(): void {
    if (isMissing('phone')) return
    const phone = wholePhone(code, values.phone)
    void run(
      'phone',
      async () => {
        const state = await Api.requestSms(phone, hasReferralCode ? values.referral : '')
        setHasPassword(state === 'code_and_password')
        setErrors({})
        // A code from before would stand in the way of the new one; after "resend" its field marks it.
        if (step === 'phone') setValues((before) => ({ ...before, code: '' }))
        setStep('code')
      },
      (tag) => {
        // The dialog tells this one, so no field gets an error.
        if (tag === 'PHONE_NUMBER_BANNED') return setBanned(true)
        // After a resend the phone field isn't on the page, so the error goes to the code. A
        // refused referral code is shown at its own field if the brand has one.
        const field = step === 'code' ? 'code' : tag === 'REFERRAL_CODE_INVALID' && hasReferralCode ? 'referral' : 'phone'
        fail(field, errorTextId('phone', tag))
      },
    )
  }

  // The automatic sending passes the code in, because values in that render still lacks the last
  // digit. The button passes nothing and takes the stored code.
  async function submitCode(typed = values.code): Promise<void> {
    // Set before the checks, so even an empty attempt ends the automatic sending. Nothing sets it
    // back, also not going back to the phone step.
    setCodeSent(true)
    if (!typed) return fail('code', 'formValidation.isRequired')
    if (hasPassword && isMissing('password')) return
    await run(
      'code',
      async () => {
        const state = await (hasPassword ? Api.sendCode(typed, values.password) : Api.sendCode(typed))
        // A new account isn't logged in yet; that happens after signUp.
        if (state === 'signup') setStep('name')
        else if (state === 'logged_in') setLoggedIn()
      },
      (tag) => fail(tag === 'PASSWORD_INVALID' ? 'password' : 'code', errorTextId('code', tag)),
    )
  }

  // Only the name is required, and an empty surname is sent as an empty string. A refusal other
  // than NAME_INVALID is shown at the surname.
  function submitName(): void {
    if (isMissing('name')) return
    void run(
      'name',
      async () => {
        await Api.signUp(values.name, values.surname)
        setLoggedIn()
      },
      (tag) => fail(tag === 'NAME_INVALID' ? 'name' : 'surname', errorTextId('name', tag)),
    )
  }

  // The three elements are created at each render, but pages[step] alone is mounted. The typed
  // values survive a change of step because they are kept above.
  const pages: Record<typeof step, ReactNode> = {
    phone: (
      <PhoneStep
        countries={countries}
        country={country}
        setCountry={setCountry}
        code={code}
        values={values}
        errors={errors}
        changePhone={changePhone}
        changeReferral={change('referral')}
        hasReferralCode={hasReferralCode}
        isBusy={busy === 'phone'}
        submit={submitPhone}
      />
    ),
    code: (
      <CodeStep
        phone={shownPhone(code, values.phone)}
        value={values.code}
        error={errors.code}
        onChange={change('code')}
        password={hasPassword ? { value: values.password, error: errors.password, onChange: change('password') } : null}
        isBusy={busy === 'code'}
        isResending={busy === 'phone'}
        submit={() => void submitCode()}
        resend={submitPhone}
        back={() => setStep('phone')}
      />
    ),
    name: <NameStep values={values} errors={errors} change={change} isBusy={busy === 'name'} submit={submitName} />,
  }

  // The key on the step's wrapper builds it anew for each step, which starts the fade-in again. If
  // the banned dialog can't be loaded, its message goes to the phone field instead, so the refusal
  // is still told.
  return (
    <FullHeight fullWidth>
      <div className="main relative flex h-full w-full flex-col bg-background-backgroundPaper text-typo-primary">
        <main className="flex min-h-0 flex-1">
          <div className="flex min-w-0 flex-1 flex-col overflow-y-auto">
            <div className="m-auto flex w-full max-w-[25rem] flex-col items-stretch px-6 py-8">
              <SplashLogo isNight={isNight} className="mb-6 h-28 self-center object-contain" />
              {reason && step === 'phone' && (
                <p role="status" className="mb-6 rounded-lg bg-warning-light px-4 py-3 text-[#132029] text-sm leading-6">
                  {intl.formatMessage({ id: reason })}
                </p>
              )}
              {/* The first step stands there before the program does, and only goes on. */}
              <div key={step} className={cx('flex flex-col', step !== 'phone' && 'animate-[fade-in_200ms]')}>
                {pages[step]}
              </div>
            </div>
            <footer className="flex shrink-0 items-center justify-between gap-4 px-6 py-3 text-typo-secondary text-xs">
              <LanguageChoice
                beforeReload={() => {
                  // The country alone is the old language's, unless somebody has chosen it.
                  if (values.phone || code !== usualCode) keepTypedPhone(wholePhone(code, values.phone))
                }}
              />
              <span dir="ltr" className="flex gap-3">
                {!isWhitebrand && homepage && (
                  <a href={homepage} target="_blank" rel="noreferrer" className="hover:text-primary">
                    {homepage.replace('https://', '')}
                  </a>
                )}
                Ver {APP_VERSION}
              </span>
            </footer>
          </div>
          {!isWhitebrand && (
            <div className="hidden w-[58%] shrink-0 items-center justify-center bg-background-backgroundLight laptop:flex">
              <Illustration className="h-[80vh] w-full max-w-[46rem] px-12" />
            </div>
          )}
        </main>
        <ConnectionStateBar shown={connection} />
      </div>
      {isBanned !== undefined && (
        <LatePart onError={() => fail('phone', 'login.errors.numberBanned')}>
          <BannedNumberDialog isOpen={isBanned} onClose={() => setBanned(false)} />
        </LatePart>
      )}
    </FullHeight>
  )
}
