/*
 * Gathers the menu entries for a conversation: first the editors that the group's type brings
 * along, then the wallet if it is allowed. Without a group there are no editors.
 */
import type { JsGroup } from '../../../api'
import { getWhitebrandValues } from '../../../app/brand'
import { featureOf } from '../../../app/features/registry'
import { openModal } from '../../../app/modals'
import type { UiPeer } from '../../../app/peers/peer'
import type { MenuCommand } from '../../kit/components/CommandMenu'

/** What can be made here besides a message. */
export function speedDialEntries(peer: UiPeer, group: JsGroup | null): MenuCommand[] {
  const work = Object.values(featureOf(group?.type)?.editors ?? {}).map(
    ({ dialog, textId, icon }): MenuCommand => ({ textId, icon, run: () => openModal(dialog, { peer }) }),
  )
  // In a workgroup or group canEditAdmins decides; any other group type gets no wallet entry,
  // unless the peer is a user.
  const mayPay = peer.type === 'user' || ((group?.type === 'workgroup' || group?.type === 'group') && group.canEditAdmins)
  if (!mayPay || !getWhitebrandValues().hasWallet) return work
  const run = () => openModal('walletActions', { initialSelectedChip: 'receive', peer })
  return [...work, { textId: 'compose.voucher', icon: 'Wallet', run }]
}
