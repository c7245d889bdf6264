import { Api } from '../../../api'
import { conversations } from '../../../app/chat/dialogs'
import { isGroupPeer, type UiPeer, userPeer } from '../../../app/peers/peer'
import { formatText } from '../../../app/texts'
import type { PickablePeer } from '../../kit/components/fields/PeoplePicker'
import { footOf } from '../compose/foot'

export interface Recipient extends PickablePeer {
  peer: UiPeer
}

/** Conversations that are nothing but messages; "other" is one with a person. */
const KINDS = ['other', 'group', 'workgroup', 'channel']

/** Somebody who isn't loaded yet may be written to, as far as is known. */
function canWriteTo(peer: UiPeer): boolean {
  const info = isGroupPeer(peer) ? Api.getGroup(peer.id) : Api.getUser(peer.id)
  return info ? footOf(info) === 'composer' : !isGroupPeer(peer)
}

/** Where something can be sent on to, what was used last first. */
export function recipients({ withSavedMessages }: { withSavedMessages: boolean }): Recipient[] {
  const uid = Api.getUid()
  const own = userPeer(uid)
  const me = Api.getUser(uid)
  const saved: Recipient = {
    key: own.key,
    peer: own,
    title: formatText('menu.savedMessages'),
    avatar: me?.avatar ?? null,
    placeholder: me?.placeholder ?? null,
  }
  const others = [...(conversations.getState()?.values() ?? [])]
    .filter(({ type, peer: { peer } }) => KINDS.includes(type) && peer.key !== own.key && canWriteTo(peer))
    .map(({ peer: { peer, title, avatar, placeholder } }) => ({ key: peer.key, peer, title, avatar, placeholder }))
  return withSavedMessages ? [saved, ...others] : others
}
