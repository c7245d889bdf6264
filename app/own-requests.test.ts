// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { applyOperations, type Operations } from '../api'
import { resumeRequests } from './own-requests'
import { groupPeer, userPeer } from './peers/peer'

test('what was asked for before a reset of the storage is asked again, in order, once the groups and people are known', async () => {
  const requests = [
    ['editGroupTitle', 3, 'New'],
    ['addReaction', groupPeer(4), '9', '👍'],
    ['editMessage', userPeer(5), '9', 'better'],
    ['editContactName', 6, 'Daniel', ''],
    ['editMyAbout', 'An hour away'],
  ] as const
  let stored: string | null = JSON.stringify(requests.map(([name, ...args]) => ({ name, args, written: null })))
  const known = new Set<string>()
  const done: string[] = []
  const ask = (name: string, key: (about: never) => string) => async (about: never) => {
    if (!known.has(key(about))) throw new Error('This user or group is not known here')
    done.push(name)
  }
  applyOperations({
    preferencesGetString: () => stored,
    preferencesPutString: (_: string, value: string | null) => (stored = value),
    loadAndGetGroup: async (id: number) => known.add(`g${id}`),
    loadAndGetUser: async (id: number) => known.add(`u${id}`),
    editGroupTitle: ask('editGroupTitle', (id) => `g${id}`),
    addReaction: ask('addReaction', ({ id }: { id: number }) => `g${id}`),
    editMessage: ask('editMessage', ({ id }: { id: number }) => `u${id}`),
    editContactName: ask('editContactName', (id) => `u${id}`),
    editMyAbout: async () => void done.push('editMyAbout'),
  } as unknown as Partial<Operations>)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await resumeRequests(() => {})
  await vi.waitFor(() => expect(stored).toBeNull())
  expect(done).toEqual(requests.map(([name]) => name))
})
