/*
 * Checks which conversations `recipients` offers for sending something on. The groups and people
 * below differ in one respect each, and the same lists feed both the lookups in `applyOperations`
 * and the conversation rows, so a row and its details agree.
 */
import { beforeAll, expect, test } from 'vitest'
import { applyOperations, type JsDialog, type JsGroup, type JsUser, type Operations } from '../../../api'
import { setConversations } from '../../../app/chat/dialogs'
import { groupPeer, userPeer } from '../../../app/peers/peer'
import { loadTexts } from '../../../app/texts'
import { recipients } from './recipients'

const ME = 1

/**
 * By default a group one belongs to and may write in; `more` comes last and overrides that.
 */
const group = (id: number, type: string, more: Partial<JsGroup> = {}) =>
  ({ id, name: `${type} ${id}`, type, isMember: true, canSendMessage: true, members: [], parentId: null, ...more }) as unknown as JsGroup
/**
 * The user's own entry as a guest, which keeps group 3 out although `canSendMessage` is true.
 */
const guest = { isGuest: true, peerInfo: { peer: userPeer(ME) } } as unknown as JsGroup['members'][number]

const groups = [
  group(2, 'group'),
  group(3, 'group', { members: [guest] }),
  group(4, 'group', { canSendMessage: false }),
  group(5, 'channel', { canEditAdmins: true }),
  group(6, 'channel'),
  group(7, 'project'),
  group(8, 'network'),
  group(9, 'workgroup'),
  group(10, 'group', { parentId: 8 }),
]
const people = [
  { id: ME, completeName: 'Me' },
  { id: 2, completeName: 'Anna' },
  { id: 3, completeName: 'Blocked', isBlocked: true },
  { id: 4, completeName: 'Gone', isDeleted: true },
].map((person) => ({ isBlocked: false, ...person }) as JsUser)

beforeAll(async () => {
  await loadTexts('en')
  applyOperations({
    getUid: () => ME,
    getUser: (id: number) => people.find((one) => one.id === id) ?? null,
    getGroup: (id: number) => groups.find((one) => one.id === id) ?? null,
  } as Partial<Operations>)
  const rows = [
    ...people.map(({ id, completeName: title }) => ({ type: 'other', peer: { peer: userPeer(id), title } })),
    ...groups.map(({ id, name: title, type }) => ({ type, peer: { peer: groupPeer(id), title } })),
  ]
  setConversations(rows.map((row) => ({ counter: 0, isNotificationsEnabled: true, ...row })) as unknown as JsDialog[])
})

test('only conversations in which one may write are offered, each once; a group and a person may share a number', () => {
  const offered = recipients({ withSavedMessages: true }).map(({ key }) => key)
  // The user's own conversation is among the rows, yet `u1` appears once, as the saved messages on
  // top. Channel 5 stays because of `canEditAdmins` while 6 goes; 7 and 8 are dropped for their
  // type, and 10 stays although it has a parent.
  expect(offered).toEqual(['u1', 'u2', 'g2', 'g5', 'g9', 'g10'])
  expect(recipients({ withSavedMessages: false })[0]!.key).toBe('u2')
})
