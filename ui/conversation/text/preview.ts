import { LONGEST_SHOWN_TEXT } from '../../../api/limits'
import { getWhitebrandValues } from '../../../app/brand'
import { findEntities } from './entities'

export interface Preview {
  title: string
  description: string
}

const PATIENCE = 5000
const MOST_BYTES = 256 * 1024
const LONGEST = 255

/** A page that anybody could open: nothing on this machine or in its network. */
function isPublic(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, hostname, port } = new URL(address)
  // However a number is written, the parser makes it four plain ones.
  const isNumeric = /^[\d.]+$/.test(hostname) || hostname.startsWith('[')
  const isLocal = !hostname.includes('.') || /\.(?:localhost|local|lan|home|internal|intranet|arpa)\.?$/.test(hostname)
  return protocol === 'https:' && port === '' && !isNumeric && !isLocal
}

/** Phones begin a message with a large letter. */
const SECURE = /^https:\/\//i

/** Without its scheme only an address of the public internet is one. */
const endsPublicly = (address: string): boolean => findEntities(address.replace(SECURE, ''))[0]?.offset === 0

/** The page that a text's preview is about: its first address, if that is a secure one. */
export function previewedAddress(text: string, joinEndpoint = getWhitebrandValues().joinEndpoint): string | null {
  if (!/https/i.test(text) || text.length > LONGEST_SHOWN_TEXT) return null
  const first = findEntities(text).find(({ type }) => type === 'url')?.url
  return first && SECURE.test(first) && !first.startsWith(joinEndpoint) && isPublic(first) && endsPublicly(first) ? first : null
}

const asked = new Map<string, Promise<Preview | null>>()

/** Title and description of a page; null without any. A page is asked once a run, and doesn't learn who asks. */
export function loadPreview(address: string): Promise<Preview | null> {
  let answer = asked.get(address)
  if (!answer) {
    answer = readPage(address).catch(() => null) // most pages don't let themselves be read from here
    asked.set(address, answer)
  }
  return answer
}

async function readPage(address: string): Promise<Preview | null> {
  const signal = AbortSignal.timeout(PATIENCE)
  const ask = (method: string) => fetch(address, { method, signal, credentials: 'omit', referrerPolicy: 'no-referrer' })
  const isPage = ({ ok, headers, url }: Response) =>
    ok && isPublic(url || address) && (headers.get('content-type') ?? '').toLowerCase().includes('text/html')
  if (!isPage(await ask('HEAD'))) return null
  const page = await ask('GET')
  return isPage(page) ? describePage(await readStart(page)) : null
}

/** What a page says about itself stands at its beginning. */
async function readStart(page: Response): Promise<string> {
  const reader = page.body!.getReader()
  const decoder = new TextDecoder()
  let text = ''
  for (let size = 0; size < MOST_BYTES; ) {
    const { done, value } = await reader.read()
    if (done) return text
    size += value.length
    text += decoder.decode(value, { stream: true })
  }
  void reader.cancel()
  return text
}

export function describePage(html: string): Preview | null {
  // Nothing of such a document is loaded or run.
  const page = new DOMParser().parseFromString(html, 'text/html')
  const meta = (...names: string[]) =>
    names.map((name) => page.querySelector(`meta[property="${name}"], meta[name="${name}"]`)?.getAttribute('content')?.trim()).find(Boolean)
  const title = meta('og:title', 'twitter:title') ?? page.title.trim()
  const description = meta('og:description', 'description', 'twitter:description') ?? ''
  if (!title && !description) return null
  return { title: shortened(title), description: shortened(description) }
}

const shortened = (text: string): string => (text.length > LONGEST ? `${text.slice(0, LONGEST)}...` : text)
