import { getWhitebrandValues } from '../../../app/brand'

const hostOf = (address: string): string | null => {
  try {
    return new URL(address).host
  } catch {
    return null
  }
}

/** Where a written address leads: a page of the web, or for an invitation a place inside the app, which begins with "#". */
export function rewriteLinkAddress(written: string, joinEndpoint = getWhitebrandValues().joinEndpoint): string {
  const invitations = joinEndpoint.replace(/\/join$/, '/v1/join').replace(/^https?:\/\//, '')
  const found = invitations ? written.indexOf(invitations) : -1
  if (found >= 0 && /^(?:https?:)?(?:\/\/)?$/.test(written.slice(0, found)))
    return `#/join/${written.slice(found + invitations.length).replace(/^\//, '')}`
  if (/^[a-z][a-z\d+.-]*:\/\//i.test(written)) return written
  return written.startsWith('//') ? `http:${written}` : `http://${written}`
}

/** Pages of the app itself open in place, all others in a window of their own. */
export const opensHere = (target: string): boolean => {
  const host = hostOf(target)
  return target.startsWith('#') || (host !== null && (host === location.host || host === hostOf(getWhitebrandValues().joinEndpoint)))
}
