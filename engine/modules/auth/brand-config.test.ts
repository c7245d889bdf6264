/*
 * Checks that parseBrandConfig and brandConfigJson keep exact numbers, drop blank addresses and
 * refuse malformed text.
 */
import { expect, test, vi } from 'vitest'
import { setLogHandler } from '../../runtime/log'
import { brandConfigJson, parseBrandConfig } from './brand-config'

const REQUIRED =
  '"authentication_type":1,"authentication_price":0,"min_join_group_price":1,"max_join_group_price":9007199254740993,"min_voucher_amount":1,"max_voucher_amount":2,"qr_reference":"q","account_price":{"SHOP":12.9}'

test('limits keep all their digits, and blank addresses are none', () => {
  const config = parseBrandConfig(`{${REQUIRED},"sso_url":"   ","console_base_url":"https://c"}`)!
  // 9007199254740993 is 2^53 + 1; as a plain number it would round to 9007199254740992.
  expect(config).toMatchObject({ maxJoinGroupPrice: 9007199254740993n, maxFileSize: null, ssoUrl: null, consoleBaseUrl: 'https://c' })
  expect(config.accountPrice.get('SHOP')).toBe(12n)
  expect(brandConfigJson(config)).toBe(`{${REQUIRED.replace('12.9', '12')},"console_BASE_url":"https://c"}`)
})

// The last case is complete but for qr_reference, a number instead of a text: one wrong field
// spoils the whole.
test.each(['', '[]', '{}', `{${REQUIRED.replace('"q"', '5')}}`])('what is no configuration counts as none: %s', (text) => {
  const log = vi.fn()
  setLogHandler(log)
  expect(parseBrandConfig(text)).toBeNull()
  expect(log).toHaveBeenCalled()
  setLogHandler(null)
})
