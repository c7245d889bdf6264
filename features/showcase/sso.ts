import { sha256 } from '@noble/hashes/sha2.js'
import { Api } from '../../api'
import type { BrandConfigs } from '../../app/frame/brand-configs'

const base64 = (bytes: Uint8Array): string => btoa(String.fromCharCode(...bytes))
const digest = (text: string): string => base64(sha256(new TextEncoder().encode(text)))

/** What proves to the brand's own service who is asking, without handing out the login itself. */
export function proofOf(authId: string, uid: string): { authCode: string; authorization: string } {
  const authCode = digest(authId)
  return { authCode, authorization: digest(authCode + uid) }
}

/** The address with the token added to whatever it asks for already. */
export function withToken(address: string, token: string): string {
  const url = new URL(address)
  url.searchParams.set('authentication', token)
  return url.href
}

/** Whether a token for this page may be asked for: whoever has it is taken for its owner. */
function isTrusted(address: string, service: string, hosts: unknown): boolean {
  const { protocol, host } = new URL(address)
  const trusted = [new URL(service).host, ...(Array.isArray(hosts) ? hosts.map(String) : [])]
  return /^https?:$/.test(protocol) && trusted.includes(host)
}

/** Signs in to a page that trusts the brand's service, and gives the address that opens it. Only for the hosts that the brand lists. */
export async function signedAddress(brand: BrandConfigs | null, address: string): Promise<string> {
  const service = brand?.sso_url
  if (typeof service !== 'string' || !service) throw new Error('sso url does not exist')
  if (!isTrusted(address, service, brand?.sso_hosts)) throw new Error(`The brand lists no sign-on for ${address}`)
  // Whoever listens on a plain line could make the same proof.
  if (!service.startsWith('https:') || !Api.isConnectionEncrypted()) throw new Error('There is no sign-on over a plain connection')
  const authId = Api.preferencesGetLong('auth_id')
  const uid = Api.getUid()
  if (!authId || authId === '0' || !uid) throw new Error('required data for the sso is incomplete')
  const { authCode, authorization } = proofOf(authId, String(uid))
  const answer = await fetch(service, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: authorization },
    body: JSON.stringify({ url: address, userId: uid, authCode }),
    referrerPolicy: 'no-referrer',
  })
  if (!answer.ok) throw new Error(`The sign-on service answers ${answer.status}`)
  const { token } = (await answer.json()) as { token?: unknown }
  if (typeof token !== 'string' || !token) throw new Error('The sign-on service gave no token')
  // The token is for the address that was pressed, whatever the answer names.
  return withToken(address, token)
}
