/*
 * Describes events as plain read-only records told apart by `kind`, and renders one as a single
 * line of text. Checking `kind` narrows the union, which is how each case of the switch may read
 * the payload of its own events. No state is kept here.
 */
import { type Peer, peerKey, peerText } from '../../model/peer'

/** What the engine's modules and the facade tell each other over the core event bus. */
export type CoreEvent =
  | { readonly kind: 'app_visible_changed'; readonly visible: boolean }
  | { readonly kind: 'connecting_state_changed'; readonly connecting: boolean }
  | { readonly kind: 'new_session' | 'dialogs_opened' | 'dialogs_closed' | 'settings_changed' }
  | {
      readonly kind: 'peer_chat_opened' | 'peer_chat_closed' | 'peer_chat_preload' | 'peer_info_opened' | 'peer_info_closed'
      readonly peer: Peer
    }
  | { readonly kind: 'user_visible'; readonly uid: number }
  | {
      readonly kind: 'group_member_role_changed'
      readonly peer: Peer
      readonly uid: number
      readonly isAdmin: boolean
      readonly isGuest: boolean
    }
  // Spelt so in the events that others read.
  | { readonly kind: 'group_user_admin_role_hanged'; readonly peer: Peer; readonly uid: number; readonly isAdmin: true }
  | { readonly kind: 'group_owner_changed'; readonly peer: Peer; readonly newOwnerId: number }

/**
 * Derived from the union, so a kind added there belongs here too.
 */
export type CoreEventKind = CoreEvent['kind']

/** As the bus logs it. */
export function coreEventText(event: CoreEvent): string {
  switch (event.kind) {
    case 'app_visible_changed':
      return `${event.kind} {${event.visible}}`
    case 'connecting_state_changed':
      return `${event.kind} {${event.connecting}}`
    case 'user_visible':
      // With uid 7 this gives `user_visible {7}`.
      return `${event.kind} {${event.uid}}`
    case 'peer_chat_opened':
    case 'peer_chat_closed':
    case 'peer_chat_preload':
    case 'peer_info_opened':
    case 'peer_info_closed':
      // These five carry only a peer, written with `peerKey`; the group events below use
      // `peerText` and label their other fields.
      return `${event.kind} {${peerKey(event.peer)}}`
    case 'group_member_role_changed':
      return `${event.kind} {${peerText(event.peer)}, uid=${event.uid}, isAdmin=${event.isAdmin}, isGuest=${event.isGuest}}`
    case 'group_user_admin_role_hanged':
      // The type admits only true here, so the text ends in `isAdmin=true}`.
      return `${event.kind} {${peerText(event.peer)}, uid=${event.uid}, isAdmin=${event.isAdmin}}`
    case 'group_owner_changed':
      return `${event.kind} {${peerText(event.peer)}, newOwnerId=${event.newOwnerId}}`
    default:
      // Kinds without a payload end here. A new kind that has one compiles without its own case,
      // but then only its name is returned.
      return event.kind
  }
}
