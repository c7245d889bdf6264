// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { applyOperations, type ConnectState, type Operations } from '../api'
import { MessagesDB } from './messages/database'
import type { MessageRow } from './messages/message'
import { agreed, replaceText, request, resumeRequests } from './own-requests'
import { groupPeer, userPeer } from './peers/peer'
import { ToldStore } from './refusals'
import { loadTexts } from './texts'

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

test('of two edits of one conversation that are refused after a restart, one is found there again and the other is shown', async () => {
  await loadTexts('en')
  const written = (words: string) => ({ key: 'open-edit u5', text: `{"text":"${words}"}`, words, from: ['before'] })
  const edit = (rid: string, words: string) => ({ name: 'editMessage', args: [userPeer(5), rid, words], written: written(words) })
  const stored = new Map([['own-requests', JSON.stringify([edit('1', 'first words'), edit('2', 'second words')])]])
  applyOperations({
    preferencesGetString: (key: string) => stored.get(key) ?? null,
    preferencesPutString: (key: string, value: string | null) => (value === null ? stored.delete(key) : stored.set(key, value)),
    loadAndGetUser: async () => null,
    editMessage: async () => Promise.reject({ tag: 'INTERNAL_ERROR' }),
  } as unknown as Partial<Operations>)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const drawnAgain: string[] = []
  await resumeRequests((_, rid) => drawnAgain.push(rid))
  await vi.waitFor(() => expect(drawnAgain).toEqual(['1', '2']))
  expect(stored).toEqual(new Map([['open-edit u5', written('first words').text]]))
  expect(ToldStore.getState()).toContain('second words')
})

test.each([
  { there: 'before', edits: ['second'], outcome: ['second'] },
  { there: 'before', edits: ['second', 'third'], outcome: ['second', 'third'] },
  { there: 'from the phone', edits: ['second'], outcome: [] },
])(
  'edits to $edits that waited for a connection reach $outcome where the message says "$there" by then',
  async ({ there, edits, outcome }) => {
    let connect: (state: ConnectState) => void = () => {}
    const sent: string[] = []
    const peer = userPeer(5)
    applyOperations({
      getUid: () => 1,
      getUser: () => null,
      preferencesGetString: () => null,
      preferencesPutString: () => {},
      bindConnectState: (deliver: typeof connect) => {
        connect = deliver
        deliver('connecting')
        return { unbind() {} }
      },
      editMessage: async (_: unknown, _rid: string, text: string) => void sent.push(text),
    } as unknown as Partial<Operations>)
    const row = { rid: '7', senderUid: 1, date: 1000, message: { header: 1, text: there }, reactions: [], state: 'sent' }
    await MessagesDB(peer.key).addMessages([{ ...row, peer: { type: 'PRIVATE', id: 5 } } as unknown as MessageRow], true)
    const results = edits.map((text, at) =>
      request('editMessage', [peer, '7', text], { key: 'open-edit', text, words: text, from: [edits[at - 1] ?? 'before'] }),
    )
    connect('online')
    expect((await Promise.allSettled(results)).filter(({ status }) => status === 'fulfilled')).toHaveLength(outcome.length)
    expect(sent).toEqual(outcome)
    await MessagesDB(peer.key).delete()
  },
)

test.each([
  { there: 'before', written: { words: 'after', from: ['before'] } },
  { there: 'after', written: { words: 'after', from: ['before'] } },
])('an edit whose answer the last run did not get is made again where the message says "$there"', async ({ there, written }) => {
  const peer = userPeer(6)
  let stored: string | null = JSON.stringify([
    { name: 'editMessage', args: [peer, '7', 'after'], written: { key: 'open-edit u6', text: '{}', ...written } },
  ])
  const editMessage = vi.fn(async () => {})
  applyOperations({
    getUid: () => 1,
    getUser: () => null,
    loadAndGetUser: async () => null,
    preferencesGetString: () => stored,
    preferencesPutString: (_: string, value: string | null) => (stored = value),
    bindConnectState: (deliver: (state: ConnectState) => void) => {
      deliver('online')
      return { unbind() {} }
    },
    editMessage,
  } as unknown as Partial<Operations>)
  const row = { rid: '7', senderUid: 1, date: 1000, message: { header: 1, text: there }, reactions: [], state: 'sent' }
  await MessagesDB(peer.key).addMessages([{ ...row, peer: { type: 'PRIVATE', id: 6 } } as unknown as MessageRow], true)
  await resumeRequests(() => {})
  await vi.waitFor(() => expect(stored).toBeNull())
  expect(editMessage).toHaveBeenCalledTimes(1)
  await MessagesDB(peer.key).delete()
})

test.each([
  { there: 'Garden', sent: ['Orchard', 'Old orchard'] },
  { there: 'Office', sent: [] },
])('names that a group was given without a connection reach it as $sent where it is called "$there" by then', async ({ there, sent }) => {
  await loadTexts('en')
  let connect: (state: ConnectState) => void = () => {}
  let name = 'Garden'
  const editGroupTitle = vi.fn(async (_: number, title: string) => void (name = title))
  applyOperations({
    preferencesGetString: () => null,
    preferencesPutString: () => {},
    getGroup: () => ({ name }),
    bindConnectState: (deliver: typeof connect) => {
      connect = deliver
      deliver('connecting')
      return { unbind() {} }
    },
    editGroupTitle,
  } as unknown as Partial<Operations>)
  const given = ['Orchard', 'Old orchard'].map((words) => replaceText('editGroupTitle', [3, words], { words, seen: 'Garden' }))
  name = there
  connect('online')
  await Promise.all(given)
  expect(editGroupTitle.mock.calls.map(([, title]) => title)).toEqual(sent)
  if (sent.length === 0) expect(ToldStore.getState()).toContain('Old orchard')
})

test.each([
  { there: 'old', sent: ['pin new', 'unpin'] },
  { there: 'urgent', sent: [] },
])('what was pinned and taken down without a connection reaches a group as $sent where "$there" is pinned by then', async (one) => {
  let connect: (state: ConnectState) => void = () => {}
  let pinned = 'old'
  const sent: string[] = []
  applyOperations({
    preferencesGetString: () => null,
    preferencesPutString: () => {},
    getGroup: () => ({ ext: { 'meta-pinned-message': pinned } }),
    bindConnectState: (deliver: typeof connect) => {
      connect = deliver
      deliver('connecting')
      return { unbind() {} }
    },
    pinMessage: async (_: unknown, json: string) => void sent.push(`pin ${(pinned = json)}`),
    unpinMessage: async () => void sent.push('unpin'),
  } as unknown as Partial<Operations>)
  const asked = [request('pinMessage', [groupPeer(3), 'new']), request('unpinMessage', [groupPeer(3)])]
  pinned = one.there
  connect('online')
  await Promise.all(asked)
  expect(sent).toEqual(one.sent)
})

test('a text that a dialog left to be sent later is there to be copied when the service refuses it', async () => {
  await loadTexts('en')
  let connect: (state: ConnectState) => void = () => {}
  applyOperations({
    preferencesGetString: () => null,
    preferencesPutString: () => {},
    getGroup: () => ({ about: 'before' }),
    bindConnectState: (deliver: typeof connect) => {
      connect = deliver
      deliver('connecting')
      return { unbind() {} }
    },
    editGroupAbout: async () => Promise.reject({ tag: 'GROUP_NOT_FOUND' }),
  } as unknown as Partial<Operations>)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await agreed([replaceText('editGroupAbout', [3, 'A long description'], { words: 'A long description', seen: 'before' })])
  connect('online')
  await vi.waitFor(() => expect(ToldStore.getState()).toContain('A long description'))
})
