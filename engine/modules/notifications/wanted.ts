import type { Peer } from '../../model/peer'
import type { Modules } from '../container/modules'

const categories = { UNKNOWN: 'generic', DESKTOP: 'desktop', TABLET: 'tablet', MOBILE: 'mobile' } as const

/** Whether a new message of this conversation is worth a notification. */
export function isNotificationWanted({ settings, groups, configuration }: Modules, peer: Peer, mentionsMe: boolean): boolean {
  if (!settings.getBool(`category.${categories[configuration.deviceCategory]}.notification.enabled`, true)) return false
  switch (peer.peerType) {
    case 'PRIVATE':
      return settings.isNotificationsEnabled(peer)
    case 'GROUP': {
      if (groups.get(peer.peerId)?.isHidden || !settings.isGroupsNotificationsEnabled()) return false
      // Who is called by name hears it, also in a muted group.
      return mentionsMe || (settings.isNotificationsEnabled(peer) && !settings.isOnlyMentionNotifications())
    }
    default:
      throw new Error('Unknown peer type')
  }
}
