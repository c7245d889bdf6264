import { Api } from '../../../api'
import { parseJson } from '../../../api/exact-json'
import { mustBeOnline } from '../../../app/account/online'
import { isGroupPeer, type UiPeer } from '../../../app/peers/peer'

const USER_AVATAR_CHANGED = 16
const GROUP_AVATAR_CHANGED = 2610

/** A picture of 640 by 640 px takes seconds; once the connection is lost nothing answers. */
const CHANGED_WITHIN = 45_000

/** Sends a new picture of the own user or of a group. Resolves once it is theirs. */
export async function changeAvatar(peer: UiPeer, picture: Blob): Promise<void> {
  mustBeOnline()
  const isGroup = isGroupPeer(peer)
  return new Promise((resolve, reject) => {
    const end = (settle: () => void) => {
      clearTimeout(timer)
      binding.unbind()
      settle()
    }
    const binding = Api.bindUpdateProcessor((json) => {
      if (!json.includes(`"headerKey":${isGroup ? GROUP_AVATAR_CHANGED : USER_AVATAR_CHANGED}`)) return
      const { uid, groupId } = parseJson(json) as { uid?: number; groupId?: number }
      // Other people change their pictures, too.
      if ((isGroup ? groupId : uid) === peer.id) end(resolve)
    })
    const timer = setTimeout(() => end(() => reject(new Error('The new picture did not arrive'))), CHANGED_WITHIN)
    const code = isGroup ? Api.changeGroupAvatar(peer.id, picture) : Api.changeMyAvatar(picture)
    if (code !== 0) end(() => reject(new Error('The picture is larger than allowed')))
  })
}
