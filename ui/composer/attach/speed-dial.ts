import { Api, type JsGroup, type JsVoucher } from '../../../api'
import { getWhitebrandValues } from '../../../app/brand'
import { featureOf } from '../../../app/features/registry'
import { buildJsonMessage } from '../../../app/messages/json'
import { openModal } from '../../../app/modals'
import { tell } from '../../../app/notices'
import type { UiPeer } from '../../../app/peers/peer'
import type { MenuCommand } from '../../kit/components/CommandMenu'

/** What can be made here besides a message. */
export function speedDialEntries(peer: UiPeer, group: JsGroup | null): MenuCommand[] {
  const work = Object.values(featureOf(group?.type)?.editors ?? {}).map(
    ({ dialog, textId, icon }): MenuCommand => ({ textId, icon, run: () => openModal(dialog, { peer }) }),
  )
  const mayPay = peer.type === 'user' || ((group?.type === 'workgroup' || group?.type === 'group') && group.canEditAdmins)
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
