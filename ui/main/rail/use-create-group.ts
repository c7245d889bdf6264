import { useLocation } from 'react-router'
import { openModal } from '../../../app/modals'
import { isGroupAdmin } from '../../../app/peers/group'
import { useGroup } from '../../../app/peers/live'
import { routeNetworkId } from '../../../app/peers/routes'
import { useEnabledSubsystems } from './enabled-subsystems'

/** What opens a new group, inside a network one that belongs to it; null where the user may not. */
export function useCreateGroup(): (() => void) | null {
  const networkId = Number(routeNetworkId(useLocation().pathname)) || null
  const network = useGroup(networkId)
  const isOffered = useEnabledSubsystems().length > 0
  if (!isOffered || (networkId && !isGroupAdmin(network))) return null
  return () => openModal('selectGroupType', { parentNetworkId: networkId })
}
