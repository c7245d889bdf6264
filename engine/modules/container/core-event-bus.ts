import type { Peer } from '../../model/peer'
import { logDebug, logError } from '../../runtime/log'
import type { Timers } from '../../runtime/surroundings'

/** What modules tell each other without knowing who listens. */
export type CoreEvent =
  | { readonly type: 'app_visible_changed'; readonly visible: boolean }
  | { readonly type: 'connecting_state_changed'; readonly connecting: boolean }
  | { readonly type: 'new_session' | 'dialogs_opened' | 'dialogs_closed' | 'settings_changed' }
  | { readonly type: 'peer_chat_opened' | 'peer_chat_closed' | 'peer_chat_preload'; readonly peer: Peer }
  | { readonly type: 'peer_info_opened' | 'peer_info_closed'; readonly peer: Peer }
  | { readonly type: 'user_visible'; readonly uid: number }
  | {
      readonly type: 'group_member_role_changed'
      readonly peer: Peer
      readonly uid: number
      readonly isAdmin: boolean
      readonly isGuest: boolean
    }
  | { readonly type: 'group_user_admin_role_hanged'; readonly peer: Peer; readonly uid: number; readonly isAdmin: true }
  | { readonly type: 'group_owner_changed'; readonly peer: Peer; readonly newOwnerId: number }

export type CoreEventType = CoreEvent['type']
export type CoreEventOf<Type extends CoreEventType> = CoreEvent & { readonly type: Type }

/** Events of the engine. They are delivered on a later turn, never inside the poster. */
export class CoreEventBus {
  private readonly listeners = new Map<CoreEventType | null, Set<(event: CoreEvent) => void>>()
  private readonly kept = new Map<CoreEventType, CoreEvent>()

  constructor(private readonly timers: Timers) {}

  post(event: CoreEvent): void {
    this.timers.soon(() => this.deliver(event))
  }

  /** Keeps the event, so that those who subscribe later get it at once. */
  postSticky(event: CoreEvent): void {
    this.timers.soon(() => {
      this.kept.set(event.type, event)
      this.deliver(event)
    })
  }

  /** Listens to events of one type, or with null to all. An actor hands them to itself: `(event) => this.self.run(() => …)`. */
  subscribe<Type extends CoreEventType>(type: Type, listener: (event: CoreEventOf<Type>) => void): void
  subscribe(type: null, listener: (event: CoreEvent) => void): void
  subscribe(type: CoreEventType | null, listener: (event: never) => void): void {
    // Only events of its own type reach a listener.
    const any = listener as (event: CoreEvent) => void
    const listeners = this.listeners.get(type)
    if (listeners?.has(any)) return
    if (listeners) listeners.add(any)
    else this.listeners.set(type, new Set([any]))
    const kept = type && this.kept.get(type)
    if (kept) call(any, kept)
  }

  private deliver(event: CoreEvent): void {
    logDebug('EventBus', `Event: ${text(event)}`)
    for (const type of [event.type, null]) for (const listener of [...(this.listeners.get(type) ?? [])]) call(listener, event)
  }
}

function call(listener: (event: CoreEvent) => void, event: CoreEvent): void {
  try {
    listener(event)
  } catch (failure) {
    logError('EventBus', failure)
  }
}

function text({ type, ...payload }: CoreEvent): string {
  const fields = Object.values(payload).map((value) => (typeof value === 'object' ? `${value.peerType}_${value.peerId}` : String(value)))
  return fields.length > 0 ? `${type} {${fields.join(', ')}}` : type
}
