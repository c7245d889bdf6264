import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import * as rpc from '../engine/schema/messages'
import { TextMessage } from '../engine/schema/structs'
import { type Account, type Gateway, startGateway } from './gateway'

let gateway: Gateway
let ali: Account
let sara: Account
let now = 1_700_000_000_000

beforeEach(async () => {
  gateway = await startGateway({ clock: { now: () => now } })
  ali = gateway.account('0912 000 0001', 'Ali')
  sara = gateway.account('+98 912 000 0002', 'Sara')
})
afterEach(() => gateway.close())

let rid = 5000n
const text = (peer: Account['peer'], words: string, more: object = {}) =>
  rpc.SendMessage({ peer, rid: ++rid, message: TextMessage({ text: words }), ...more })
const history = (who: Account, peer: Account['peer'], more: object = {}) =>
  who.call(rpc.LoadHistory({ peer, date: 2n ** 63n - 1n, loadMode: 'BACKWARD', limit: 20, ...more }))

describe('sending', () => {
  test('a message sent twice is one message, with the same answer', () => {
    const message = text(sara.peer, 'سلام')
    const first = ali.call(message)
    now += 10_000
    expect(ali.call(message)).toEqual(first)
    expect(sara.updates.map((update) => update.$)).toEqual(['Message'])
    expect(sara.updates[0]).toMatchObject({ peer: { type: 'PRIVATE', id: ali.id }, senderUid: ali.id })
    expect(history(sara, ali.peer).history).toHaveLength(1)
  })

  test('dates rise strictly even when the clock stands or goes back', () => {
    const dates = [0, 0, -5000, 3].map((step) => {
      now += step
      return ali.call(text(sara.peer, 'x')).date
    })
    expect(dates).toEqual([...dates].sort((a, b) => a - b))
    expect(new Set(dates).size).toBe(4)
  })
})
