/*
 * Checks how conversations are grouped under parent groups and which of them a list then shows.
 * Dialogs made by small helpers go into a list engine that keeps nothing stored, with
 * `DialogGrouping` lifting parents on each change. The tests read the grouped dialogs back, or put
 * them through `dialogFilter`, directly or by way of a display list. Peer numbers serve as
 * expected values, so a user and a group of the same number look alike there.
 */
import { describe, expect, test } from 'vitest'
import { type Dialog, type DialogValues, dialogJson, makeDialog } from '../../../model/dialog'
import type { GroupType } from '../../../model/enums'
import { groupPeer, type Peer, uniqueId, userPeer } from '../../../model/peer'
import { DisplayListSource } from '../../../runtime/storage/display-list'
import { JsListEngine } from '../../../runtime/storage/list-engine'
import type { Modules } from '../../container/modules'
import { DialogGrouping } from './grouping'
import { type DialogListFilter, dialogFilter } from './list-filter'

/**
 * The one date also comes back as `originalEngineSort` (10 for group 1 below), to which grouping
 * returns when no child is newer.
 */
const dialog = (peer: Peer, sortDate: number, more: Partial<DialogValues> = {}): Dialog =>
  makeDialog({ peer, dialogTitle: `${peer.peerId}`, sortDate, ...more })
const group = (gid: number, sortDate: number, more: Partial<DialogValues> = {}) =>
  dialog(groupPeer(gid), sortDate, { groupType: 'GROUP', ...more })

function listOf(dialogs: readonly Dialog[], muted: readonly number[] = []): JsListEngine<Dialog> {
  const entity = {
    id: ({ peer }: Dialog) => uniqueId(peer),
    sort: (one: Dialog) => one.sortDate,
    encode: () => new Uint8Array(),
    decode: () => {
      throw new Error('Nothing is stored')
    },
  }
  // Muting goes by the bare number, which is enough here because grouping asks only about
  // children, and these are groups.
  const list = new JsListEngine(entity, null, new DialogGrouping(({ peer }) => muted.includes(peer.peerId)))
  for (const one of dialogs) list.addOrUpdateItem(one)
  return list
}

describe('parents and children', () => {
  const order = (list: JsListEngine<Dialog>) => list.ordered.map(({ peer }) => peer.peerId)
  const family = [
    group(1, 10),
    group(2, 50, { parentId: 1, unreadCount: 3 }),
    group(3, 40, { parentId: 1, unreadCount: 2 }),
    dialog(userPeer(1), 45),
    group(4, 30),
  ]

  // Children that come first are noted under a parent id that isn't in the list yet, and the
  // parent is lifted once it arrives. In the other order each child lifts the parent that is
  // already there.
  test.each([
    ['one by one', family],
    ['children first', family.toReversed()],
  ])('a parent stands where its newest child does and counts for all that aren’t muted: %s', (_name, dialogs) => {
    const list = listOf(dialogs, [3])
    const parent = () => list.getValue(uniqueId(groupPeer(1)))!
    // Group 2 (50) is newer than group 3 (40) and than the parent's own 10. Only its 3 unread
    // count, since group 3 is muted.
    expect(parent()).toMatchObject({ sortDate: 50, originalEngineSort: 10, childUnreadCount: 3, child: { peer: groupPeer(2) } })
    // The user of the same number is somebody else.
    expect(list.getValue(uniqueId(userPeer(1)))).toMatchObject({ sortDate: 45, childUnreadCount: 0 })

    list.addOrUpdateItem(group(4, 60))
    list.addOrUpdateItem(group(3, 70, { parentId: 1, unreadCount: 9 }))
    // Group 3 and its parent now both stand at 70, so their order is left open and only the
    // numbers are compared.
    expect(order(list).slice(0, 3).sort()).toEqual([1, 3, 4])
    expect(parent()).toMatchObject({ sortDate: 70, childUnreadCount: 3, child: { peer: groupPeer(3) } })
    // The parent's own 80 beats its newest child's 70, so it shows no child's message, while the
    // unread of the children still count.
    list.addOrUpdateItem(group(1, 80))
    expect(parent()).toMatchObject({ sortDate: 80, child: undefined, childUnreadCount: 3 })
    // Grouping everything anew has to give the same as the step-by-step updates did.
    list.regroup()
    expect(parent()).toMatchObject({ sortDate: 80, child: undefined, childUnreadCount: 3 })
  })

  test('a network inside a group keeps to itself, and a circle ends', () => {
    const list = listOf([group(1, 10), group(2, 50, { parentId: 1, groupType: 'NETWORK', unreadCount: 5 })])
    expect(list.getValue(uniqueId(groupPeer(1)))).toMatchObject({ sortDate: 10, childUnreadCount: 0 })
    // Each of the two is an ancestor of the other, so neither may lift the other. Otherwise every
    // update could wrap one more dialog into `child`, and the text would grow with each round.
    const circle = listOf([group(1, 10, { parentId: 2 }), group(2, 50, { parentId: 1 })])
    for (let n = 0; n < 20; n++) circle.addOrUpdateItem(group(1, 100 + n, { parentId: 2 }))
    circle.regroup()
    expect(circle.ordered.map(dialogJson).join().length).toBeLessThan(5000)
  })
})

test('the groups of a network that leaves the list stand beside it, and within it when it comes back', () => {
  const network = group(3, 10, { groupType: 'NETWORK' })
  const list = listOf([network, group(20, 10, { parentId: 3 }), group(21, 10)])
  let shown: number[] = []
  // HOME doesn't look at the modules, only SHARE does, so an empty object will do.
  new DisplayListSource(list, { convert: ({ peer }: Dialog) => peer.peerId }).subscribe((ids) => (shown = ids), {
    filter: dialogFilter({} as Modules, { mode: 'HOME' }),
  })
  expect(shown).toEqual([3, 21])
  // Group 20 itself doesn't change here, yet it has to appear, because its parent can't be found
  // any more.
  list.removeItem(uniqueId(groupPeer(3)))
  expect(shown.toSorted()).toEqual([20, 21])
  list.addOrUpdateItem(network)
  // Sorting without a comparison goes by text, which puts 21 before 3.
  expect(shown.toSorted()).toEqual([21, 3])
})

describe('what a list shows', () => {
  const types: GroupType[] = ['GROUP', 'CHANNEL', 'PROJECT', 'NETWORK', 'ORGAN', 'SIGNAL', 'MAILBOX', 'SHOWCASE', 'NOTE', 'OTHER']
  const dialogs = [
    ...types.map((groupType, index) => group(index + 1, 10, { groupType })),
    group(20, 10, { parentId: 3, unreadCount: 1 }),
    group(21, 10, { parentId: 99 }),
    group(22, 10, { parentId: 3, groupType: 'NETWORK' }),
    dialog(userPeer(3), 10),
  ]
  // For SHARE: group 1 may be written to, channel 2 needs `canEditAdmins`, and in 20 the own user
  // 7 is a guest, which outweighs `canSendMessage`. The others aren't known and are refused.
  const groups = new Map<number, object>([
    [1, { members: [], canSendMessage: true }],
    [2, { members: [], canEditAdmins: false }],
    [20, { members: [{ uid: 7, isGuest: true }], canSendMessage: true }],
  ])
  const modules = { auth: { myUid: 7 }, groups: { get: (gid: number) => groups.get(gid) ?? null } } as unknown as Modules

  // A 3 at the end of a longer list is the user, the earlier one the project. HOME drops 20, whose
  // parent 3 is there, but keeps 21, whose parent 99 isn't, and the network 22.
  test.each<[DialogListFilter, number[]]>([
    [{ mode: 'ALL' }, [1, 2, 3, 4, 5, 7, 8, 9, 20, 21, 22, 3]],
    [{ mode: 'NONE' }, [1, 2, 3, 4, 20, 21, 22, 3]],
    [{ mode: 'HOME', includeSpecial: true }, [1, 2, 3, 4, 7, 8, 9, 21, 22, 3]],
    [{ mode: 'NONE', groupType: 'ORGAN' }, [5]],
    [{ mode: 'NONE', groupType: 'MAILBOX', includeSpecial: true }, [7]],
    [{ mode: 'NONE', parentId: 3 }, [20, 22]],
    [{ mode: 'UNREAD' }, [20]],
    [{ mode: 'PRIVATE' }, [3]],
    [{ mode: 'SHARE' }, [1, 3]],
    [{ mode: 'UNREAD', excluded: new Set([uniqueId(groupPeer(20))]) }, []],
  ])('%o', (filter, expected) => {
    const { all } = listOf(dialogs)
    const accepts = dialogFilter(modules, filter)
    expect(dialogs.filter((one) => accepts(one, all)).map(({ peer }) => peer.peerId)).toEqual(expected)
  })
})
