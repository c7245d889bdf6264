import { Api, type JsVoucher } from '../../../api'
import { buildJsonMessage } from '../../../app/messages/json'
import type { UiPeer } from '../../../app/peers/peer'

const SENT_FIELDS = [
  'name',
  'description',
  'username',
  'currency',
  'accountNumber',
  'tenant',
  'maximumUsage',
  'fromEffectiveDate',
  'toEffectiveDate',
  'amounts',
  'maxAmount',
  'minAmount',
  'sumAmountTarget',
  'createDate',
  'reference',
] as const satisfies readonly (keyof JsVoucher)[]

/** Sends a voucher that was just made to the conversation it was made for. */
export async function sendVoucher(peer: UiPeer, reference: string): Promise<void> {
  const voucher = await Api.getVoucher(reference)
  Api.sendJsonMessage(peer, buildJsonMessage('voucher', Object.fromEntries(SENT_FIELDS.map((field) => [field, voucher[field]]))))
}

/** The reference of a voucher of this name that was made since then. */
export async function madeSince(time: number, name: string, accountNumber: string): Promise<string | undefined> {
  const { vouchers } = await Api.getVouchers(0, 10, null, name, time, null, accountNumber)
  return vouchers.find((voucher) => voucher.name === name)?.reference
}
