import { lookup } from 'node:dns'
import * as http from 'node:http'
import * as https from 'node:https'
import { BlockList, isIP, type LookupFunction } from 'node:net'
import { isFromPage } from './visitors'

const PATH = '/openapi/v1/client/urlHeaders'
const LONGEST = 4000
const SECRET = /cookie|authoriz|authenticat|api-key|(auth|access|csrf|xsrf)-token/i

/**
 * Tells the headers of an address: a page may not read those of other servers, and forms find the version of a published list
 * there. Nothing but headers comes back, and of the own network only what `innerHosts` names: its devices take orders from anybody
 * inside.
 */
export function serveUrlHeaders(
  request: http.IncomingMessage,
  response: http.ServerResponse,
  page: string | undefined,
  innerHosts: readonly string[] = [],
): boolean {
  if (request.url !== PATH) return false
  if (!isFromPage(request, page)) {
    response.writeHead(403).end()
    return true
  }
  response.setHeader('Access-Control-Allow-Origin', request.headers.origin ?? '*')
  response.setHeader('Access-Control-Allow-Headers', 'Content-Type')
  if (request.method === 'OPTIONS') response.writeHead(204).end()
  else
    headersFor(request, innerHosts).then(
      (headers) => response.setHeader('Content-Type', 'application/json').end(JSON.stringify(headers)),
      (error) => {
        console.warn('The headers of an address could not be read:', error)
        response.writeHead(502).end()
      },
    )
  return true
}

async function headersFor(request: http.IncomingMessage, innerHosts: readonly string[]): Promise<http.IncomingHttpHeaders> {
  let body = ''
  for await (const chunk of request as AsyncIterable<Buffer>) {
    body += chunk.toString()
    if (body.length > LONGEST) throw new Error('The question is too long')
  }
  const url = new URL(String((JSON.parse(body) as { url?: unknown } | null)?.url))
  if (!/^https?:$/.test(url.protocol)) throw new Error('This is no web address')
  const headers = await askFor(url, innerHosts.includes(url.hostname))
  return Object.fromEntries(Object.entries(headers).filter(([name]) => !SECRET.test(name)))
}

const askFor = (url: URL, isInner: boolean): Promise<http.IncomingHttpHeaders> =>
  new Promise((resolve, reject) => {
    const host = url.hostname.replace(/^\[|\]$/g, '')
    if (!isInner && isIP(host) && isPrivate(host)) throw new Error(`${host} is in the own network`)
    const options = { method: 'HEAD', signal: AbortSignal.timeout(10_000), ...(!isInner && { lookup: lookupOutside }) }
    const asked = (url.protocol === 'https:' ? https : http).request(url, options, (answer) => {
      answer.resume()
      resolve(answer.headers)
    })
    asked.on('error', reject).end()
  })

/** Looks at the very addresses that are connected to: a name may lead elsewhere the next time. */
const lookupOutside: LookupFunction = (host, options, callback) =>
  lookup(host, { ...options, all: true }, (error, found) => {
    const inside = found?.find(({ address }) => isPrivate(address))
    if (error || inside) callback(error ?? new Error(`${host} is in the own network`), '')
    else if (options.all) callback(null, found)
    else callback(null, found[0]!.address, found[0]!.family)
  })

const inner = new BlockList()
for (const range of '0.0.0.0/8 10.0.0.0/8 100.64.0.0/10 127.0.0.0/8 169.254.0.0/16 172.16.0.0/12 192.0.0.0/24 192.168.0.0/16 198.18.0.0/15 224.0.0.0/3'.split(
  ' ',
)) {
  const [net, prefix] = range.split('/')
  inner.addSubnet(net!, Number(prefix), 'ipv4')
}
// What the Internet gives out begins with 2 or 3. The rest is local, or holds an older address inside.
const outer = new BlockList()
outer.addSubnet('2000::', 3, 'ipv6')

const isPrivate = (address: string): boolean => (isIP(address) === 4 ? inner.check(address) : !outer.check(address, 'ipv6'))
