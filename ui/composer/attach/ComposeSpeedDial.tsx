import { useIntl } from 'react-intl'
import type { ChatTarget } from '../../../app/chat/chat'
import { openModal } from '../../../app/modals'
import { useGroup } from '../../../app/peers/live'
import { isGroupPeer } from '../../../app/peers/peer'
import type { MenuCommand } from '../../kit/components/CommandMenu'
import { IconButton } from '../../kit/components/IconButton'
import { AddIcon } from '../../kit/icons'
import { Icon } from '../../kit/icons/Icon'
import { useKitTexts } from '../../kit/texts'
import { openMenu } from '../../main/menus/menu'
import { speedDialEntries } from './speed-dial'

/** Everything that is made in a dialog of its own: long posts, and the items of a workgroup. A single entry needs no menu. */
export function ComposeSpeedDial({ target }: { target: ChatTarget }) {
  const intl = useIntl()
  const text = useKitTexts()
  const { peer, parentId } = target
  const group = useGroup(isGroupPeer(peer) ? peer.id : null)
  const longPost: MenuCommand = {
    textId: 'compose.longPost',
    icon: 'LongPost',
    testId: 'compose-long-post',
    run: () => openModal('longPost', { target }),
  }
  const entries = [...(parentId ? [] : speedDialEntries(peer, group)), longPost]
  // Until a group's details are here nobody knows what else its administrator will find.
  const isSingle = entries.length === 1 && group?.ownerId !== 0
  return (
    <IconButton
      size="large"
      color="secondary"
      aria-label={isSingle ? intl.formatMessage({ id: longPost.textId }) : text('more')}
      {...(!isSingle && { 'aria-haspopup': 'menu' })}
      data-testid="speed-dial"
      preventFocusOnPress
      onPress={({ target: anchor }) => (isSingle ? longPost.run(anchor) : openMenu(anchor, entries))}
    >
      {isSingle ? <Icon name="LongPost" /> : <AddIcon />}
    </IconButton>
  )
}
