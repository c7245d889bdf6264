import type { IncomingMessage, ServerResponse } from 'node:http'

const PATH = '/openapi/v1/client/urlHeaders'
const LONGEST = 4000

/**
 * Tells the headers of an address: a page may not read those of other servers, and forms find the version of a published list
 * there. Nothing but headers comes back.
 */
export function serveUrlHeaders(request: IncomingMessage, response: ServerResponse): boolean {
  if (request.url !== PATH) return false
  response.setHeader('Access-Control-Allow-Origin', '*')
  response.setHeader('Access-Control-Allow-Headers', 'Content-Type')
  if (request.method === 'OPTIONS') response.writeHead(204).end()
  else
    headersFor(request).then(
      (headers) => response.setHeader('Content-Type', 'application/json').end(JSON.stringify(headers)),
      (error) => {
        console.warn('The headers of an address could not be read:', error)
        response.writeHead(502).end()
      },
    )
  return true
}

async function headersFor(request: IncomingMessage): Promise<Record<string, string>> {
  let body = ''
  for await (const chunk of request as AsyncIterable<Buffer>) {
    body += chunk.toString()
    if (body.length > LONGEST) throw new Error('The question is too long')
  }
  const url = new URL(String((JSON.parse(body) as { url?: unknown } | null)?.url))
  if (!/^https?:$/.test(url.protocol)) throw new Error('This is no web address')
  const { headers } = await fetch(url, { method: 'HEAD', redirect: 'manual', signal: AbortSignal.timeout(10_000) })
  return Object.fromEntries(headers)
}
