import { CodecException } from '../../schema/binary'
import { keyId } from '../crypto/server-key'

const schemes = {
  tcp: { port: 80, tls: false, socket: null },
  tls: { port: 443, tls: true, socket: null },
  ssl: { port: 443, tls: true, socket: null },
  ws: { port: 80, tls: false, socket: 'ws' },
  wss: { port: 443, tls: true, socket: 'wss' },
} as const

export interface ConnectionEndpoint {
  readonly host: string
  readonly port: number
  readonly tls: boolean
  /** What a web socket opens; none for plain TCP, which this client cannot speak. */
  readonly address: string | null
}

export class EndpointFormatException extends CodecException {
  override name = 'EndpointFormatException'
}

/** Reads scheme://host@hint:port/ where hint, port and the last slash may be missing. The hint names a key and has no effect. */
export function parseEndpointUrl(url: string): ConnectionEndpoint {
  const name = url.slice(0, Math.max(0, url.indexOf(':'))).toLowerCase()
  const scheme = Object.hasOwn(schemes, name) ? schemes[name as keyof typeof schemes] : undefined
  if (!scheme) throw new EndpointFormatException(`Unknown scheme type: ${name}`)
  const [place = '', portText = '0'] = url
    .slice(url.indexOf('://') + 3)
    .replace(/\/$/, '')
    .split(':')
  const host = place.split('@')[0]!
  const port = Number.parseInt(portText, 10)
  if (host === '' || Number.isNaN(port) || port > 65_535) throw new EndpointFormatException(`Not an endpoint: ${url}`)
  const used = port > 0 ? port : scheme.port
  return { host, port: used, tls: scheme.tls, address: scheme.socket && `${scheme.socket}://${host}:${used}/` }
}

/** A server key that this build trusts. */
export interface TrustedKey {
  readonly id: bigint
  readonly publicKey: Uint8Array
}

export function trustedKey(hex: string): TrustedKey {
  if (!/^[0-9a-f]{64}$/i.test(hex)) throw new Error(`Not a server key: ${hex}`)
  const publicKey = Uint8Array.from(hex.match(/../g)!, (pair) => Number.parseInt(pair, 16))
  return { id: keyId(publicKey), publicKey }
}

/** After so many failures in a row the service may have moved. */
const FAILURES_UNTIL_OLD = 10

/** The endpoints in use. Everyone who connects takes the next one, so that a dead one is left by itself. */
export class ConnectionEndpoints {
  private turn = 0
  private isFetched = false
  private failures = 0

  constructor(
    public list: readonly ConnectionEndpoint[],
    private readonly canOpen: (address: string) => boolean = () => true,
  ) {}

  /** Whether to ask a gateway before the next attempt. */
  get mustLoad(): boolean {
    return this.list.length === 0 || (this.isFetched && this.failures >= FAILURES_UNTIL_OLD)
  }

  /** A gateway is asked. Should it not answer, an old list has its turns again before the next question. */
  loading(): void {
    this.failures = 0
  }

  /** From a gateway. It doesn't take the place of a list that somebody set. */
  loaded(list: readonly ConnectionEndpoint[]): void {
    if (this.list.length > 0 && !this.isFetched) return
    this.list = list
    this.isFetched = true
  }

  set(list: readonly ConnectionEndpoint[]): void {
    this.list = list
    this.isFetched = false
  }

  /** How an attempt to connect ended. */
  tried(hasSucceeded: boolean): void {
    this.failures = hasSucceeded ? 0 : this.failures + 1
  }

  /** Whether the connections go over TLS. One that does is always taken first. */
  get isEncrypted(): boolean {
    return this.usable.some(({ tls }) => tls)
  }

  private get usable(): readonly ConnectionEndpoint[] {
    return this.list.filter(({ address }) => address !== null && this.canOpen(address))
  }

  nextEndpoint(): ConnectionEndpoint | null {
    const { usable } = this
    // A connection is encrypted by itself, but what goes over a plain socket can be recorded by anybody on the way.
    const candidates = usable.some(({ tls }) => tls) ? usable.filter(({ tls }) => tls) : usable
    if (candidates.length === 0) return null
    this.turn = (this.turn + 1) % candidates.length
    return candidates[this.turn]!
  }
}

export const sameEndpoints = (a: readonly ConnectionEndpoint[], b: readonly ConnectionEndpoint[]) => JSON.stringify(a) === JSON.stringify(b)
