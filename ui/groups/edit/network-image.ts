/*
 * Keeps the header picture of a network as JSON text in a setting of the group. Reading parses the
 * file reference and asks the API for an address; writing uploads a file and stores the result
 * under the same key. The stored text is also part of the query key, so a changed setting leads to
 * a new lookup.
 */
import { useQuery } from '@tanstack/react-query'
import { Api, type JsGroup } from '../../../api'
import { parseJson } from '../../../api/exact-json'
import { upload } from '../../../app/chat/upload'
import { changeSetting, setting } from '../../../app/peers/group'
import { groupPeer } from '../../../app/peers/peer'

const KEY = 'meta-network-image-file-id'

/** The address of a network's header picture; null without one. */
async function networkImage(group: JsGroup): Promise<string | null> {
  const stored = setting(group, KEY)
  if (!stored) return null
  try {
    const { fileId, accessHash } = parseJson(stored) as { fileId?: string | number; accessHash?: string | number }
    return await Api.getFileUrl(String(fileId ?? ''), String(accessHash ?? ''))
  } catch (error) {
    console.warn('The picture of a network is unreadable', error)
    return null
  }
}

export const useNetworkImage = (group: JsGroup): string | null =>
  useQuery({
    queryKey: ['networkImage', group.id, setting(group, KEY) ?? ''],
    queryFn: () => networkImage(group),
    enabled: setting(group, KEY) !== undefined,
  }).data ?? null

/** Sends a new header picture, or takes the old one away. */
export async function changeNetworkImage(gid: number, file: File | null): Promise<void> {
  // For null the && yields null itself, so nothing is uploaded and the setting is given null.
  await changeSetting(gid, KEY, file && JSON.stringify(await upload(groupPeer(gid), file).done))
}
