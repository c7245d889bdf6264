import { Api } from '../../../api'
import { DialogStore } from '../../../app/chat/dialogs'
import { groupPeer, isGroupPeer, type UiPeer, userPeer } from '../../../app/peers/peer'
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

/** Where something can be sent on to, in the order of the conversation list; groups inside networks come last. */
export function recipients({ withSavedMessages }: { withSavedMessages: boolean }): Recipient[] {
  const uid = Api.getUid()
  const all = DialogStore.getInitialDialogs()
  const own = userPeer(uid)
  const me = Api.getUser(uid)
  const saved: Recipient = {
    key: own.key,
    peer: own,
    title: formatText('menu.savedMessages'),
    avatar: me?.avatar ?? null,
    placeholder: me?.placeholder ?? null,
  }
  const listed = all
    .filter(({ type, peer: { peer } }) => KINDS.includes(type) && peer.key !== own.key)
    .map(({ peer: { peer, title, avatar, placeholder } }) => ({ key: peer.key, peer, title, avatar, placeholder }))
  const inNetworks = all
    .filter(({ type }) => type === 'network')
    .flatMap(({ peer: { peer } }) => Api.getGroupsByParentId(String(peer.id)))
    .filter(({ type }) => KINDS.includes(type))
    .map(({ id, name: title, avatar, placeholder }) => ({ key: groupPeer(id).key, peer: groupPeer(id), title, avatar, placeholder }))
  const offered = new Map<string, Recipient>()
  for (const one of [...listed, ...inNetworks]) if (!offered.has(one.key) && canWriteTo(one.peer)) offered.set(one.key, one)
  return [...(withSavedMessages ? [saved] : []), ...offered.values()]
}
