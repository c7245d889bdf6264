/*
 * Checks, on a clock the test moves by hand, that a re-armed timer fires only for its latest
 * arming, and that the reconnect delay grows with failures, stays under its limit and drops after
 * a reset. Logging is silenced around each test, since one callback throws on purpose.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { setLogHandler } from '../log'
import { testSurroundings } from '../test-surroundings'
import { ReconnectBackoff } from './backoff'
import { CommonTimer } from './timer'

beforeEach(() => setLogHandler(() => {}))
afterEach(() => setLogHandler(null))

it('fires once, for the latest arming, and a failing callback harms no other', async () => {
  const surroundings = testSurroundings()
  const { clock } = surroundings
  const begin = clock.now()
  const fired: number[] = []
  const timer = new CommonTimer(surroundings.timers, () => fired.push(clock.now() - begin))
  new CommonTimer(surroundings.timers, () => {
    throw new Error('broken')
  }).schedule(10_000)
  timer.schedule(30_000)
  await clock.pass(10_000)
  // Set at 10 seconds, this replaces the arming for 30, so the one firing comes at 10 + 15 = 25.
  // The next pass runs beyond 30, where a surviving first arming would add a second entry.
  timer.schedule(15_000)
  await clock.pass(60_000)
  expect(fired).toEqual([25_000])
  timer.schedule(1000)
  timer.cancel()
  await clock.pass(2000)
  expect(fired).toEqual([25_000])
})

it('waits longer after every failure, up to the limit', () => {
  const longest = () => Uint8Array.of(255, 255, 255)
  const backoff = new ReconnectBackoff(1000, 30_000, 25, longest)
  expect(backoff.nextDelay()).toBe(2159)
  for (let failure = 0; failure < 4; failure++) backoff.onFailure()
  expect(backoff.nextDelay()).toBe(6799)
  for (let failure = 0; failure < 40; failure++) backoff.onFailure()
  expect(backoff.nextDelay()).toBe(29_999)
  backoff.reset()
  expect(backoff.nextDelay()).toBe(999)
  expect(new ReconnectBackoff(1000, 30_000, 25, () => new Uint8Array(3)).nextDelay()).toBe(0)
})
