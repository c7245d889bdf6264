/*
 * Checks that the mark is shown only for a record with a date that doesn't hide it, and that a
 * broken or absent record counts as not verified.
 */
import { expect, test, vi } from 'vitest'
import { getVerifiedInfo } from './entities'

test.each([
  ['{"date":1,"isTickHide":true}', { isVerified: true, isTickHide: true, showTick: false }],
  ['{"date":1}', { isVerified: true, isTickHide: false, showTick: true }],
  ['broken', { isVerified: false, isTickHide: false, showTick: false }],
  [null, { isVerified: false, isTickHide: false, showTick: false }],
])('the verification record %j', (verifiedInfo, expected) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(getVerifiedInfo({ verifiedInfo })).toEqual(expected)
})
