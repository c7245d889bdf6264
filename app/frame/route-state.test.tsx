// @vitest-environment jsdom

import { act, render } from '@testing-library/react'
import { createMemoryRouter, RouterProvider } from 'react-router'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { applyOperations, type ConnectState, type Operations } from '../../api'
import { ModalStore } from '../modals'
import { groupPath, parentPath, peerFromPath, routeNetworkId } from '../peers/routes'
import { ToldStore } from '../refusals'
import { capital, formatText, loadTexts } from '../texts'
import { SidebarStore } from './sidebar'
import { UiStore } from './ui'
import './sidebar'
import './ui'
import { unbindDialogList } from './dialog-list'
import { useRouteState } from './route-state'

/**
 * Lists in the order in which they were bound, with an "end" entry where one is unbound again.
 */
let bound: string[]
let connection: ConnectState
let tellConnection: (state: ConnectState) => void
let joined: () => Promise<{ id: number }>
const types: Record<number, string> = { 5: 'network', 6: 'group' }

beforeEach(() => {
  // Comes first, while bound is still the last test's array: the end of a list left over from
  // there must not stand in the new one.
  unbindDialogList()
  bound = []
  connection = 'online'
  applyOperations({
    bindConnectState(deliver: typeof tellConnection) {
      tellConnection = deliver
      deliver(connection)
      return { unbind() {} }
    },
    // Group 6 is the only one the user doesn't belong to, so its link leads to the question
    // whether to join, while 5 is opened and 9 is offered for opening.
    getGroup: (id: number) => ({ id, type: types[id], isMember: id !== 6, ext: { 'meta-network-color': 'teal' } }),
    loadAndGetGroup: async (id: number) => ({ id, type: types[id] }),
    bindDialogs: (...args: unknown[]) => {
      if (args[0] === 'everything') throw new Error('Enum constant undefined: EVERYTHING')
      // An undefined or null argument is joined as nothing: ",5,true,false" has no category in the
      // first place and network 5 in the second.
      const name = args.slice(0, 4).join()
      bound.push(name)
      return { unbind: () => void bound.push(`end ${name}`) }
    },
    findPeers: async () => [
      { peerInfo: { userName: 'Office', peer: { type: 'group', id: 5 } } },
      { peerInfo: { userName: 'club', peer: { type: 'group', id: 6 } } },
    ],
    joinGroupViaToken: () => joined(),
  } as unknown as Partial<Operations>)
})

/**
 * Stands outside Main because useRouteState has it among its effect's dependencies: a new function
 * at each render would run that effect each time.
 */
const colorOf = (name: string) => (name === 'teal' ? '#008080' : undefined)
const Main = () => {
  useRouteState(colorOf)
  return null
}
const open = async (path: string) => {
  const element = <Main />
  const router = createMemoryRouter(
    [
      { path: 'join/:token', element },
      { path: '*', element },
    ],
    { initialEntries: [path] },
  )
  // The async act lets the lookups that a join link starts settle before the test goes on.
  await act(async () => render(<RouterProvider router={router} />))
  return router
}
const confirm = () => ModalStore.getState().confirm

beforeAll(() => loadTexts('en'))

test('list, tab and colour follow the address', async () => {
  const router = await open('/im/n5?category=unread')
  expect(UiStore.getState()).toMatchObject({ primaryColor: '#008080', isDialogShown: false })
  await act(() => router.navigate('/im/n5/g-7?category=unread'))
  expect(UiStore.getState().isDialogShown).toBe(true)
  await act(() => router.navigate('/im?category=unread'))
  await act(() => router.navigate('/im/workspace?category=project'))
  // The step to g-7 binds nothing, as category and network stay the same; leaving network 5 ends
  // its list before the next one begins.
  expect(bound).toEqual([',5,true,false', 'end ,5,true,false', ',,true,false', 'end ,,true,false', 'project,,false,false'])
  expect(SidebarStore.getState().sidebarSelectedTab).toBe('workspace')
})

test('an address that names no list shows all conversations', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  await open('/im?category=everything')
  // The refused name throws before it is logged, so only the list bound in its place appears.
  expect(bound).toEqual([',,false,false'])
})

test('a join link opens a known group, and asks before it joins another', async () => {
  const known = await open('/join/office?category=all')
  // While the token is in the address, the route shown is still the initial /im with the link's
  // own query, hence the list of all.
  expect(bound[0]).toBe(',,false,false')
  expect(known.state.location.pathname).toBe('/im/n5')
  expect(confirm()).toBeUndefined()

  const unknown = await open('/join/club')
  expect(unknown.state.location.pathname).toBe('/im')
  expect(confirm()).toMatchObject({ isOpen: true, textID: 'modals.confirm.joinGroup' })
  joined = async () => ({ id: 6 })
  await act(async () => confirm()!.onConfirm())
  expect(unknown.state.location.pathname).toBe('/im/g6')

  await open('/join/nobody')
  expect(ToldStore.getState()).toContain(capital(formatText('modals.info.invalidLink')))
})

test('whoever agrees before the page is connected joins once it is', async () => {
  connection = 'connecting'
  const asked = vi.fn(async () => ({ id: 6 }))
  joined = asked
  const router = await open('/join/club')
  await act(async () => confirm()!.onConfirm())
  // joinInvited waits up to 10 seconds for the connection before it sends the token.
  expect(asked).not.toHaveBeenCalled()
  await act(async () => tellConnection('updating'))
  await vi.waitFor(() => expect(router.state.location.pathname).toBe('/im/g6'))
})

test('an invitation names its group where the service tells, and a refused one says why', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const answer = { group: { id: 9, title: 'Club', membersCount: 3 } }
  const fetched = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json(answer))
  // The router decodes each %2F, which leaves 40 characters, enough for an invitation; the request
  // must encode the slashes again.
  const link = `/join/${'a%2F'.repeat(20)}`
  await open(link)
  expect(String(fetched.mock.lastCall![0])).toMatch(/\/v1\/groups\/invites\/a%2Fa%2F/)
  // Who belongs to it already has nothing to join.
  expect(confirm()).toMatchObject({ answerId: 'join.open' })

  // Without an answer readInvitation returns an empty object, so the question is asked without a
  // group's name and the refusal comes only from joinGroupViaToken.
  fetched.mockRejectedValue(new Error('offline'))
  // INTERNAL_ERROR isn't among REFUSALS, so it gets the general text.
  for (const [error, textId] of [
    [{ tag: 'INVALID_INVITE_TOKEN' }, 'invite.errors.INVALID_INVITE_TOKEN'],
    [{ tag: 'USER_IS_BANNED' }, 'invite.errors.USER_IS_BANNED'],
    [{ tag: 'INTERNAL_ERROR' }, 'join.failed'],
  ] as const) {
    joined = () => Promise.reject(error)
    await open(link)
    expect(confirm()).toMatchObject({ textID: 'modals.confirm.joinGroup' })
    await act(async () => confirm()!.onConfirm())
    expect(ToldStore.getState()).toContain(capital(formatText(textId)))
  }
  fetched.mockRestore()
})

test('addresses name conversations, also inside a network', () => {
  expect(peerFromPath('/im/n5/g-12?category=all')?.key).toBe('g-12')
  expect(peerFromPath('#/im/u45')?.key).toBe('u45')
  expect(peerFromPath('/im/n5')).toBeNull()
  // The id comes as text with its sign, and a group outside a network gives null.
  expect([routeNetworkId('/im/n-5/u1'), routeNetworkId('/im/g5')]).toEqual(['-5', null])
  expect([parentPath('/im/n5/g1'), parentPath('/im/g1')]).toEqual(['/im/n5', '/im'])
  expect(groupPath({ id: 3, type: 'organ' })).toBe('/im/o3')
})
