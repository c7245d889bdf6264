import type { JsGroup } from '../../api'
import { parseJson } from '../../api/exact-json'
import { changeSetting, setting } from '../../app/peers/group'

const ADDRESS = 'meta-webchannel-address'
/** With it the service signs what the page learns about its visitors. */
const SECRET = 'meta-webchannel-secret-key'

/**
 * Browsers show nothing else inside a page that came over a secure connection, but for what runs on the same machine. A page from the
 * program's own address would have all that belongs to the program.
 */
export function isPageAddress(text: string): boolean {
  if (!URL.canParse(text)) return false
  const { protocol, hostname, origin } = new URL(text)
  if (origin === globalThis.location?.origin) return false
  return protocol === 'https:' || (protocol === 'http:' && hostname === '127.0.0.1')
}

/** Exactly 32 characters, whichever. */
export const isSecretKey = (text: string): boolean => /^.{32}$/.test(text)

/** The page that a channel shows, as its administrators typed it; null while it has none. */
export function addressOf(group: JsGroup): string | null {
  const stored = setting(group, ADDRESS)
  if (!stored) return null
  try {
    const { url } = parseJson(stored) as { url?: unknown }
    return typeof url === 'string' && isPageAddress(url) ? url : null
  } catch (error) {
    console.warn('The address of a web channel is unreadable', error)
    return null
  }
}

export async function saveAddress(gid: number, url: string, secretKey: string): Promise<void> {
  // In one moment: a page that goes in between would leave the new address with the old key.
  await Promise.all([changeSetting(gid, ADDRESS, JSON.stringify({ url })), changeSetting(gid, SECRET, secretKey)])
}

/** What the program's own address says to the page goes along; the category belongs to the conversation list. */
export function addressWith(address: string, query: string): string {
  const url = new URL(address)
  for (const [key, value] of new URLSearchParams(query)) if (key !== 'category') url.searchParams.set(key, value)
  return url.href
}
