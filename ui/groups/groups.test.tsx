// @vitest-environment jsdom
import { act, cleanup, configure, fireEvent, screen, waitFor } from '@testing-library/react'
import { MemoryRouter, useLocation } from 'react-router'
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { applyOperations, type GroupTypeName, type JsGroup, type JsGroupMember, type Operations } from '../../api'
import { ModalStore } from '../../app/modals'
import { getMessages, loadTexts } from '../../app/texts'
import { show } from '../kit/testing'
import CreateGroupModal from './create/CreateGroupModal'
import { offeredKinds } from './create/SelectGroupTypeModal'
import { inviteAll } from './invite/invite'
import { TransferPage } from './manage/TransferPage'
import { transfer } from './manage/transfer'
import { memberCommands } from './members/member-commands'
import { useOnline } from './members/members'
import { shortName } from './people-selection/selection'
import { UserSelectionPanel } from './people-selection/UserSelectionPanel'

// The library's own limit for findBy and waitFor is one second, which is raised here to ten.
configure({ asyncUtilTimeout: 10_000 })

/**
 * Shared by the tests of this file and emptied before each of them. The entries lie in the order
 * of the calls, which several tests compare exactly.
 */
const calls: string[] = []
/** An operation that notes how it was called; it fails when `refusal` names a tag. */
const noted =
  (name: string, refusal: (...args: never[]) => string | null = () => null, answer?: unknown) =>
  async (...args: unknown[]) => {
    // JSON.stringify gives undefined for undefined, which join would turn into a gap; with null in
    // its place a missing argument stays visible. A call with 5 and null under the name 'parent'
    // becomes 'parent 5 null'.
    calls.push(`${name} ${args.map((arg) => JSON.stringify(arg ?? null)).join(' ')}`)
    // The call is noted before it is refused, so failed attempts appear in the list as well.
    const tag = refusal(...(args as never[]))
    // A plain object instead of an Error, so that a test can compare the whole rejection with
    // toEqual.
    if (tag) throw { tag, message: '' }
    return answer
  }
/**
 * What a test passes is spread last and so replaces a default of the same name. By default the
 * user is number 1, and no user or group is known.
 */
const engine = (operations: Partial<Record<keyof Operations, unknown>>) =>
  applyOperations({
    getUid: () => 1,
    createRandomId: () => '77',
    getUser: () => null,
    getGroup: () => null,
    getGroupsByType: () => [],
    bindContacts: () => ({ unbind() {} }),
    ...operations,
  } as Partial<Operations>)

const PEOPLE = [1, 2, 3]
const Online = () => <output data-testid="online">{[...useOnline(PEOPLE)].join()}</output>
/**
 * Puts the current path into the page, where a test can read where the dialog has navigated to.
 */
const Place = () => <output data-testid="place">{useLocation().pathname}</output>

beforeAll(() => loadTexts('en'))
beforeEach(() => {
  calls.length = 0
  engine({})
  // Silences console.error during a test; restoreAllMocks puts the real one back afterwards.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

describe('making a group', () => {
  test('a refused public name asks for another one and makes no second group', async () => {
    // The answer carries the key 'g9', from which the path '/im/g9' further down follows. The name
    // 'taken' is refused and any other is accepted.
    engine({
      createGroup: noted('create', undefined, { type: 'group', id: 9, key: 'g9' }),
      editGroupShortName: noted('name', (_gid: number, name: string) => (name === 'taken' ? 'SHORT_NAME_BUSY' : null)),
    })
    const onClose = vi.fn()
    show(
      <MemoryRouter>
        <CreateGroupModal isOpen onClose={onClose} groupType="group" />
        <Place />
      </MemoryRouter>,
      getMessages(),
    )
    const type = (id: string, value: string) => fireEvent.change(screen.getByTestId(id), { target: { value } })
    const create = () => fireEvent.click(screen.getByTestId('create-group-confirm-button'))

    // The spaces around the name are there on purpose: the noted call has to carry "Pine" without
    // them.
    type('createGroup-groupName', ' Pine ')
    fireEvent.click(screen.getByRole('button', { name: /type/ }))
    fireEvent.click(screen.getByTestId('group-access-public'))
    create()
    expect(calls).toEqual([]) // a public group needs a name
    // Begins with a digit, so the hint appears while typing, before anything is sent.
    type('dialogManagement-publicLink', '1st')
    expect(screen.getByText(/^An ID begins with an English letter/)).toBeTruthy()
    type('dialogManagement-publicLink', 'taken')
    create()
    await screen.findByText('This ID is invalid or already taken')
    // After the refusal the dialog stays open for another name, although the group exists by now
    // and the page behind has already moved to it.
    expect(onClose).not.toHaveBeenCalled()
    await waitFor(() => expect(screen.getByTestId('place').textContent).toBe('/im/g9'))
    type('dialogManagement-publicLink', 'free')
    create()
    await waitFor(() => expect(onClose).toHaveBeenCalled())
    // One 'create' and two 'name' entries for group 9: the second press continues with the group
    // already made instead of creating another.
    expect(calls).toEqual(['create "Pine" null [] "group" null [] "77"', 'name 9 "taken"', 'name 9 "free"'])
  })

  // Each inner array of what is offered is a set of kinds shown together, and a set with nothing
  // left in it is dropped. Within a network the kind 'network' is withheld although it is enabled,
  // which leaves [['group']].
  test.each<{ where: string; enabled: GroupTypeName[]; disabled: string[]; isInNetwork: boolean; offered: string[][] }>([
    {
      where: 'at home',
      enabled: ['network', 'survey', 'group'],
      disabled: [],
      isInNetwork: false,
      offered: [['group', 'network'], ['survey']],
    },
    { where: 'in a network', enabled: ['network', 'group'], disabled: [], isInNetwork: true, offered: [['group']] },
    { where: 'where the brand has no meetings', enabled: ['meeting'], disabled: ['meeting'], isInNetwork: false, offered: [] },
  ])('$where are offered $offered', ({ enabled, disabled, isInNetwork, offered }) => {
    expect(offeredKinds(enabled, disabled, isInNetwork)).toEqual(offered)
  })
})

describe('choosing people', () => {
  const people = (...keys: string[]) => keys.map((key) => ({ key, title: `Person ${key}` }))
  const choose = (...keys: string[]) => {
    // A title may occur more than once on the page, so the first match is pressed.
    for (const key of keys) fireEvent.click(screen.getAllByTitle(`Person ${key}`)[0]!)
  }
  // The order handed out does not depend on the order of pressing. Keys that are numbers are
  // sorted by value, so 7 comes before 12, which a comparison as text would reverse; 'g9' comes
  // before 'u5'.
  test.each([
    { keys: ['30', '7', '12'], handed: ['7', '12', '30'] },
    { keys: ['u5', 'g9'], handed: ['g9', 'u5'] },
  ])('$keys are handed out as $handed', ({ keys, handed }) => {
    const onConfirm = vi.fn()
    show(
      <UserSelectionPanel sections={[{ id: 'all', tabName: 'All', users: people(...keys) }]} onConfirmClick={onConfirm} />,
      getMessages(),
    )
    choose(...keys)
    fireEvent.click(screen.getByTestId('userSelection-save'))
    expect(onConfirm).toHaveBeenCalledWith(handed)
  })

  test('where one is wanted, another choice replaces the first and a second press takes it back', () => {
    const onConfirm = vi.fn()
    show(
      <UserSelectionPanel
        sections={[{ id: 'all', tabName: 'All', users: people('u1', 'u2') }]}
        onConfirmClick={onConfirm}
        isSingleSelect
        forcedSelect
      />,
      getMessages(),
    )
    const save = screen.getByTestId<HTMLButtonElement>('userSelection-save')
    // With forcedSelect nothing can be confirmed until somebody is chosen.
    expect(save.disabled).toBe(true)
    choose('u1', 'u2')
    fireEvent.click(save)
    // With isSingleSelect the key itself is handed out, not an array with one entry.
    expect(onConfirm).toHaveBeenCalledWith('u2')
    choose('u2')
    expect(save.disabled).toBe(true)
  })

  // A long first word is kept whole, as the twelve letters of 'Mohammadreza' show. 'Li Wei Cheng'
  // is cut after eight characters and gets three dots, while the nine characters of 'İpek Işık'
  // stay as they are.
  test.each([
    ['Mohammadreza Karimi', 'Mohammadreza'],
    ['Li Wei Cheng', 'Li Wei C...'],
    ['İpek Işık', 'İpek Işık'],
    ['Sara', 'Sara'],
  ])('a chip for %s says %s', (name, short) => expect(shortName(name)).toBe(short))
})

test('who comes online while the members are looked at moves nobody', () => {
  // Holds the callback bound for each person, so that the test can report a status itself, in an
  // order of its choosing.
  const told = new Map<number, (value: { isOnline: boolean }) => void>()
  const bindUserOnline = (uid: number, tell: never) => {
    told.set(uid, tell)
    return { unbind() {} }
  }
  engine({ onUserVisible() {}, bindUserOnline })
  show(<Online />, getMessages())
  // Person 3 is first reported offline and later online, while person 2 is online from the first
  // report. The result stays '2', because the first report about a person settles the place and
  // the later one is ignored.
  for (const [uid, isOnline] of [
    [3, false],
    [2, true],
    [3, true],
  ] as const)
    act(() => told.get(uid)!({ isOnline }))
  expect(screen.getByTestId('online').textContent).toBe('2')
})

describe('settling things', () => {
  // The owner is 2 while the user is 1, so the rights come from canEditAdmins and not from
  // ownership. The parent 8 and the open access are what a failed transfer has to bring back.
  const group = { id: 5, type: 'group', ownerId: 2, canEditAdmins: true, parentId: 8, accessInParent: true } as JsGroup
  const member = (id: number, fields = {}) =>
    ({
      peerInfo: { peer: { type: 'user', id, key: `u${id}` } },
      isAdmin: false,
      isGuest: false,
      canKick: false,
      ...fields,
    }) as JsGroupMember
  // Reduces the commands to the test ids of those that can be pressed; a disabled one counts as
  // not offered.
  const usable = (of: JsGroup, one: JsGroupMember) =>
    memberCommands(of, one).flatMap(({ testId, isDisabled }) => (isDisabled ? [] : [testId]))

  test('nobody is offered what they may not do', () => {
    expect(usable(group, member(3))).toEqual(['member-admin', 'member-guest', 'member-remove', 'member-block'])
    expect(usable(group, member(2, { isAdmin: true }))).toEqual([]) // the owner
    expect(usable(group, member(1))).toEqual([]) // oneself
    expect(usable({ ...group, canEditAdmins: false }, member(3))).toEqual([])
    // canKick on the member is enough for removing, but not for blocking or changing a role.
    expect(usable({ ...group, canEditAdmins: false }, member(3, { canKick: true }))).toEqual(['member-remove'])
  })

  test('a group that could not be handed over lies where it lay', async () => {
    engine({
      editGroupAccessInParent: noted('access'),
      editParentId: noted('parent'),
      transferOwnerShip: noted('owner', () => 'NO_PERMISSION'),
    })
    await expect(transfer(group, 'u3')).rejects.toEqual({ tag: 'NO_PERMISSION', message: '' })
    // The group is closed to its network and detached before the owner changes. When that last
    // step is refused, the first two are undone in reverse order: parent 8 again, then access.
    expect(calls).toEqual(['access 5 false', 'parent 5 null', 'owner 5 3', 'parent 5 "8"', 'access 5 true'])
    calls.length = 0
    // The prefix decides what happens: 'u3' means a new owner, 'g3' a new parent, for which a
    // single call suffices.
    await transfer(group, 'g3') // a network may have the number of a member
    expect(calls).toEqual(['parent 5 "3"'])
  })

  test('who moves a group that a whole network may join is told that all of the next one may, too', async () => {
    const load = vi.fn()
    const getGroupsByType = () => [{ id: 3, name: 'Everybody', isMember: true }]
    engine({ editParentId: noted('parent'), getGroupsByType, onUserVisible: load })
    show(<TransferPage group={{ ...group, name: 'Salaries', members: [] as never }} hasAccount={false} onDone={() => {}} />, getMessages())
    // Its members may not be here yet.
    expect(load).toHaveBeenCalledWith(expect.objectContaining({ key: 'g5' }))
    fireEvent.click(screen.getByTestId('userSelection-person'))
    fireEvent.click(screen.getByTestId('userSelection-save'))
    // No dialog is rendered here, so the question is read from the store and answered by calling
    // its onConfirm.
    const { textID, onConfirm } = ModalStore.getState().confirm!
    // The empty list shows that nothing is sent before the question is answered.
    expect([textID, calls]).toEqual([{ id: 'modals.confirm.moveInternal', values: { name: 'Salaries', network: 'Everybody' } }, []])
    onConfirm()
    await waitFor(() => expect(calls).toEqual(['parent 5 "3"']))
  })

  test('one who is banned keeps nobody else out', async () => {
    // The array is indexed by the person's number: 0 is banned, 1 is accepted and 2 has joined
    // already.
    engine({ inviteMember: noted('invite', (_gid: number, uid: number) => ['USER_IS_BANNED', null, 'USER_ALREADY_JOINED'][uid] ?? null) })
    // Somebody who has joined already does not count as refused, so person 2 is missing from the
    // list.
    expect(await inviteAll(5, [0, 1, 2])).toEqual({ refused: [0], reason: 'invite.errors.someUsersAreBanned' })
    // Three calls, although the very first one failed.
    expect(calls).toHaveLength(3)
  })
})
