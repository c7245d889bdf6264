// @vitest-environment jsdom
import { cleanup, configure, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { applyOperations } from '../../../api'
import { LoginStore } from '../../../app/account/login'
import { EngineStore } from '../../../app/start/engine'
import { getMessages, loadTexts } from '../../../app/texts'
import { show } from '../../kit/testing'
import { countryOf, loadCountries } from './countries'
import LoginPage from './LoginPage'

/**
 * These three mocks answer with the shortest way in: a code without a password, then logged in. A
 * test queues another answer for one call with mockResolvedValueOnce or mockRejectedValueOnce.
 */
const requestSms = vi.fn(async (_phone: string, _referral?: string): Promise<'code' | 'code_and_password'> => 'code')
const sendCode = vi.fn(async (_code: string, _password?: string): Promise<'signup' | 'logged_in'> => 'logged_in')
const signUp = vi.fn(async (_name: string, _surname: string) => 'logged_in' as const)

// Dialogs and tables are fetched on first use, on a machine that may be busy.
configure({ asyncUtilTimeout: 10_000 })

// The language also decides the calling code that the page starts with, so the tests below count
// on English and +44.
beforeAll(async () => {
  localStorage.setItem('prefs_language', 'en')
  await loadTexts('en')
  EngineStore.set('ready')
})
// Clearing the mocks empties their call records, so each test counts its own calls. LoginStore
// lives outside the page and has to go back to false, or a login in one test would satisfy the
// next.
beforeEach(() => {
  vi.clearAllMocks()
  applyOperations({ requestSms, sendCode, signUp, getUid: () => 0, bindConnectState: () => ({ unbind() {} }) })
  LoginStore.set(false)
  show(<LoginPage />, getMessages())
})
afterEach(cleanup)

/**
 * Sets the whole value in one event, as a paste does, and not key by key.
 */
const type = (testId: string, value: string) => fireEvent.change(screen.getByTestId(testId), { target: { value } })
const press = (testId: string) => fireEvent.click(screen.getByTestId(testId))

async function reachCode(phone = '۰۹۱۲ ۱۱۱ ۱۱۱۱'): Promise<void> {
  type('phone-number', phone)
  press('submit-phone')
  await screen.findByTestId('login-code')
}

test('the number goes out with its country, whichever digits it was typed in', async () => {
  press('submit-phone')
  await screen.findByText('This field is required')
  expect(requestSms).not.toHaveBeenCalled()
  await reachCode()
  // Under +44 the spaces go, the digits turn Latin and the leading zero stays: 0912 111 1111
  // becomes +4409121111111. The second argument is the referral code, empty here.
  expect(requestSms).toHaveBeenCalledWith('+4409121111111', '')
})

// Each row holds the typed text and the number that must go out. The first three bring their code
// with + or 00 and lose the other signs. 447700900000 starts with the chosen country's code and
// isn't given it twice, while 4470090000 is taken for a local number and gets 44 before it.
test.each([
  ['+98 912 111 1111', '+989121111111'],
  ['۰۰۹۸۹۱۲۱۱۱۱۱۱۱', '+989121111111'],
  ['\u200e+90 (532) 000-1122', '+905320001122'],
  ['447700900000', '+447700900000'],
  ['4470090000', '+444470090000'],
])('a number that was pasted with its code goes out once: %s', async (typed, whole) => {
  // Splitting a number needs the countries and the chosen one, and both arrive after the first
  // render.
  await waitFor(() => expect(screen.getByTestId('country-select').textContent).toContain('United Kingdom'))
  await reachCode(typed)
  expect(requestSms).toHaveBeenCalledWith(whole, '')
})

test('the first whole code sends itself, later ones wait for the button', async () => {
  await reachCode()
  // Queued before the typing, because the fifth digit sends the code at once.
  sendCode.mockRejectedValueOnce('PHONE_CODE_INVALID')
  type('login-code', '1234')
  expect(sendCode).not.toHaveBeenCalled()
  type('login-code', '12345')
  await screen.findByText('Invalid code')
  await waitFor(() => expect(document.activeElement).toBe(screen.getByTestId('login-code')))
  // Behind the wrong one the next would be eight digits long.
  press('login-back')
  press('submit-phone')
  expect(((await screen.findByTestId('login-code')) as HTMLInputElement).value).toBe('')
  type('login-code', '54321')
  // Still the one refused attempt: the second code was whole too, but didn't send itself.
  expect(sendCode).toHaveBeenCalledTimes(1)
  press('submit-code')
  await waitFor(() => expect(LoginStore.getState()).toBe(true))
})

test('an account with a password asks for it beside the code', async () => {
  requestSms.mockResolvedValueOnce('code_and_password')
  await reachCode()
  // A known password turns off the automatic sending, so five digits wait for the button.
  type('login-code', '12345')
  press('submit-code')
  await waitFor(() => expect(document.activeElement).toBe(screen.getByTestId('login-password')))
  // The empty password field stops the request before it leaves.
  expect(sendCode).not.toHaveBeenCalled()
  sendCode.mockRejectedValueOnce('PASSWORD_INVALID')
  type('login-password', 'wrong')
  press('submit-code')
  await screen.findByText('Wrong password')
  type('login-password', 'right one')
  press('submit-code')
  await waitFor(() => expect(LoginStore.getState()).toBe(true))
  expect(sendCode).toHaveBeenLastCalledWith('12345', 'right one')
})

test('a refused new code keeps what was typed; a new account gives its name', async () => {
  await reachCode()
  type('login-code', '123')
  // A resend is the same requestSms call, so its refusal is queued there. The error shows at the
  // code field and 123 stays in it.
  requestSms.mockRejectedValueOnce('CODE_WAIT')
  press('resend-code')
  await screen.findByText('Try to request code later')
  expect((screen.getByTestId('login-code') as HTMLInputElement).value).toBe('123')

  sendCode.mockResolvedValueOnce('signup')
  // The resend doesn't count as sending a code, so the fifth digit still sends this one by itself.
  type('login-code', '12345')
  type(await screen.findByTestId('login-name').then(() => 'login-name'), 'Anna')
  press('submit-name')
  await waitFor(() => expect(signUp).toHaveBeenCalledWith('Anna', ''))
})

test('a banned number is told so, and nothing else changes', async () => {
  requestSms.mockRejectedValueOnce('PHONE_NUMBER_BANNED')
  type('phone-number', '7700900000')
  press('submit-phone')
  await screen.findByTestId('banned-number')
  // The phone field is still there with its number, so the page hasn't left the first step.
  expect((screen.getByTestId('phone-number') as HTMLInputElement).value).toBe('7700900000')
})

// The numbers of rows are exact, so a country added to or taken from a list has to be counted here
// too.
test.each([
  { language: 'fa', rows: 234, name: 'ایران' },
  { language: 'en', rows: 234, name: 'Iran' },
  { language: 'ar', rows: 234, name: 'إيران' },
  { language: 'tr', rows: 289, name: 'İran' },
])('the countries in $language', async ({ language, rows, name }) => {
  const countries = await loadCountries(language)
  expect(countries).toHaveLength(rows)
  expect(countryOf(countries, '+98')?.name).toBe(name)
  expect(countryOf(countries, '+44')?.flag).toContain('1f1ec-1f1e7')
})
