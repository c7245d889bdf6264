import { peerFromKey, type UiPeer } from './peer'

// A conversation stands in the address as "/im/g12", or inside a network as "/im/n5/g12". Ids may be negative.

const segments = (path: string) => path.replace(/^.*#/, '').split(/[?]/)[0]!.split('/').filter(Boolean)

const idAfter = (path: string, prefix: string): string | null => {
  const [first, place] = segments(path)
  return first === 'im' ? (new RegExp(`^${prefix}(-?\\d+)$`).exec(place ?? '')?.[1] ?? null) : null
}

/** The id, as decimal text, of the network that the path lies in. */
export const routeNetworkId = (path: string): string | null => idAfter(path, 'n')
export const routeOrganId = (path: string): string | null => idAfter(path, 'o')
export const isNetworkRoute = (path: string): boolean => routeNetworkId(path) !== null
export const isOrganRoute = (path: string): boolean => routeOrganId(path) !== null

/** The conversation that the path opens. */
export function peerFromPath(path: string): UiPeer | null {
  const found = segments(path).find((segment) => /^[ug]-?\d+$/.test(segment))
  return peerFromKey(found)
}

/** One level above the open conversation: its network or organisation, the showcase, or the start. */
export function parentPath(path: string): string {
  const [, place, inside] = segments(path)
  if (place === 'showcase' && inside) return '/im/showcase'
  return place && /^[no]-?\d+$/.test(place) ? `/im/${place}` : '/im'
}

/** Where one goes once a conversation is no longer there; null where the path doesn't show it. */
export function pathWithout({ key, type, id }: UiPeer, path: string): string | null {
  const [, place] = segments(path)
  // A network or organisation goes with all that was open in it.
  if (type === 'group' && (place === `n${id}` || place === `o${id}`)) return '/im'
  return segments(path).includes(key) ? parentPath(path) : null
}

/** Where a group opens, by its type. */
export function groupPath({ id, type }: { id: number; type?: string }): string {
  return `/im/${type === 'network' ? 'n' : type === 'organ' ? 'o' : 'g'}${id}`
}
