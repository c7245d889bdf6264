import { useCallback } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { Api, type JsGroup } from '../../../api'
import { answerNow } from '../../../app/account/online'
import { peerSearch } from '../../../app/chat/search'
import { tellFailure } from '../../../app/failures'
import { askToJoin } from '../../../app/frame/join'
import { holdsGroups } from '../../../app/peers/group'
import type { UiPeer } from '../../../app/peers/peer'
import { groupPath, isNetworkRoute, isOrganRoute, parentPath } from '../../../app/peers/routes'
import { useNavigateKeepSearch } from '../../kit/hooks/router'
import { expectField } from '../../kit/page/early-keys'
import type { Row } from './rows'

export type OpenRow = (row: Row) => void

/** Kinds of group that this program has no view for. */
const UNSUPPORTED = ['signal', 'shop', 'mailbox']

/** Channels can be read before one joins. */
const canOpen = ({ isMember, type }: JsGroup): boolean => isMember || type === 'channel' || type === 'webchannel'

/** Opens what a row stands for. A press only changes the address: the page that it names does the rest. */
export function useOpenRow(): OpenRow {
  const { pathname } = useLocation()
  const go = useNavigateKeepSearch()
  const navigate = useNavigate()
  return useCallback(
    (row) => {
      // Inside a network its groups open beside the network's own list.
      const place = isNetworkRoute(pathname) || isOrganRoute(pathname) ? parentPath(pathname) : '/im'
      const openGroup = (group: Pick<JsGroup, 'id' | 'type'>, key = `g${group.id}`) => {
        // A network has a list of its own, and its own choice of category.
        if (holdsGroups(group.type)) void navigate(groupPath(group))
        else go(UNSUPPORTED.includes(group.type) ? `${place}/unsupported/${key}` : `${place}/${key}`)
      }
      const joinFirst = (group: JsGroup) => askToJoin(group, openGroup)
      const openPeer = (peer: UiPeer) => {
        if (peer.type === 'user') return go(`/im/${peer.key}`)
        const group = Api.getGroup(peer.id)
        if (group) return canOpen(group) ? openGroup(group) : joinFirst(group)
        answerNow(Api.loadAndGetGroup(peer.id)).then(
          (loaded) => (canOpen(loaded) ? openGroup(loaded) : joinFirst(loaded)),
          (error) => tellFailure(error),
        )
      }
      switch (row.kind) {
        case 'dialog': {
          const { peer, type, fullDate } = { ...row.dialog, peer: row.dialog.peer.peer }
          if (type === 'network') Api.readMessages(peer, String(fullDate.getTime()))
          if (peer.type === 'user') go(`${place}/${peer.key}`)
          else openGroup({ id: peer.id, type }, peer.key)
          break
        }
        case 'contact':
          go(`/im/u${row.contact.uid}`)
          break
        case 'peer':
          openPeer(row.result.peerInfo.peer)
          break
        case 'join':
          joinFirst(row.group)
          break
        case 'header':
          return
      }
      peerSearch.clear()
      // The conversation has its field in a moment.
      expectField()
    },
    [pathname, go, navigate],
  )
}
