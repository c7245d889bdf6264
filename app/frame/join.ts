import { Api, type JsError, type JsGroup } from '../../api'
import { getWhitebrandValues } from '../brand'
import { openModal } from '../modals'
import { groupPath } from '../peers/routes'

/** Anything shorter is the public name of a group. */
const INVITATION_LENGTH = 32

/** What a join link or the desktop program's address asks for. The person is asked before joining anything. */
export async function join(token: string, navigate: (path: string) => void): Promise<void> {
  if (token.length < INVITATION_LENGTH) {
    const found = (await Api.findPeers(token)).find(({ peerInfo }) => peerInfo.userName?.toLowerCase() === token.toLowerCase())
    if (!found) return openModal('info', { textId: 'modals.info.invalidLink' })
    const { peer } = found.peerInfo
    if (peer.type === 'user') return navigate(`/im/${peer.key}`)
    const group = Api.getGroup(peer.id) ?? (await Api.loadAndGetGroup(peer.id))
    if (group.isMember || group.type === 'channel') return navigate(groupPath(group))
  }
  openModal('confirm', { textID: 'modals.confirm.joinGroup', onConfirm: () => void joinInvited(token, navigate) })
}

async function joinInvited(token: string, navigate: (path: string) => void): Promise<void> {
  try {
    const { id } = await Api.joinGroupViaToken(token)
    navigate(groupPath(await Api.loadAndGetGroup(id)))
  } catch (error) {
    const tag = (error as Partial<JsError> | undefined)?.tag
    const known = tag === 'USER_ALREADY_JOINED' ? await invitedGroup(token) : null
    if (known) navigate(groupPath(known))
    else
      openModal('info', {
        textId: tag === 'USER_ALREADY_JOINED' || tag === 'INVALID_INVITE_TOKEN' ? `invite.errors.${tag}` : 'modals.info.invalidLink',
      })
  }
}

/** The group of an invitation that the user has followed before; null when the service doesn't tell. */
async function invitedGroup(token: string): Promise<JsGroup | null> {
  try {
    const invites = getWhitebrandValues().joinEndpoint.replace('/join', '/v1/groups/invites/')
    const answer = await fetch(invites + encodeURIComponent(token), { credentials: 'omit' })
    const { group } = (await answer.json()) as { group?: { id?: unknown } }
    return await Api.loadAndGetGroup(Number(group?.id))
  } catch (error) {
    console.warn('The invitation could not be looked up', error)
    return null
  }
}
