/*
 * Draws the menu of one message at a time for a whole list. The caller passes the message and its
 * anchor, or null to close. What the user may do is worked out from the chat's target and its
 * group or user, then `messageActions` supplies the entries. The header is either the short row of
 * reactions or the full picker, which takes the place of the commands.
 */
import { useContext, useEffect, useRef, useState } from 'react'
import { useStickerPacks } from '../../../app/account/live'
import type { UiMessage } from '../../../app/messages/message'
import { setting } from '../../../app/peers/group'
import { useGroup, useUser } from '../../../app/peers/live'
import { isGroupPeer } from '../../../app/peers/peer'
import { footOf } from '../../composer/compose/foot'
import { CommandMenu, type MenuAnchor } from '../../kit/components/CommandMenu'
import { ReactionEmojiPicker, ReactionsBar } from '../../kit/emoji/reactions/Reactions'
import { allowedReactions, knownReaction } from '../../kit/emoji/reactions/reactions'
import { MessageExtrasContext, useChat } from '../chat-context'
import { messageActions } from './message-actions'

export interface OpenMessageMenu {
  message: UiMessage
  anchor: MenuAnchor
  /** Text of the link that was clicked. */
  link?: string
}

/** The menu of a message: reactions above, what can be done with it below. A list has one. */
export function MessageMenu({ menu, onClose }: { menu: OpenMessageMenu | null; onClose: () => void }) {
  const chat = useChat()
  const extras = useContext(MessageExtrasContext)
  // What it shows stays while it fades out.
  const last = useRef(menu)
  // The ref is never set back to null, so `shown` still has a message after `menu` is gone.
  if (menu) last.current = menu
  const shown = menu ?? last.current
  const peer = chat.target()?.peer
  const isGroup = isGroupPeer(peer)
  // Hooks can't be called conditionally, so both lookups run in each render, and the one that
  // doesn't fit the peer gets null or undefined.
  const group = useGroup(shown && isGroup ? peer?.id : null)
  const user = useUser(shown && !isGroup ? peer?.id : null)
  const stickerPacks = useStickerPacks()
  const [isPickerOpen, setPickerOpen] = useState(false)
  // Each newly opened menu starts with the short row. On closing nothing is reset, or the picker
  // would turn back into commands during the fade.
  useEffect(() => {
    if (menu) setPickerOpen(false)
  }, [menu])
  // Has to stay below all hooks, since React needs the same ones in every render.
  if (!shown || !peer) return null

  const { message, link } = shown
  const isThread = Boolean(chat.target()?.parentId)
  const canWrite = footOf(group ?? user, { isThread }) === 'composer'
  const isService = message.content.content === 'service' || message.content.content === 'servicegroupact'
  const reactions = {
    reactions: isService || message.state === 'error' ? [] : allowedReactions(isGroup ? setting(group, 'meta-reaction') : null),
    own: message.reactions.filter(({ isOwnSet }) => isOwnSet).map(({ reaction }) => knownReaction(reaction)?.native ?? reaction),
    onToggle: (emoji: string) => {
      // The second press of a double click, while the menu fades out, would take it back.
      if (!menu) return
      // Closes first, without waiting for the reaction to be sent.
      onClose()
      void chat.react(message, emoji)
    },
  }
  return (
    <CommandMenu
      anchor={menu?.anchor ?? null}
      onClose={onClose}
      commands={
        isPickerOpen
          ? []
          : [...(extras.commands?.(message) ?? []), ...messageActions({ message, chat, group, canWrite, link, stickerPacks })]
      }
      header={
        isPickerOpen ? (
          <ReactionEmojiPicker {...reactions} className="shadow-none" />
        ) : (
          <ReactionsBar {...reactions} onOpenPicker={() => setPickerOpen(true)} className="mx-auto shadow-none" />
        )
      }
    />
  )
}
