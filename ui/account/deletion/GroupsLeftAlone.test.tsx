// @vitest-environment jsdom
import { cleanup, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { applyOperations, type JsDialog, type JsGroup, type Operations } from '../../../api'
import { setConversations } from '../../../app/chat/dialogs'
import { groupPeer, userPeer } from '../../../app/peers/peer'
import { show } from '../../kit/testing'
import { GroupsLeftAlone, useGroupsLeftAlone } from './GroupsLeftAlone'

/**
 * The id of the own account. The others in a group count up from it.
 */
const ME = 1
afterEach(cleanup)

/** The own person is the first. */
interface Case {
  name: string
  isOwner?: boolean
  /**
   * An empty list makes the lookup of members fail, which is how the fallback gets tested.
   */
  people: readonly { isAdmin?: boolean; isDeleted?: boolean }[]
}
const admin = { isAdmin: true }
/**
 * An administrator whose account is deleted, and who therefore can't lead a group any more.
 */
const gone = { isAdmin: true, isDeleted: true }
/**
 * The position in this list is the id of the group, so 'Own' is group 0. The order also decides
 * the order of the rows expected below.
 */
const cases: readonly Case[] = [
  { name: 'Own', isOwner: true, people: [admin, {}] },
  { name: 'Own with a deputy', isOwner: true, people: [admin, admin] },
  { name: 'Own and empty', isOwner: true, people: [admin, gone] },
  { name: 'Led by others', people: [{}, admin] },
  { name: 'Led with others', people: [admin, admin] },
  { name: 'Whose owner has gone', people: [admin, gone, {}] },
  { name: 'Where nobody leads', people: [{}, gone, {}] },
  { name: 'Own without an answer', isOwner: true, people: [] },
]

/**
 * Joins the hook and the list the way the dialog does.
 */
const Shown = () => {
  const { data, isPending } = useGroupsLeftAlone()
  return <GroupsLeftAlone left={data ?? []} isLoading={isPending} />
}

test('whoever deletes his account reads which groups lose their owner or their last administrator', async () => {
  // In group 5 the people get the ids 1, 2 and 3, and the one with id 2 is deleted.
  const members = cases.map(({ people }) =>
    people.map(({ isAdmin = false, isDeleted = false }, at) => ({ isAdmin, peerInfo: { peer: userPeer(ME + at), isDeleted } })),
  )
  // Stands in for the operations that the lookup calls here. The cast is needed because the rest
  // of them are absent.
  applyOperations({
    getUid: () => ME,
    getGroup: (id: number) =>
      ({ id, name: cases[id]!.name, isMember: true, membersCount: '2', canDelete: cases[id]!.isOwner ?? false }) as JsGroup,
    // Filters by the ids asked for, or gives everybody when none are named, so the same stub
    // answers the question about the own person and the one about the others.
    loadMembers: async (gid: number, _limit: number, _next: unknown, _query: unknown, uids: readonly number[]) => {
      const known = members[gid]!
      if (known.length === 0) throw new Error('busy')
      return { members: known.filter(({ peerInfo }) => uids.length === 0 || uids.includes(peerInfo.peer.id)), next: null }
    },
  } as unknown as Operations)
  setConversations(cases.map((_, id) => ({ peer: { peer: groupPeer(id) }, counter: 0 }) as JsDialog))
  show(<Shown />)
  // The rows appear only after the query has settled, so they have to be awaited.
  const rows = await screen.findAllByTestId('group-left-alone')
  // A deputy doesn't spare an own group, while a group led with others stays out. The last one
  // comes from the fallback: it is own and has 2 members.
  expect(rows.map(({ textContent }) => textContent)).toEqual(['Own', 'Own with a deputy', 'Whose owner has gone', 'Own without an answer'])
})
