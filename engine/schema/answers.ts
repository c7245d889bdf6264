/*
 * Declares answers as finished values, each with a number, a name and a set of numbered fields.
 * The builders run while the module loads, so a request schema can hand one of these constants
 * straight to `rpc`, as auth.ts does with `Auth`. Several carry `seq` and `state` next to their
 * own payload.
 */
import { authAnswer, inviteListAnswer, messageSearchResponseAnswer } from './chosen-numbers'
import { answer, bool, bytes, i32, list, ms, of, str } from './codec'
import {
  DialogGroup,
  EncryptionKey,
  EncryptionKeyGroup,
  EncryptionKeySignature,
  MapValue,
  MessageReaction,
  StickerCollection,
  Team,
} from './structs'

export const Seq = answer(72, 'Seq', { seq: i32(1), state: bytes(2) })
export const SeqDate = answer(102, 'SeqDate', { seq: i32(1), state: bytes(2), date: ms(3) })
export const Void = answer(50, 'Void', {})
export const Bool = answer(209, 'Bool', { value: bool(1) })
export const Int = answer(208, 'Int', { value: i32(1) })
export const DialogsOrder = answer(235, 'DialogsOrder', { seq: i32(1), state: bytes(2), groups: list(of(3, DialogGroup)) })
/** A map of settings after a change of one of its entries. */
const extAnswer = { seq: i32(1).as('hidden'), state: bytes(2).as('hidden'), ext: of(3, MapValue).opt.as('hidden') }
/**
 * `extAnswer` also serves `GroupExtResponse` and `UserExtResponse`: a field changed there changes
 * 163, 166 and 169 together. `ext` is optional, so a reader must cope with an answer that has only
 * `seq` and `state`.
 */
export const MessageExtResponse = answer(163, 'MessageExtResponse', extAnswer)
export const ReactionsResponse = answer(219, 'ReactionsResponse', {
  seq: i32(1).as('hidden'),
  state: bytes(2).as('hidden'),
  reactions: list(of(3, MessageReaction).as('hidden')),
})
export const GroupExtResponse = answer(166, 'GroupExtResponse', extAnswer)
export const InviteUrl = answer(178, 'InviteUrl', { url: str(1).as('hidden') })
export const TeamsList = answer(2562, 'TeamsList', { teams: list(of(1, Team).as('hidden')) })
export const InviteList = answer(2564, 'InviteList', inviteListAnswer)
export const UserExtResponse = answer(169, 'UserExtResponse', extAnswer)
export const Auth = answer(5, 'Auth', authAnswer)
export const PublicKeys = answer(2602, 'PublicKeys', {
  publicKey: list(of(1, EncryptionKey)),
  signatures: list(of(2, EncryptionKeySignature)),
})
export const PublicKeyGroups = answer(2604, 'PublicKeyGroups', { keyGroups: list(of(1, EncryptionKeyGroup).as('hidden')) })
export const MessageSearchResponse = answer(218, 'MessageSearchResponse', messageSearchResponseAnswer)
export const IntegrationToken = answer(183, 'IntegrationToken', { token: str(1).as('hidden'), url: str(2).as('hidden') })
/**
 * The payload is field 1 here, which moves `seq` and `state` to 2 and 3. In `Seq` and
 * `DialogsOrder` they are 1 and 2, so the two shapes can't share one constant.
 */
export const StickersReponse = answer(240, 'StickersReponse', { collections: list(of(1, StickerCollection)), seq: i32(2), state: bytes(3) })
