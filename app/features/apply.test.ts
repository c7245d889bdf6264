// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { applyOperations, type Operations } from '../../api'
import type { Json } from '../../api/exact-json'
import { groupPeer } from '../peers/peer'
import { type Database, openDatabase } from '../storage/database'
import type { FeatureCode, ItemEvent } from './feature'
import { featureOf, groupTypes } from './registry'

applyOperations({ getUid: () => 1 } as unknown as Operations)

const FIELDS = [
  ...['title', '_title', 'text', 'name', 'date', 'is_done', 'sort_key', '_sort_key', '_list_id', '_status', 'amount', 'type', 'color'],
  ...['start_date', '_due_date', 'member_user_ids', '_tag_ids', 'meeting_id', 'user_info', 'content', 'status', 'answers', 'start_time'],
]
/**
 * Fields and values are paired blindly, so a field often holds a value of another type than its
 * name suggests. Both ways of reading it must still come to the same result.
 */
const VALUES: Json[] = ['', '1', '2', 3, 'DONE', null, true, [1, 2], ['3'], '[{"title":"a","q_id":"1"}]', { fields: [{ tag: 'a' }] }]

type Code = FeatureCode<Record<string, never>, Record<string, unknown>>
const types = [...groupTypes.keys()].filter((type) => featureOf(type)?.code)

test.each(types)('what a group of the type %s shows after any events is what the next start reads', async (type) => {
  const { kinds, code: load } = featureOf(type)!
  const { tables, process, read, apply } = (await load!()) as unknown as Code
  if (!apply) return
  let random = 7
  const roll = (below: number) => {
    // The seed is fixed, so every run draws the same events. Math.imul keeps the product within 32
    // bits and the mask takes off the sign: from 7 the first number is 1282168116, which shifted
    // by 8 and taken modulo 30 gives the rid '29'.
    random = (Math.imul(random, 1103515245) + 12345) & 0x7fffffff
    return (random >>> 8) % below
  }
  const pick = <One>(some: readonly One[]): One => some[roll(some.length)]!
  const database = openDatabase(tables, type) as Database<Record<string, never>>
  let state = await read(database)
  const items = new Map<string, NonNullable<ItemEvent['item']>>()
  for (let step = 0; step < 150; step++) {
    // Thirty ids for 150 steps: they come back, so items get changed, deleted, and created anew
    // under an id used before.
    const rid = String(roll(30))
    const known = items.get(rid)
    const about = { peer: groupPeer(1), rid, date: 1000 + Number(rid), senderId: 2, isArchived: roll(5) === 0, parentId: null }
    const data = Object.fromEntries(FIELDS.flatMap((name) => (roll(3) === 0 ? [] : [[name, pick(VALUES)]])))
    const item = { dataType: known?.dataType ?? pick(kinds), data } as NonNullable<ItemEvent['item']>
    const isGone = known && roll(4) === 0
    const event: ItemEvent = isGone
      ? { ...about, kind: 'messagedelete', rid: '', rids: [rid] }
      : { ...about, kind: known ? pick(['messagechange', 'messageload']) : pick(['messagesend', 'messagereceive', 'messageload']), item }
    if (isGone) items.delete(rid)
    else items.set(rid, item)
    // apply builds on the state so far, while process works on the database. Comparing after each
    // step names the first event on which they part.
    state = { ...state, ...apply(state, [event]) }
    await process(database, [event])
    expect(state, `step ${step}`).toEqual(await read(database))
  }
})
