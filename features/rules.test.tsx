// @vitest-environment jsdom
import { cleanup, screen } from '@testing-library/react'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { applyOperations, type JsGroup, type Operations } from '../api'
import { setting } from '../app/peers/group'
import { toExt } from '../engine/plain/ext'
import { CreateGroup } from '../engine/schema/groups'
import { DeleteMessage, SendMessage, UpdateMessage } from '../engine/schema/messages'
import { BoolValue, JsonMessage, MapValue, MapValueItem, type OutPeer, StringValue, TextMessage } from '../engine/schema/structs'
import { type Account, type Gateway, startGateway } from '../gateway'
import { canWriteIn } from '../ui/conversation/threads/DialogRootChatModal'
import { show } from '../ui/kit/testing'
import { readSettings } from './forms/definition'
import FormSettingsModal from './forms/FormSettingsModal'
import { rightsOn } from './forms/submissions/rights'
import { canCreateTask, taskRights } from './projects/model'
import ProjectAdvancedOptionsModal from './projects/settings/ProjectAdvancedOptionsModal'

let gateway: Gateway
let people: Account[]
/**
 * Counted up before each use, for groups and messages alike, so no two requests of this file share
 * an id. The first one sent is 2n.
 */
let rid = 1n
beforeAll(async () => {
  gateway = await startGateway()
  // The order matters: the first account creates each group, the second acts as the member under
  // test, and the third writes what isn't the member's own.
  people = ['Sara', 'Daniel', 'Emma'].map((name, n) => gateway.account(`0912 000 000${n}`, name))
})
afterAll(() => gateway.close())

/**
 * True when the work goes through, false when it is refused for want of permission. Another error
 * fails the `expect` here, so a broken request can't pass for a refusal. This relies on `call`
 * throwing at once rather than returning a promise.
 */
const isTaken = (work: () => unknown): boolean => {
  try {
    work()
    return true
  } catch (error) {
    expect(error).toMatchObject({ tag: 'NO_PERMISSION' })
    return false
  }
}

/** What a member does in a group. */
const acts = (peer: OutPeer) => {
  const [, member, other] = people as [Account, Account, Account]
  const item = (dataType: string, data: object) => JsonMessage({ rawJson: JSON.stringify({ dataType, data }) })
  // Sends an item of the given kind, or plain text without one, and returns its id for an edit, a
  // deletion or a comment to refer to.
  const add = (who: Account, kind: string, parentId?: bigint) => {
    who.call(SendMessage({ peer, rid: ++rid, message: kind ? item(kind, {}) : TextMessage({ text: 'Hello' }), parentId }))
    return rid
  }
  // `of` writes the item and the member then changes it, so `of` decides whether he touches his
  // own or somebody else's.
  const edit = (of: Account, kind: string, data: object) => {
    const updatedMessage = item(kind, data)
    return member.call(UpdateMessage({ peer, rid: add(of, kind), updatedMessage }))
  }
  // Nothing is sent until one of these is called, so each case does only its own act.
  return {
    say: () => add(member, ''),
    // The inner `add` runs first: the form item exists before the text that names it as parent.
    comment: () => add(member, '', add(member, 'wg_form')),
    addTask: () => add(member, 'task'),
    endTask: () => edit(member, 'task', { _status: 'DONE' }),
    moveTask: () => edit(other, 'task', { _sort_key: 5 }),
    answer: () => add(member, 'wg_form'),
    // The first answer is let through in any case; under a limit of one it is the second that gets
    // refused.
    answerTwice: () => [add(member, 'wg_form'), add(member, 'wg_form')],
    editAnswer: () => edit(member, 'wg_form', { x: 1 }),
    deleteAnswer: () => member.call(DeleteMessage({ peer, rids: [add(member, 'wg_form')] })),
  }
}

/**
 * Returns a reader instead of the value, because the table below is built before any dialog is
 * drawn.
 */
const box = (name: RegExp) => () => screen.getByRole<HTMLInputElement>('checkbox', { name }).checked
/**
 * For boxes that are worded as a ban: ticked means that the rule is off.
 */
const forbids = (name: RegExp) => () => !box(name)()
const switched = (name: string) => () => screen.getByTestId<HTMLInputElement>(`form-settings-${name}`).checked
/**
 * The field shows its number in Persian digits, so a Latin 1 would not match.
 */
const isLimited = () => screen.getByTestId<HTMLInputElement>('form-settings-submissionLimit').value === '۱'
const settings = (group: JsGroup) => readSettings(setting(group, 'meta-settings'))
/**
 * User 7 asks about a task that he sent himself. It is the same id that `getUid` gives below.
 */
const own = (group: JsGroup) => taskRights({ senderId: 7, memberIds: [], supervisorIds: [] }, group, false, 7)

type Act = keyof ReturnType<typeof acts>

// `usual` is what holds while nothing is stored. A null `dialog` leaves the dialog out of the
// comparison. `isForbidding` marks rules that refuse the act when they are on.
test.each<[rule: string, usual: boolean, dialog: (() => boolean) | null, page: (group: JsGroup) => boolean, act: Act, isForbidding?: true]>(
  [
    ['meta-project-member-can-create-task', true, forbids(/taskCreation/), (group) => canCreateTask(group, false), 'addTask'],
    ['meta-project-member-can-reorder-task', false, forbids(/drag/), (group) => own(group).canDrag, 'moveTask'],
    ['meta-project-guest-can-send-message', true, forbids(/comment/), canWriteIn, 'say'],
    ['meta-project-member-can-change-status', true, box(/statusChange/), (group) => own(group).canChangeStatus, 'endTask'],
    ['editable_by_users', false, switched('editableByUser'), (group) => rightsOn(group, 7).canEdit, 'editAnswer'],
    ['deletable_by_users', false, switched('deletableByUser'), (group) => rightsOn(group, 7).canDelete, 'deleteAnswer'],
    ['disabled', false, switched('disabled'), (group) => settings(group).disabled, 'answer', true],
    ['can_write_timeline', true, null, (group) => settings(group).canWriteTimeLine, 'comment'],
    ['one_per_user', false, isLimited, (group) => settings(group).submissionLimit === 1, 'answerTwice', true],
  ],
)('%s: the dialog, the page of a member and the service agree, whoever has stored it', (rule, usual, dialog, page, act, isForbidding) => {
  const isForm = !rule.startsWith('meta-')
  for (const stored of [undefined, null, true, false, 'true', 'True', '']) {
    // The rules of a form lie together in one JSON text. An undefined value drops out of it and
    // leaves `{}`, while null stays in as null.
    const value = isForm ? JSON.stringify({ [rule]: stored }) : stored
    const content = typeof value === 'boolean' ? BoolValue({ value }) : StringValue({ text: value ?? '' })
    const key = isForm ? 'meta-settings' : rule
    const ext = MapValue({ items: value === undefined || value === null ? [] : [MapValueItem({ key, value: content })] })

    const users = people.slice(1).map(({ userPeer }) => userPeer)
    const made = people[0]!.call(CreateGroup({ rid: ++rid, title: 'x', users, groupType: isForm ? 'FORM' : 'PROJECT', ext }))
    // A forbidding rule is turned round: with `one_per_user` on, the second answer is refused,
    // `isTaken` gives false, and false !== true makes `service` true, the same as `holds`.
    const service = isTaken(acts(people[0]!.group(made.group!.id).peer)[act]) !== Boolean(isForbidding)

    const group = { id: made.group!.id, isMember: true, canEditAdmins: false, members: [], ext: toExt(ext) } as unknown as JsGroup
    const bindGroup = (_: number, deliver: (group: JsGroup) => void) => {
      deliver(group)
      return { unbind() {} }
    }
    // Has to come before the dialog is drawn, which gets its group from these operations.
    applyOperations({ getGroup: () => group, getUid: () => 7, bindGroup } as unknown as Operations)
    const Dialog = isForm ? FormSettingsModal : ProjectAdvancedOptionsModal
    show(<Dialog isOpen onClose={() => {}} gid={group.id} />)
    // Only true and the exact text 'true' switch a rule on; 'True' counts as off.
    const holds = stored === undefined || stored === null ? usual : stored === true || stored === 'true'
    // `stored` stands on both sides so that a failure names the value it happened with.
    expect([stored, dialog?.() ?? holds, page(group), service]).toEqual([stored, holds, holds, holds])
    // Without this the dialog of the last round would still be there, and `getByRole` fails on two
    // matches.
    cleanup()
  }
})
