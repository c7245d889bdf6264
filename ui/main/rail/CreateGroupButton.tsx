import { useIntl } from 'react-intl'
import { useLocation } from 'react-router'
import { openModal } from '../../../app/modals'
import { isGroupAdmin } from '../../../app/peers/group'
import { useGroup } from '../../../app/peers/live'
import { routeNetworkId } from '../../../app/peers/routes'
import { useAppState } from '../../../app/state'
import { FloatingButton } from '../../kit/components/FloatingButton'
import { AddIcon } from '../../kit/icons'
import { useEnabledSubsystems } from './enabled-subsystems'

/** Opens a new group; inside a network one that belongs to it, if the user administers it. */
export function CreateGroupButton({ isFloating = false }: { isFloating?: boolean }) {
  const intl = useIntl()
  const networkId = Number(routeNetworkId(useLocation().pathname)) || null
  const network = useGroup(networkId)
  const isHome = useAppState((state) => state.sidebar.sidebarSelectedTab === 'home')
  const isOffered = useEnabledSubsystems().length > 0
  if (!isHome || !isOffered || (networkId && !isGroupAdmin(network))) return null
  return (
    <FloatingButton
      aria-label={intl.formatMessage({ id: 'menu.createGroup' })}
      data-testid="create-group-button"
      className={isFloating ? 'absolute end-4 bottom-20 z-20' : 'size-12 shadow-2 hover:shadow-4'}
      onPress={() => openModal('selectGroupType', { parentNetworkId: networkId })}
    >
      <AddIcon />
    </FloatingButton>
  )
}
