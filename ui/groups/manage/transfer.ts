import { Api, type JsGroup } from '../../../api'
import { peerFromKey } from '../../../app/peers/peer'

/** Hands the group to a member, or puts it under a network or organisation. `key` names the peer, such as "u12" or "g5". */
export async function transfer({ id, parentId, accessInParent }: JsGroup, key: string): Promise<void> {
  const heir = peerFromKey(key)
  if (!heir) throw new Error(`"${key}" names nobody`)
  if (heir.type === 'group') return Api.editParentId(id, String(heir.id))
  // A group in somebody else's hands leaves the network around it.
  if (parentId) {
    if (accessInParent) await Api.editGroupAccessInParent(id, false)
    await Api.editParentId(id, null)
  }
  try {
    await Api.transferOwnerShip(id, heir.id)
  } catch (error) {
    // It still has its owner, so it belongs where it was.
    if (parentId) {
      await Api.editParentId(id, String(parentId))
      if (accessInParent) await Api.editGroupAccessInParent(id, true)
    }
    throw error
  }
}
