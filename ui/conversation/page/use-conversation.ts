import { useLayoutEffect, useState } from 'react'
import { useLocation } from 'react-router'
import { Api } from '../../../api'
import { selectDialogPeer } from '../../../app/chat/conversation'
import { useCurrentPeer } from '../../../app/chat/dialogs'
import { askToJoin } from '../../../app/frame/join'
import { holdsGroups } from '../../../app/peers/group'
import { isGroupPeer, peerFromKey, type UiPeer } from '../../../app/peers/peer'
import { groupPath, peerFromPath } from '../../../app/peers/routes'
import { reportScreenView } from '../../../app/start/metrics'
import { useNavigateKeepSearch } from '../../kit/hooks/router'

const isKnown = (peer: UiPeer): boolean => (isGroupPeer(peer) ? Api.getGroup(peer.id) : Api.getUser(peer.id)) !== null

const load = (peer: UiPeer): Promise<unknown> => (isGroupPeer(peer) ? Api.loadAndGetGroup(peer.id) : Api.loadAndGetUser(peer.id))

/** Opens the conversation that the address names, also one that isn't in the list, and closes it with the page. */
export function useConversation(): UiPeer | null {
  const { pathname } = useLocation()
  const navigate = useNavigateKeepSearch()
  const key = peerFromPath(pathname)?.key
  /** A page that takes the place of another with the same conversation finds it open, but it closes with the other page. */
  const [ownKey, setOwnKey] = useState<string>()

  // Before anything is painted, so that nothing of the last conversation is seen under the new address.
  // biome-ignore lint/correctness/useExhaustiveDependencies: what follows the conversation in the address belongs to its feature
  useLayoutEffect(() => {
    const peer = peerFromKey(key)
    if (!peer) return navigate('/im', { replace: true })
    let isWanted = true
    const open = () => {
      if (!isWanted) return
      const group = isGroupPeer(peer) ? Api.getGroup(peer.id) : null
      // Networks and organisations have pages of their own.
      if (group && holdsGroups(group.type)) navigate(groupPath(group), { replace: true })
      // The messages of a showcase also hold what its page doesn't show.
      else if (group?.type === 'showcase') {
        const show = () => navigate('/im/showcase', { replace: true, state: { showcase: group.id } })
        if (group.isMember) return show()
        navigate('/im', { replace: true })
        void askToJoin(group, show)
      } else {
        selectDialogPeer(peer)
        setOwnKey(key)
        if (group) reportScreenView(group.type)
      }
    }
    if (isKnown(peer)) open()
    else
      load(peer).then(open, (error) => {
        console.warn(`${peer.key} can not be opened`, error)
        if (isWanted) navigate('/im', { replace: true })
      })
    return () => {
      isWanted = false
      selectDialogPeer(null)
    }
  }, [key])

  const current = useCurrentPeer()
  return current?.key === key && ownKey === key ? current : null
}
