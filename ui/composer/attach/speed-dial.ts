import { Api, type JsGroup, type JsVoucher } from '../../../api'
import { getWhitebrandValues } from '../../../app/brand'
import { buildJsonMessage } from '../../../app/messages/json'
import { openModal } from '../../../app/modals'
import { tell } from '../../../app/notices'
import type { UiPeer } from '../../../app/peers/peer'
import type { MenuCommand } from '../../kit/components/CommandMenu'

declare module '../../../app/modals' {
  interface Modals {
    /** The editors of a workgroup's items; without an id for a new one. */
    workgroupTaskAddOrUpdate: { peer: UiPeer; rid?: string }
    workgroupTransactionAddOrUpdate: { peer: UiPeer; rid?: string }
    workgroupTimeTrackAddOrUpdate: { peer: UiPeer; rid?: string }
  }
}

const WORK = [
  { textId: 'compose.task', icon: 'List', dialog: 'workgroupTaskAddOrUpdate', kind: 'task' },
  { textId: 'compose.transaction', icon: 'Transaction', dialog: 'workgroupTransactionAddOrUpdate', kind: 'transaction' },
  { textId: 'compose.timeTrack', icon: 'TimeTrack', dialog: 'workgroupTimeTrackAddOrUpdate', kind: 'time_track' },
] as const

/** The dialog in which an item of a workgroup is changed. */
export const editorOf = (group: JsGroup | null, kind: string) =>
  group?.type === 'workgroup' ? WORK.find((work) => work.kind === kind)?.dialog : undefined

/** What can be made here besides a message. */
export function speedDialEntries(peer: UiPeer, group: JsGroup | null): MenuCommand[] {
  const isWorkgroup = group?.type === 'workgroup'
  const work = (isWorkgroup ? WORK : []).map(
    ({ dialog, textId, icon }): MenuCommand => ({ textId, icon, run: () => openModal(dialog, { peer }) }),
  )
  const mayPay = peer.type === 'user' || ((isWorkgroup || group?.type === 'group') && group.canEditAdmins)
  if (!mayPay || !getWhitebrandValues().hasWallet) return work
  const onVoucherCreate = (reference: string) => void sendVoucher(peer, reference)
  const run = () => openModal('walletActions', { initialSelectedChip: 'receive', onVoucherCreate })
  return [...work, { textId: 'compose.voucher', icon: 'Wallet', run }]
}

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
async function sendVoucher(peer: UiPeer, reference: string): Promise<void> {
  try {
    const voucher = await Api.getVoucher(reference)
    Api.sendJsonMessage(peer, buildJsonMessage('voucher', Object.fromEntries(SENT_FIELDS.map((field) => [field, voucher[field]]))))
  } catch (error) {
    console.error('A voucher could not be sent', error)
    tell('message.notSent')
  }
}
