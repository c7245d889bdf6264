/*
 * Goes through the login with the keyboard, with refused codes on the way, and through a login
 * that the service no longer knows. Both tests use one started program, each with a page of its
 * own. The second reaches into the service's own tables, then lets the page find out by itself.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ValidateCode } from '../../engine/schema'
import type { Service } from '../../gateway/service'
import { logIn, type Program, startProgram } from '../program'

let program: Program
/**
 * Filled in by the seed function while the program starts, as the second test needs the store
 * behind the gateway.
 */
let service: Service
beforeAll(async () => {
  program = await startProgram({
    seed: ({ scene }) => {
      service = scene.service
    },
  })
})
afterAll(() => program?.close())

test('a wrong and an expired code say so, and somebody new gets in with a name', async () => {
  const page = await program.open({ viewport: { width: 400, height: 760 } })
  // By hand, without waiting for the list.
  await page.locator('#early-login').waitFor({ state: 'detached' })
  await page.getByTestId('country-select').press('Enter')
  await page.keyboard.type('98')
  await page.getByRole('option', { name: 'ایران' }).waitFor()
  await page.keyboard.press('Enter')
  await page.getByRole('option').waitFor({ state: 'detached' })
  // The button has the keyboard back a frame after its list is gone.
  await page.locator('[data-testid=country-select]:focus').waitFor()
  await page.keyboard.press('Tab')
  // Persian digits have to be taken as a number too.
  await page.keyboard.type('۹۳۵۱۲۳۴۵۶۷')
  await page.keyboard.press('Enter')
  const code = page.getByTestId('login-code')
  await code.fill('99999')
  await page.getByText('کد درست نیست').waitFor()
  // Set only after the wrong code was refused, or that attempt would have used up the prepared
  // failure.
  program.gateway.failNext('PHONE_CODE_EXPIRED', ValidateCode.header)
  await code.fill('12345')
  await page.keyboard.press('Enter')
  await page.getByText('اعتبار کد به پایان رسیده است').waitFor()
  await page.keyboard.press('Enter')
  await page.getByTestId('login-name').fill('نیلوفر')
  await page.keyboard.press('Enter')
  await page.waitForURL(/#\/im/)
  // The refusals stand in the log, nothing else.
  expect(program.complaints.filter((line) => !line.startsWith('Authentication: '))).toEqual([])
})

test('whoever the service has forgotten is led to a new login, and finds there what he had written', async () => {
  const page = await program.open()
  const openChat = () => page.getByTestId('recent-item').filter({ hasText: 'Daniel Novak' }).first().click()
  await logIn(page, '9121111111')
  await openChat()
  // As after older data were put back there.
  for (const table of ['keys', 'logins']) service.store.run(`DELETE FROM ${table}`)
  // The logins are gone and the gateway is away before he writes, so the message can't be sent and
  // has to wait in the page.
  await program.stopGateway()
  await page.getByTestId('compose-field').fill('Not heard yet')
  await page.keyboard.press('Enter')
  await page.getByTestId('compose-field').fill('Half a sentence')
  await program.startGateway()
  // The page offers the way to the login itself once the gateway is back and doesn't know it.
  await page.getByTestId('snackbar').getByRole('button', { name: 'ورود' }).click()
  await page.getByText('همین‌جا مانده است').waitFor()
  await logIn(page, '9121111111')
  await openChat()
  // The same number logs in again, and both must have outlived the change: the unsent message as a
  // bubble, the unfinished one in the field.
  await page.getByTestId('bubble').filter({ hasText: 'Not heard yet' }).waitFor()
  expect(await page.getByTestId('compose-field').inputValue()).toBe('Half a sentence')
})
