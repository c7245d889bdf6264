import type { IncomingMessage } from 'node:http'

// Browsers let any web page ask a program on the same machine. What it may ask here is settled by where it comes from.

const HERE = new Set(['localhost', '127.0.0.1', '[::1]'])
/** Where the two forms of the desktop program have their page. */
const DESKTOP = new Set(['https://app.localhost', 'app://view'])

const urlOf = (address: string): URL | undefined => (URL.canParse(address) ? new URL(address) : undefined)

/** A foreign name that was made to lead to this machine is still a foreign name. */
export const namesThisMachine = ({ headers }: IncomingMessage): boolean =>
  HERE.has(urlOf(`http://${headers.host ?? '127.0.0.1'}`)?.hostname ?? '')

/** Programs name no origin. Where no page is given, any on this machine may come: tests serve theirs anywhere. */
export function isFromPage({ headers: { origin } }: IncomingMessage, page: string | undefined): boolean {
  if (origin === undefined || DESKTOP.has(origin)) return true
  const [from, own] = [urlOf(origin), page === undefined ? undefined : urlOf(page)]
  return from !== undefined && HERE.has(from.hostname) && (own === undefined || (from.port === own.port && from.protocol === own.protocol))
}
