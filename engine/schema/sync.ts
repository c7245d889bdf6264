/*
 * Declares the sync layer's message shapes: boxes that wrap updates, and the calls a client uses
 * to catch up. The sequenced boxes pair a seq with a state, and GetDifference sends that same pair
 * back to ask for what followed. The weak boxes carry a date and neither seq nor state, so they
 * cannot be placed in that order.
 */
import { Seq } from './answers'
import { getDifferenceAnswer } from './chosen-numbers'
import { bool, box, bytes, i32, list, ms, of, rpc } from './codec'
import { Group, GroupOutPeer, MessageContainer, UpdateContainer, UpdateOptimization, User, UserOutPeer } from './structs'

export const SeqUpdate = box(13, 'SeqUpdate', {
  seq: i32(1),
  state: bytes(2).as('digest'),
  updateHeader: i32(3),
  update: bytes(4).as('digest'),
  date: ms(5),
})
/**
 * Fields 1 to 4 match SeqUpdate, but users and groups take 5 and 6, which moves date from 5 to 7;
 * the two shapes cannot be read as one another.
 */
export const FatSeqUpdate = box(73, 'FatSeqUpdate', {
  seq: i32(1),
  state: bytes(2).as('digest'),
  updateHeader: i32(3),
  update: bytes(4).as('digest'),
  users: list(of(5, User).as('count')),
  groups: list(of(6, Group).as('count')),
  date: ms(7),
})
/**
 * With no fields, its arrival is the whole message: what was missed has to be requested.
 */
export const SeqUpdateTooLong = box(25, 'SeqUpdateTooLong', {})
export const WeakUpdate = box(26, 'WeakUpdate', { date: ms(1), updateHeader: i32(2), update: bytes(3).as('digest') })
/**
 * Covers a range of seq values with a single state for the whole range.
 */
export const CombinedUpdate = box(2625, 'CombinedUpdate', {
  seqStart: i32(1),
  seqEnd: i32(2),
  state: bytes(3),
  users: list(of(4, User).as('count')),
  groups: list(of(5, Group).as('count')),
  updates: list(of(6, UpdateContainer)),
  messages: list(of(7, MessageContainer)),
})
export const WeakFatUpdate = box(2673, 'WeakFatUpdate', {
  date: ms(1),
  updateHeader: i32(2),
  update: bytes(3),
  users: list(of(4, User)),
  groups: list(of(5, Group)),
})
export const GetState = rpc(9, 'GetState', { optimizations: list(of(1, UpdateOptimization)) }, Seq)
/** The text of a refusal: the service's data are older than what the device has heard, so its newest exist nowhere any more. */
export const DATA_PUT_BACK = 'DATA_PUT_BACK'
export const GetDifference = rpc(
  11,
  'GetDifference',
  { seq: i32(1), state: bytes(2).as('digest'), optimizations: list(of(3, UpdateOptimization)) },
  12,
  getDifferenceAnswer,
)
/**
 * Trades out peers for full User and Group entries.
 */
export const GetReferencedEntitites = rpc(
  2628,
  'GetReferencedEntitites',
  { users: list(of(1, UserOutPeer).as('count')), groups: list(of(2, GroupOutPeer).as('count')), zip: bool(3).opt },
  2629,
  { users: list(of(1, User).as('hidden')), groups: list(of(2, Group).as('hidden')), zippedBody: bytes(3).opt.as('hidden') },
)
