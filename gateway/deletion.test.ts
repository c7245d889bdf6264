/*
 * Checks against a running gateway what disappears along with a deleted item and what stays. One
 * test deletes a list and then a task in a project; the other restores old leftovers directly in
 * the database and starts the gateway again to see them cleared. Both build their group with open,
 * whose functions send messages, return their rids and read back what an account still sees.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'
import { CommitFileUpload, GetFileUploadUrl } from '../engine/schema/files'
import { CreateGroup } from '../engine/schema/groups'
import * as rpc from '../engine/schema/messages'
import {
  DocumentMessage,
  JsonMessage,
  MapValue,
  MapValueItem,
  type MessageContentUnion,
  StringValue,
  TextMessage,
  type WireGroupType,
} from '../engine/schema/structs'
import { GetDifference, GetState } from '../engine/schema/sync'
import { MessageDelete } from '../engine/schema/updates'
import { type Account, startGateway } from './gateway'
import { Store } from './store'

/**
 * Shared by the tests and raised before each use, so that no two requests carry the same rid.
 */
let lastRid = 100n
const json = (dataType: string, data: object) => JsonMessage({ rawJson: JSON.stringify({ dataType, data }) })
/**
 * Goes along as the ext of a document. In a project, goingWith reads the ext to find files that
 * stay when their item goes.
 */
const attachment = MapValue({ items: [MapValueItem({ key: 'attachment', value: StringValue({ text: 'file' }) })] })

function open(leader: Account, member: Account, groupType: WireGroupType) {
  const { group } = leader.call(CreateGroup({ rid: ++lastRid, title: 'x', users: [member.userPeer], groupType }))
  const { peer } = leader.group(group!.id)
  // Returns the rid that it made up, by which later steps name the message as a parent or delete
  // it. Further fields of the request, such as ext, come in more.
  const write = (who: Account, message: MessageContentUnion, parentId?: bigint, more: object = {}) => {
    const rid = ++lastRid
    who.call(rpc.SendMessage({ peer, rid, message, parentId, ...more }))
    return rid
  }
  return {
    say: (who: Account, text: string, parentId?: bigint) => write(who, TextMessage({ text }), parentId),
    item: (who: Account, kind: string, data: object, parentId?: bigint) => write(who, json(kind, data), parentId),
    attach(who: Account, parentId: bigint) {
      // With a size of 0 there is no block to send: Math.ceil(0 / BLOCK) is 0, which is how many
      // parts are stored.
      const { uploadKey } = who.call(GetFileUploadUrl({ expectedSize: 0 }))
      const { fileId, accessHash } = who.call(CommitFileUpload({ uploadKey, fileName: 'x' })).fileLocation
      return write(who, DocumentMessage({ fileId, accessHash, fileSize: 0, name: 'x', mimeType: '' }), parentId, { ext: attachment })
    },
    change: (who: Account, rid: bigint, kind: string, data: object) =>
      who.call(rpc.UpdateMessage({ peer, rid, updatedMessage: json(kind, data), withoutAct: false })),
    remove: (who: Account, rid: bigint) => who.call(rpc.DeleteMessage({ peer, rids: [rid], revoke: true })),
    /** All that is there but how the group began, in its order. */
    left: (who: Account) =>
      who
        .call(rpc.LoadHistory({ peer, date: 2n ** 62n, loadMode: 'BACKWARD', limit: 50 }))
        .history.filter(
          ({ message }) => message.$ !== 'EmptyMessage' && !(message.$ === 'ServiceMessage' && message.ext?.$ !== 'ServiceExAct'),
        )
        .map(({ rid }) => rid)
        .reverse(),
  }
}

/**
 * The rids of all deletions that an account was told of, in the order of its updates.
 */
const told = (who: Account) => who.updates.flatMap((one) => (one.$ === 'MessageDelete' ? (one as unknown as { rids: bigint[] }).rids : []))

test('with an item goes what was said and noted under it, whoever wrote that; a list keeps its tasks', async () => {
  const gateway = await startGateway()
  const [sara, omid] = [gateway.account('0912 000 0001', 'Sara'), gateway.account('0912 000 0002', 'Omid')]
  const project = open(sara, omid, 'PROJECT')
  const list = project.item(sara, 'admin_list', { title: 'Now' })
  const task = project.item(omid, 'task', { _title: 'Notice' }, list)
  const comment = project.say(sara, 'Pooya drinks', task)
  const answer = project.say(omid, 'Who says so?', comment)
  // Copies of the task name it, too.
  const photo = project.attach(omid, task)
  project.change(sara, task, 'task', { _title: 'Nothing' })
  // The change just made left a note under the task; as the newest message it is the last one
  // here.
  const [note] = project.left(omid).slice(-1)

  project.remove(sara, list)
  // Only the list is gone. The task is an item itself, so it keeps all that hangs under it.
  expect(project.left(omid)).toEqual([task, comment, answer, photo, note])
  project.remove(omid, task)
  // The photo stays because of its ext, although its task is deleted.
  expect([project.left(sara), project.left(omid)]).toEqual([[photo], [photo]])
  // Other rids may be among them, as those of the list and the task were deleted, too.
  for (const one of [sara, omid]) expect(told(one)).toEqual(expect.arrayContaining([comment, answer, note]))
  await gateway.close()
})

test('what an earlier version left under a deleted request is cleared at the next start, and devices hear of it', async () => {
  // Both runs of the gateway and the store between them work on this one folder.
  const data = mkdtempSync(path.join(tmpdir(), 'gateway-'))
  const start = async () => {
    const gateway = await startGateway({ data })
    const [doctor, john] = [gateway.account('0912 000 0001', 'Dr Moradi'), gateway.account('0912 000 0002', 'John')]
    return { gateway, doctor, john }
  }
  const before = await start()
  const form = open(before.doctor, before.john, 'FORM')
  // Files come first.
  const early = ++lastRid
  // No message with the rid early is ever sent, so this file hangs under no deleted item and has
  // to survive both the deletion and the clearing.
  const kept = form.attach(before.john, early)
  const request = form.item(before.john, 'wg_form', {})
  // The same kind of file as in the project above, but in a form it goes with its item.
  const below = [form.attach(before.john, request), form.say(before.doctor, 'Internal', request)]
  form.remove(before.doctor, request)
  expect(form.left(before.doctor)).toEqual([kept])
  // Taken before the stop, so that the difference asked for later holds what happened after it.
  const { seq, state } = before.doctor.call(GetState({}))
  await before.gateway.close()

  const store = new Store(data)
  // Brings the two messages back while their request stays deleted, which is the state that the
  // clearing looks for.
  for (const rid of below) store.run('UPDATE messages SET is_deleted = 0 WHERE rid = ?', rid)
  // The key has to be the one in CLEARED; with this row in place clearLeftBehind returns without
  // doing anything.
  store.run("DELETE FROM meta WHERE key = 'left under deleted items'")
  store.close()
  const after = await start()
  const { history } = after.doctor.call(
    rpc.LoadHistory({ peer: after.doctor.group(1).peer, date: 2n ** 62n, loadMode: 'BACKWARD', limit: 50 }),
  )
  const rids = history.flatMap(({ rid, message }) => (message.$ === 'EmptyMessage' ? [] : rid))
  expect([kept, ...below].map((rid) => rids.includes(rid))).toEqual([true, false, false])
  const missed = after.doctor.call(GetDifference({ seq, state }))
  // The clearing must not just change rows: a device that was away learns of it through an
  // ordinary update.
  expect(missed.updates.map(({ updateHeader }) => updateHeader)).toContain(MessageDelete.header)
  await after.gateway.close()
  rmSync(data, { recursive: true })
})
