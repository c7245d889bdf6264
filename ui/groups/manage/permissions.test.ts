/*
 * Tests saveFlags and flagsIn. The first test puts two fake operations over one variable and lets
 * a foreign change slip in between. The second starts a gateway, makes a group of each listed kind
 * and tries every flag on and off there. What flagsIn has to return is therefore measured by
 * effects, apart from one exception for channels.
 */
import { expect, test } from 'vitest'
import { applyOperations, type GroupTypeName, type JsGroupAdminSettings } from '../../../api'
import * as groups from '../../../engine/schema/groups'
import { SendMessage } from '../../../engine/schema/messages'
import { JsonMessage, TextMessage, type WireGroupType } from '../../../engine/schema/structs'
import { startGateway } from '../../../gateway'
import { FLAGS, flagsIn, saveFlags } from './permissions'

test('what another administrator settles while one saves stays beside it', async () => {
  let stored = Object.fromEntries(FLAGS.map((flag) => [flag, false])) as unknown as JsGroupAdminSettings
  // His request arrives between the first answer and the own one.
  const others = [{ stopMembersSendFile: true }]
  // `pop` gives the foreign change to the first load only. Later it returns undefined, and
  // spreading that adds nothing.
  applyOperations({
    async loadGroupPermission() {
      const answer = stored
      stored = { ...stored, ...others.pop() }
      return answer
    },
    async saveGroupPermissions(_, flags) {
      stored = flags
      return null
    },
  })
  // The first load still shows every flag off. Round one then loads stopMembersSendFile as true
  // while saving without it, so the difference is merged into `wanted`. Round two saves both
  // flags, finds nothing new, and the loop ends.
  const shown = await saveFlags(1, { canMembersInvite: true })
  expect(stored).toMatchObject({ canMembersInvite: true, stopMembersSendFile: true, stopMembersSendMessage: false })
  expect(shown).toEqual(stored)
})

test('a kind of group has the switches that change something there', async () => {
  const gateway = await startGateway()
  // One counter serves request ids and phone numbers, so neither repeats within the test.
  let last = 0
  const rid = () => BigInt(++last)
  const person = () => gateway.account(`0912 ${1_000_000 + ++last}`, 'x')
  const [owner, leader, member, other] = [person(), person(), person(), person()] as const
  // Only a refusal with NO_PERMISSION counts as "not done". Any other error fails the test, since
  // it would say nothing about a flag.
  const isDone = (work: () => unknown) => {
    try {
      work()
      return true
    } catch (error) {
      expect(error).toMatchObject({ tag: 'NO_PERMISSION' })
      return false
    }
  }

  const types = ['GROUP', 'CHANNEL', 'FINANCE', 'PROJECT', 'WORKGROUP', 'FORM', 'ORGAN', 'NETWORK', 'SHOWCASE', 'MEETING', 'EXAM'] as const
  for (const groupType of [...types, 'SURVEY', 'EDUCATION', 'FORUM', 'WEBCHANNEL'] satisfies WireGroupType[]) {
    const users = [leader, member, other].map(({ userPeer }) => userPeer)
    const made = owner.call(groups.CreateGroup({ rid: rid(), title: 'x', users, groupType }))
    const { peer, groupPeer } = owner.group(made.group!.id)
    owner.call(groups.AddUserRole({ groupPeer, userPeer: leader.userPeer, isAdmin: true }))
    const { settings } = owner.call(groups.LoadAdminSettings({ groupPeer }))

    type Person = typeof owner
    const send = (who: Person, message: TextMessage | JsonMessage) => who.call(SendMessage({ peer, rid: rid(), message }))
    const say = (who: Person) => send(who, TextMessage({ text: 'x' }))
    const rename = (who: Person) => who.call(groups.EditGroupTitle({ groupPeer, rid: rid(), title: 'y' }))
    const invite = (who: Person) => {
      const user = person()
      who.call(groups.InviteUser({ groupPeer, rid: rid(), user: user.userPeer }))
      return user
    }
    const sees = (who: Person, whom: Person) =>
      who.call(groups.LoadFullGroups({ groups: [groupPeer] })).groups[0]!.members.some(({ uid }) => uid === whom.id)
    // Earlier updates are dropped first, so only messages caused by `work` count. They have to be
    // there when `work` returns, as nothing is awaited.
    const hears = (work: () => unknown) => {
      member.updates.length = 0
      work()
      return member.updates.some(({ $ }) => $ === 'Message')
    }
    // One probe for each flag; the Record type makes a flag without a probe a compile error.
    const effects: Record<(typeof FLAGS)[number], () => boolean> = {
      showAdminsToMembers: () => sees(member, leader),
      canMembersInvite: () => isDone(() => invite(member)),
      canMembersEditGroupInfo: () => isDone(() => rename(member)),
      canAdminsEditGroupInfo: () => isDone(() => rename(leader)),
      showJoinLeaveMessages: () => hears(() => invite(owner)),
      showMessagesToMembers: () => hears(() => isDone(() => say(other))),
      showMembersToMembers: () => sees(member, other),
      // Looks through the eyes of a newcomer, because the flag concerns those who join after it
      // was set.
      makeMembersGuestAtJoin: () => sees(invite(owner), leader),
      stopMembersSendMessage: () => isDone(() => say(member)),
      stopMembersSendFile: () =>
        isDone(() => send(member, JsonMessage({ rawJson: '{"dataType":"longpost","data":{"imageMap":{"1":{}}}}' }))),
    }
    // A flag belongs to the kind when its probe answers differently for on and off, whichever way
    // round: stopMembersSendMessage gives false when on, showMembersToMembers true. A probe that
    // is refused both times leaves the flag out.
    const changing = FLAGS.filter((flag) => {
      const [on, off] = [true, false].map((isOn) => {
        // Who sees everybody sees the administrators, too.
        const others = { showMembersToMembers: flag !== 'showAdminsToMembers' }
        // The tested flag is spread last, so it wins over `others`. For showMembersToMembers,
        // `others` says true, yet the second run still saves false.
        owner.call(groups.SaveAdminSettings({ groupPeer, settings: { ...settings, ...others, [flag]: isOn } }))
        return effects[flag]()
      })
      return on !== off
    })
    // No page of a channel has its readers invite anybody.
    const expected = changing.filter((flag) => groupType !== 'CHANNEL' || flag !== 'canMembersInvite')
    // The kind leads both arrays so that a failure shows which one it was. Both lists are filtered
    // from FLAGS and so share its order.
    expect([groupType, ...flagsIn(groupType.toLowerCase() as GroupTypeName)]).toEqual([groupType, ...expected])
  }
  await gateway.close()
})
