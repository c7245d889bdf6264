import { useIntl } from 'react-intl'
import { SidebarStore } from '../../../app/frame/sidebar'
import { useSelected } from '../../../app/state'
import { FloatingButton } from '../../kit/components/FloatingButton'
import { AddIcon } from '../../kit/icons'
import { useCreateGroup } from './use-create-group'

/** Opens a new group beside the list of conversations. */
export function CreateGroupButton({ isFloating = false }: { isFloating?: boolean }) {
  const intl = useIntl()
  const isHome = useSelected(SidebarStore, (state) => state.sidebarSelectedTab === 'home')
  const createGroup = useCreateGroup()
  if (!isHome || !createGroup) return null
  return (
    <FloatingButton
      aria-label={intl.formatMessage({ id: 'menu.createGroup' })}
      data-testid="create-group-button"
      className={isFloating ? 'absolute end-4 bottom-20 z-20' : 'size-12 shadow-2 hover:shadow-4'}
      onPress={createGroup}
    >
      <AddIcon />
    </FloatingButton>
  )
}
