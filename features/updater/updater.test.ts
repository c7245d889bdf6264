// @vitest-environment jsdom

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { applyOperations, type Operations } from '../../api'
import { APP_VERSION } from '../../app/brand'
import type { HostBridge, ToPage } from '../../app/host'
import { ModalStore } from '../../app/modals'
import { setTexts } from '../../app/texts'
import { showSnackBar } from '../../ui/kit/components/SnackBar'
import { startUpdater } from './updater'

// Vitest lifts this above the imports, so updater.ts already gets the mock when it loads. The mock
// returns a function because the updater keeps the result as withdrawOffer and calls it when it is
// ended.
vi.mock('../../ui/kit/components/SnackBar', () => ({ showSnackBar: vi.fn(() => () => {}) }))

/**
 * Backs the preference calls below; a key set to null is removed, so the size counts what is still
 * remembered.
 */
const preferences = new Map<string, string>()
const said: [string, unknown][] = []
const listeners = new Set<(name: never, args: never) => void>()
/**
 * What the service offers next. While it is undefined, fetch answers 404, which the updater takes
 * as nothing newer.
 */
let manifest: unknown
/**
 * Set by each test to what startUpdater returns, so that afterEach stops the timer and the
 * listeners even when an expectation has failed.
 */
let end = () => {}

const hear = <Name extends keyof ToPage>(name: Name, args: ToPage[Name]) => {
  for (const listener of listeners) listener(name as never, args as never)
}

beforeEach(() => {
  preferences.clear()
  setTexts({ locale: 'en', appName: '', messages: {} }, 'en')
  said.length = 0
  vi.mocked(showSnackBar).mockClear()
  manifest = undefined
  applyOperations({
    preferencesGetString: (key: string) => preferences.get(key) ?? null,
    preferencesPutString: (key: string, value: string | null) =>
      void (value === null ? preferences.delete(key) : preferences.set(key, value)),
  } as unknown as Operations)
  window.host = {
    platform: 'win32',
    keepOwn() {},
    send: (name, args) => void said.push([name, args]),
    listen: (listener) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  } satisfies HostBridge
  vi.stubGlobal('fetch', async () => (manifest ? Response.json(manifest) : new Response(null, { status: 404 })))
})
afterEach(() => {
  end()
  delete window.host
  vi.unstubAllGlobals()
})

// The stored version equals APP_VERSION, so the downloaded update is the one now running. lookBack
// does its work before startUpdater returns, hence no waiting here.
test('the new version shows once what has changed, and clears the downloads', () => {
  const changes = [{ version: APP_VERSION, changesFa: 'تازه' }]
  preferences.set('downloaded_update_version', APP_VERSION).set('upd_available_json', JSON.stringify(changes))
  end = startUpdater()
  expect(ModalStore.getState().changelog).toMatchObject({ isOpen: true, changes })
  expect(preferences.has('upd_available_json')).toBe(false)
  expect(said).toEqual([['empty .update', undefined]])
})

test('an update whose file is gone is forgotten', () => {
  preferences.set('downloaded_update_version', '99').set('downloaded_update_save_path', '/gone').set('downloaded_update_force', 'true')
  end = startUpdater()
  expect(said).toEqual([['ensure path', { path: '/gone' }]])
  // The path must equal the stored one, or the answer is ignored. With state false the three
  // downloaded_update entries are removed.
  hear('ensure path finished', { path: '/gone', state: false })
  expect(preferences.size).toBe(0)
})

test('a version that is here already is not fetched again, a newer one is', async () => {
  preferences.set('downloaded_update_version', '99')
  manifest = { version: '99', force: true }
  end = startUpdater()
  // The check writes the changes and then decides on the download without a pause in between, so
  // once '[]' is there, a download would already have been sent. The list is empty because the
  // manifest names no changes.
  await vi.waitFor(() => expect(preferences.get('upd_available_json')).toBe('[]'))
  expect(said.map(([name]) => name)).toEqual(['ensure path'])
  manifest = { version: '100', downloadUrl: 'https://example.com/setup.exe' }
  hear('download update retry', undefined)
  await vi.waitFor(() => expect(said.at(-1)).toEqual(['download update', { json: JSON.stringify(manifest) }]))
})

const page = (name: string) => `<script src="./assets/first.js" data-program="./assets/${name}.js"></script>`

test.each([
  { server: page('new'), kept: page('new'), isOffered: true },
  { server: page('new'), kept: page('old'), isOffered: false }, // on a slow line the old one would come back
  { server: page('new'), kept: null, isOffered: true }, // nothing is kept, as in a private window
  { server: page('old'), kept: page('old'), isOffered: false },
  { server: '<h1>Back soon</h1>', kept: page('old'), isOffered: false },
])('a page in a browser asks its own server for a newer version: $server, $kept', async ({ server, kept, isOffered }) => {
  delete window.host
  // getRegistration gives nothing, so the updater skips refreshing the worker and goes straight to
  // comparing pages. An EventTarget is enough for the controllerchange listener.
  const worker = Object.assign(new EventTarget(), { controller: {}, getRegistration: async () => undefined })
  vi.stubGlobal('navigator', Object.assign(Object.create(navigator), { serviceWorker: worker }))
  vi.stubGlobal('caches', { match: async () => kept && new Response(kept) })
  // The manifest's address gets a 404, so an offer can come from the comparison of pages alone.
  const fetched = vi.fn(async (address: string) => new Response(address === './' ? server : null, { status: address === './' ? 200 : 404 }))
  vi.stubGlobal('fetch', fetched)
  document.head.innerHTML = page('old')
  end = startUpdater()
  await vi.waitFor(() => expect(fetched).toHaveBeenCalledWith('./', expect.anything()))
  // An offer that should not come can't be waited for, so this pause gives a wrong one time to
  // show.
  await new Promise((done) => setTimeout(done, 20))
  expect(vi.mocked(showSnackBar)).toHaveBeenCalledTimes(isOffered ? 1 : 0)
})
