/*
 * Sends a gateway the requests that are not for visitors, as somebody outside a group, and looks
 * for traces of that group in the answers and in what reaches its people. fill puts a request
 * together from its schema record, so one that joins methods is tried here without a test of its
 * own. For each role a new gateway gets a group with a secret message and setting; then Eve asks,
 * and after each request her answer and the insiders' updates are searched.
 */
import { afterEach, expect, test } from 'vitest'
import type { AnyRecord, Type } from '../engine/schema/codec'
import * as groups from '../engine/schema/groups'
import * as messages from '../engine/schema/messages'
import { MapValueItem, StringValue, TextMessage } from '../engine/schema/structs'
import { type Account, type Gateway, startGateway } from './gateway'
import { methods } from './methods'

/**
 * Shared with fill, which reads the login code from it, so a test starts the gateway before it
 * fills a request.
 */
let gateway: Gateway
afterEach(() => gateway.close())

/** These end the asking account, or its login. */
const LAST = ['SignOut', 'DeleteAccount', 'TerminateAllSessions']

/** Puts any request together, with what somebody knows who was once in a group, or heard of it. */
function fill(record: AnyRecord, known: { group: object; groupPeer: object; user: object; rid: bigint }): Record<string, unknown> {
  const make = (type: Type<unknown>, name: string): unknown => {
    const { form } = type as unknown as { form: { is: string; record: AnyRecord; member(name: string): unknown } }
    switch (form.is) {
      case 'record':
        if (form.record.name === 'OutPeer') return known.group
        if (form.record.name === 'GroupOutPeer') return known.groupPeer
        if (form.record.name === 'UserOutPeer') return known.user
        return fill(form.record, known)
      case 'union':
        if (form.member('TextMessage')) return TextMessage({ text: 'I was here' })
        if (form.member('StringValue')) return StringValue({ text: 'I was here' })
        if (form.member('SearchAndCondition')) {
          // The owner's message contains this word, so a search that ignored who is asking could
          // bring it back.
          const andQuery = [
            { $: 'SearchPeerCondition', peer: known.group },
            { $: 'SearchPieceText', query: 'secret' },
          ]
          return { $: 'SearchAndCondition', andQuery }
        }
        // Costs the request only this field: the catch below leaves it out and keeps the others.
        throw new Error('unknown')
      case 'enum': {
        const names = Object.keys((type as unknown as { numbers: object }).numbers)
        return names.includes('BACKWARD') ? 'BACKWARD' : names[0]
      }
      case 'bool':
        return true
      case 'text':
        return name === 'code' ? gateway.loginCode : 'secret'
      case 'bytes':
        return new Uint8Array()
      case 'long':
        // known.rid is the secret post, so requests that name a message aim at a real one.
        return /^rids?$|randomId|parentId/.test(name) ? known.rid : 2n ** 60n
      default:
        return 20
    }
  }
  const fields = record.fields.flatMap(({ name, type, many }: { name: string; type: Type<unknown>; many?: boolean }) => {
    try {
      const value = make(type, name)
      return value === undefined ? [] : [[name, many ? [value] : value]]
    } catch {
      return []
    }
  })
  return { $: record.name, ...Object.fromEntries(fields) }
}

test.each(['stranger', 'removed', 'banned'])('no request tells a %s person anything of a group, or reaches its members', async (role) => {
  gateway = await startGateway({ seed: 'small' })
  const eve = gateway.account('0912 999 9999', 'Eve')
  const insiders = ['0912 111 1111', '0912 222 2222', '0912 333 3333'].map((phone) => gateway.account(phone)) as [Account, Account, Account]
  const [owner, member] = insiders
  let rid = 9000n
  // Eve has to be in the group before she can be kicked or blocked; a stranger never was.
  const users = [member.userPeer, ...(role === 'stranger' ? [] : [eve.userPeer])]
  const { group } = owner.call(groups.CreateGroup({ rid: ++rid, title: 'Office', users }))
  const { peer, groupPeer } = owner.group(group!.id)
  if (role === 'removed') owner.call(groups.KickUser({ groupPeer, user: eve.userPeer, rid: ++rid }))
  if (role === 'banned') owner.call(groups.BlockMember({ groupPeer, user: eve.userPeer }))
  owner.call(groups.AddGroupExt({ groupPeer, rid: ++rid, ext: MapValueItem({ key: 'x', value: StringValue({ text: 'secret setting' }) }) }))
  const post = ++rid
  owner.call(messages.SendMessage({ peer, rid: post, message: TextMessage({ text: 'secret message' }) }))

  // Somebody who was inside still has the real hash; a stranger sends 0, knowing only the id.
  const accessHash = role === 'stranger' ? 0n : peer.accessHash
  const known = {
    group: { ...peer, accessHash },
    groupPeer: { ...groupPeer, accessHash },
    user: { ...owner.userPeer, accessHash: 0n },
    rid: post,
  }
  // Updates from the setup above would otherwise count against Eve's first request.
  for (const one of insiders) one.updates.length = 0
  const asked = methods.filter(({ forVisitors }) => !forVisitors).map(({ request }) => request)
  const answered: string[] = []
  const told: string[] = []
  for (const request of [...asked.filter(({ name }) => !LAST.includes(name)), ...asked.filter(({ name }) => LAST.includes(name))]) {
    let answer: unknown
    try {
      answer = eve.call(fill(request, known) as never)
      answered.push(request.name)
    } catch (error) {
      // Refused, as it should be; a request that could not even be written would prove nothing.
      expect([request.name, (error as { tag?: string }).tag]).toEqual([
        request.name,
        expect.stringMatching(/^(?!REQUEST_DAMAGED|INTERNAL)/),
      ])
    }
    // JSON.stringify throws on a bigint, and latin1 turns each byte into one character, so plain
    // text inside packed bytes can still be found.
    const text = JSON.stringify(answer ?? null, (_, value) =>
      typeof value === 'bigint' ? `${value}` : value instanceof Uint8Array ? Buffer.from(value).toString('latin1') : value,
    )
    // fill writes 'secret' into requests itself, so an echo of that word alone does not count. The
    // number pattern fits 989121111111 but not Eve's 989129999999. splice empties the queues, so
    // the next request is not blamed for these updates.
    if (/secret (setting|message)|98912[123]\d{6}/.test(text) || insiders.flatMap(({ updates }) => updates.splice(0)).length > 0)
      told.push(request.name)
  }
  // If everything were refused, told would be empty too and the test would prove nothing.
  expect(answered.length).toBeGreaterThan(40)
  expect(told).toEqual([])
})
