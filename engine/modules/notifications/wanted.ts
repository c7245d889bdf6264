import { type Peer, peerKey } from '../../model/peer'
import type { Configuration } from '../container/configuration'
import type { Modules } from '../container/modules'

type Settings = Pick<Modules['settings'], 'getBool'>

export const isChatMuted = (settings: Settings, peer: Peer): boolean =>
  !settings.getBool(`category.generic.notification.chat.${peerKey(peer)}.enabled`, true)

/** Whether a new message of this conversation is worth a notification. */
export function isNotificationWanted(
  modules: Pick<Modules, 'settings' | 'groups' | 'configuration'>,
  peer: Peer,
  mentionsMe: boolean,
): boolean {
  const { settings, groups, configuration } = modules
  if (!settings.getBool(`category.${categoryOf(configuration)}.notification.enabled`, true)) return false
  switch (peer.peerType) {
    case 'PRIVATE':
      return !isChatMuted(settings, peer)
    case 'GROUP': {
      if (groups.get(peer.peerId)?.isHidden || !settings.getBool('account.notifications.group.enabled', true)) return false
      // Who is called by name hears it, also in a muted group.
      return mentionsMe || (!isChatMuted(settings, peer) && !settings.getBool('account.notifications.group.mentions', false))
    }
    default:
      throw new Error('Unknown peer type')
  }
}

const categories = { UNKNOWN: 'generic', DESKTOP: 'desktop', TABLET: 'tablet', MOBILE: 'mobile' } as const
const categoryOf = ({ deviceCategory }: Pick<Configuration, 'deviceCategory'>): string => categories[deviceCategory]
