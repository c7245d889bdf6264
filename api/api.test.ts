/*
 * Checks what `createApi` returns on both sides of `applyOperations`. Each instance starts without
 * an engine; most tests use it in that state, then hand over a small fake with just the operations
 * they need. Until then plain calls throw, promise operations wait, and bindings are queued but
 * can still be cancelled.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { createApi } from './api'
import { operationKinds } from './operations/kinds'
import type { JsUser } from './types'

afterEach(() => vi.unstubAllGlobals())

const storeLogin = (value: string | null) =>
  vi.stubGlobal('localStorage', { getItem: (key: string) => (key === 'prefs_auth_yes' ? value : null) })

it('offers the whole contract from the start', () => {
  const kinds = Object.values(operationKinds)
  const count = (kind: string) => kinds.filter((other) => other === kind).length
  // A changed contract has to change these numbers, too: 96 + 135 + 20 make 251 operations, and
  // one that moves to another kind shifts two of them.
  expect([count('plain'), count('promise'), count('binding')]).toEqual([96, 135, 20])
  expect(Object.keys(createApi().Api).sort()).toEqual(Object.keys(operationKinds).sort())
})

describe('before the engine is there', () => {
  it.each([
    ['true', true],
    ['TRUE', true],
    ['false', false],
    [null, false],
  ])("takes a stored login of %s as %s, and the engine's answer later", (stored, expected) => {
    storeLogin(stored)
    const { Api, applyOperations } = createApi()
    expect(Api.isLoggedIn()).toBe(expected)
    applyOperations({ isLoggedIn: () => !expected })
    expect(Api.isLoggedIn()).toBe(!expected)
  })

  it('refuses plain calls by name', () => {
    expect(() => createApi().Api.getUser(1)).toThrow('getUser was called before the engine started')
  })

  it('lets promise operations wait, and rejects one that the engine throws at', async () => {
    const { Api, applyOperations } = createApi()
    const joined = Api.joinGroupViaToken('token')
    const pinned = Api.loadPinnedMessage({ type: 'group', id: 1 }, 'x', 0)
    applyOperations({
      joinGroupViaToken: async (token) => ({ type: 'group', id: 7, key: token }),
      // Throws at once instead of returning a rejected promise. The waiting call runs inside
      // `then`, which turns the error into a rejection of `pinned`.
      loadPinnedMessage: () => {
        throw new Error('For input string: "x"')
      },
    })
    await expect(joined).resolves.toEqual({ type: 'group', id: 7, key: 'token' })
    await expect(pinned).rejects.toThrow('For input string')
  })

  it('binds later, and ends each binding however early it is unbound', () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const { Api, applyOperations } = createApi()
    const heard: string[] = []
    const listen = (who: string, then?: () => void) => (user: JsUser) => {
      heard.push(`${who} hears of ${user.id}`)
      then?.()
    }

    const stays = Api.bindUser(1, listen('first'))
    Api.bindUser(2, listen('never')).unbind()
    Api.bindUser(404, listen('nobody'))
    // The callback runs while `bindUser` is still at work, so there is no handle yet. `unbind`
    // only notes the wish, and the handle is ended as soon as the engine returns it.
    const leaves = Api.bindUser(
      3,
      listen('brief', () => leaves.unbind()),
    )
    expect(heard).toEqual([])

    const bound = new Set<number>()
    applyOperations({
      bindUser: (uid, callback) => {
        if (uid === 404) throw new Error('Unable to find object #404')
        bound.add(uid)
        callback({ id: uid } as JsUser)
        return { unbind: () => bound.delete(uid) }
      },
    })
    expect(heard).toEqual(['first hears of 1', 'brief hears of 3'])
    // 2 was unbound before the start and never reached the engine, 404 threw, and 3 was added and
    // deleted again.
    expect([...bound]).toEqual([1])
    expect(console.error).toHaveBeenCalledOnce()

    stays.unbind()
    expect(bound.size).toBe(0)
  })
})

it('keeps its functions, so that one taken early reaches the engine later', () => {
  const { Api, applyOperations } = createApi()
  // Taken before the start: the function looks for the engine anew at each call.
  const { getUid } = Api
  applyOperations({ getUid: () => 5 })
  expect(getUid()).toBe(5)
  expect(() => Api.getUser(1)).toThrow("The engine doesn't offer getUser")
})
