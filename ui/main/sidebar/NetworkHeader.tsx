/*
 * Draws the head of a group's list: its picture if there is one, name and presence line, a way
 * back, a button that opens its details and a menu. The group comes in as a prop, while presence,
 * category and picture come from hooks, so the header follows their changes while it stays on
 * screen. Where the way back leads depends on what this same mounted header showed before.
 */
import { useRef } from 'react'
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { getConversation } from '../../../app/chat/dialogs'
import { SidebarStore } from '../../../app/frame/sidebar'
import { openModal } from '../../../app/modals'
import { usePresence } from '../../../app/peers/live'
import { groupPeer } from '../../../app/peers/peer'
import { groupPath } from '../../../app/peers/routes'
import { useSelected } from '../../../app/state'
import { localizeDigits } from '../../../app/texts'
import { useNetworkImage } from '../../groups/edit/network-image'
import { MenuButton } from '../../kit/components/CommandMenu'
import { cx } from '../../kit/components/cx'
import { IconButton } from '../../kit/components/IconButton'
import { PeerAvatar } from '../../kit/components/PeerAvatar'
import { useGoUp } from '../../kit/hooks/router'
import { ArrowBackIcon } from '../../kit/icons'
import { cutOff } from '../../kit/text/cut-off'
import { EmojiText } from '../../kit/text/EmojiText'
import { dialogCommands } from './dialog-commands'

/** The network or organisation whose groups the list shows, and the way out of it. */
export function NetworkHeader({ group }: { group: JsGroup }) {
  const intl = useIntl()
  const goUp = useGoUp()
  // Handed on when leaving: 'all' adds nothing to the address, while another value is passed to
  // `goUp` as `?category=…`.
  const category = useSelected(SidebarStore, (state) => state.mainCategory)
  const presence = usePresence(groupPeer(group.id))
  // A function and not a ready list, so the conversation is looked up at the time of the call. A
  // group without a known conversation gets no commands.
  const commands = () => {
    const dialog = getConversation(`g${group.id}`)
    return dialog ? dialogCommands(dialog) : []
  }
  const image = useNetworkImage(group)
  /** The organisation that was opened last: its networks lead back to it. */
  const organ = useRef<JsGroup | null>(null)
  // Written while drawing and kept in the ref, so it outlasts the change of `group` to one of its
  // networks. Unmounting the header forgets it.
  if (group.type === 'organ') organ.current = group
  // Say an organisation with id 7 was shown and now a group with `parentId` 7: back leads to the
  // path of 7. If none was shown, or the parent is another one, it leads to '/im'.
  const above = organ.current && organ.current.id === group.parentId ? groupPath(organ.current) : '/im'
  return (
    <header className="mx-2 mb-2 shrink-0 overflow-hidden rounded-xl bg-background-backgroundLight" data-testid="network-header">
      {image && <img src={image} alt="" className="h-24 w-full object-cover" data-testid="network-image" />}
      <div className="flex items-center gap-2 py-2 ps-1 pe-1">
        <IconButton
          aria-label={intl.formatMessage({ id: 'button.back' })}
          data-testid="leave-network-view"
          onPress={() => goUp(above, category === 'all' ? '' : `?category=${category}`)}
        >
          <ArrowBackIcon />
        </IconButton>
        <button
          type="button"
          onClick={() => openModal('dialogInfo', { info: group, peer: groupPeer(group.id) })}
          className="flex min-w-0 flex-1 items-center gap-3 rounded-lg text-start"
          data-testid="network-title"
        >
          <PeerAvatar size="sm" name={group.name} src={group.avatar} placeholder={group.placeholder} />
          <span className="flex min-w-0 flex-1 flex-col">
            <span className={cx(cutOff(group.name), 'font-medium text-[0.9375rem]')}>
              <EmojiText text={group.name} />
            </span>
            <span className="truncate text-typo-secondary text-xs">{localizeDigits(presence?.message || group.presence)}</span>
          </span>
        </button>
        <MenuButton commands={commands} />
      </div>
    </header>
  )
}
