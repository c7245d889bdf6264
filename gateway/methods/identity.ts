/*
 * Keeps one identity record per user and leads it through the steps of a check. Starting stores
 * the national code and the first step, `CheckPersonalInfo` then issues a token for uploading, and
 * `CheckAuthentication` reports the step and accepts once the video step is reached. The handlers
 * share no state but the row in `identities`.
 */
import * as rpc from '../../engine/schema/wallet'
import { on } from '../handlers'
import { type Context, randomToken, refuse } from '../service'

interface Identity {
  first: string
  last: string
  code: string
  sheba: string
  card: string
  step: string
  token: string
}
/**
 * Stands in for users without a row. Changes are merged into a new object, so this shared one
 * isn't altered.
 */
const nobody: Identity = { first: '', last: '', code: '', sheba: '', card: '', step: '', token: '' }
export const identityOf = ({ store, me }: Context): Identity => store.get<Identity>('SELECT * FROM identities WHERE user = ?', me) ?? nobody

function setIdentity({ store, me, ...context }: Context, change: Partial<Identity>): Identity {
  // The statement below replaces the whole row, so fields that `change` doesn't mention must be
  // carried over from the current one.
  const next = { ...identityOf({ store, me, ...context }), ...change }
  store.run(
    'INSERT OR REPLACE INTO identities (user, first, last, code, sheba, card, step, token) VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
    ...[me, next.first, next.last, next.code, next.sheba, next.card, next.step, next.token],
  )
  return next
}

const uploadOf = ({ service }: Context, { token }: Identity) =>
  token === ''
    ? {}
    : {
        orderId: token,
        uploadUrl: `${service.address()}/identity/${token}`,
        headers: [{ $: 'Pair' as const, key: 'Authorization', value: token }],
      }

const ACCEPTED = 'ACQUIRER_STATUS_ACCEPT'

export const identityMethods = [
  on(rpc.WalletUserInfo, (context) => {
    const { first, last, code, sheba, card, step } = identityOf(context)
    // 2 once accepted, 1 while there is only a national code, otherwise 0.
    const status = step === ACCEPTED ? 2 : code ? 1 : 0
    return rpc.WalletUserInfo.answer({ firstName: first, lastName: last, nationalCode: code, shebaCode: sheba, cardNumber: card, status })
  }),
  on(rpc.SetWalletUserInfo, (context, { firstName, lastName, nationalCode, shebaCode, cardNumber }) => {
    if (!/^\d{10}$/.test(nationalCode)) refuse('NATIONAL_CODE_NOT_PHONE_OWNER')
    setIdentity(context, { first: firstName, last: lastName, code: nationalCode, sheba: shebaCode, card: cardNumber })
    return rpc.SetWalletUserInfo.answer({ firstName, lastName })
  }),
  on(rpc.WalletStartAuthentication, (context, request) => {
    if (!/^\d{10}$/.test(request.nationalCode)) refuse('NATIONAL_CODE_NOT_PHONE_OWNER')
    // Starting again resets the step and token, so an accepted user drops from status 2 to 1.
    setIdentity(context, { code: request.nationalCode, step: 'ACQUIRER_STATUS_PERSONAL_INFO', token: '' })
    return rpc.WalletStartAuthentication.answer({ status: true })
  }),
  on(rpc.CheckPersonalInfo, (context) => {
    if (!identityOf(context).step) refuse('TOKEN_EXPIRED')
    // Each call issues a new token, which replaces the earlier one.
    const identity = setIdentity(context, { step: 'ACQUIRER_STATUS_REGISTER_SERIAL_CARD', token: randomToken() })
    return rpc.CheckPersonalInfo.answer({ status: false, ...uploadOf(context, identity) })
  }),
  on(rpc.CheckAuthentication, (context) => {
    const identity = identityOf(context)
    // Built from the record as it was read, so the call that sets `ACCEPTED` still answers false
    // and the next one answers true.
    const answer = {
      status: identity.step === ACCEPTED,
      firstName: identity.first,
      lastName: identity.last,
      avatarId: 0n,
      avatarAccessHash: 0n,
    }
    // Whoever sent pictures is believed by the time they ask again.
    if (identity.step === 'ACQUIRER_STATUS_UPLOAD_SELF_VIDEO') setIdentity(context, { step: ACCEPTED })
    return rpc.CheckAuthentication.answer({ ...answer, statusType: identity.step, ...uploadOf(context, identity) })
  }),
]
