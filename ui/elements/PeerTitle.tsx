import { FormattedMessage } from 'react-intl'
import { Api } from '../../api'
import { useGroup, useUser } from '../../app/peers/live'
import { isGroupPeer, stringToPeer } from '../../app/peers/peer'
import { EmojiText } from '../kit/text/EmojiText'

/** The name that a conversation has in the list. */
export function PeerTitle({ peerKey }: { peerKey: string }) {
  const peer = stringToPeer(peerKey)
  const group = useGroup(isGroupPeer(peer) ? peer.id : null)
  const user = useUser(isGroupPeer(peer) ? null : peer.id)
  if (user && user.id === Api.getUid()) return <FormattedMessage id="menu.savedMessages" />
  return (
    <bdi>
      <EmojiText text={group?.name ?? user?.completeName ?? ''} />
    </bdi>
  )
}
