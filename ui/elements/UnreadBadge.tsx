import { useIntl } from 'react-intl'
import { useThreadCount } from '../../app/messages/threads'
import type { UiPeer } from '../../app/peers/peer'
import { CountBadge } from '../kit/components/CountBadge'

/** How many comments on an item the own user hasn't read. Each that is drawn counts by itself. */
export function UnreadBadge({ peer, rid, className }: { peer: UiPeer; rid: string; className?: string }) {
  const intl = useIntl()
  const { unseen } = useThreadCount(peer.key, rid)
  return (
    <CountBadge
      count={unseen}
      max={99}
      label={intl.formatMessage({ id: 'message.unreadCount' }, { count: unseen })}
      {...(className && { className })}
    />
  )
}
