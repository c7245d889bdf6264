import { HttpError } from '../http'
import type { Surroundings } from '../surroundings'
import { type ConnectionEndpoints, parseEndpointUrl, type TrustedKey } from './endpoints'
import type { OpenSocket } from './socket'

/** What everything that connects shares. */
export interface Network {
  readonly surroundings: Surroundings
  readonly openSocket: OpenSocket
  /** GET; comes to the text of a successful answer and fails with the status of any other, 0 when there was none. */
  readonly fetchText: (url: string) => Promise<string>
  /** Where the list of endpoints is fetched from when there is none. */
  readonly gateways: readonly string[]
  readonly endpoints: ConnectionEndpoints
  /** Server keys in the order in which they are trusted. None: whatever key the server shows is taken. */
  readonly trustedKeys: readonly TrustedKey[]
  readonly reconnect: { readonly minMs: number; readonly maxMs: number; readonly maxFailures: number }
  /** Whether it may connect now. Stays true while the window is hidden: notifications are for people who look elsewhere. */
  readonly mayConnect: () => boolean
  /** The gateway refuses this client, or does so no longer. */
  readonly onRefused: (refused: boolean) => void
  /** Logs every message on its way. */
  readonly verbose: boolean
}

/** Fills the endpoints from a gateway; each attempt asks the next one. Fails when there is none to connect to. */
export async function loadEndpoints(network: Network, attempt: number): Promise<void> {
  network.endpoints.loading()
  const gateway = network.gateways[attempt % network.gateways.length]
  if (gateway === undefined) throw new Error('No gateway is configured')
  let answer: string
  try {
    answer = await network.fetchText(gateway)
  } catch (failure) {
    if (failure instanceof HttpError && failure.status === 403) network.onRefused(true)
    throw failure
  }
  network.onRefused(false)
  const { webSocket } = JSON.parse(answer) as { webSocket?: unknown }
  if (!Array.isArray(webSocket) || !webSocket.every((url) => typeof url === 'string')) throw new Error('The gateway lists no endpoints')
  if (webSocket.length === 0) throw new Error('The gateway knows no endpoint at present')
  network.endpoints.loaded(webSocket.map(parseEndpointUrl))
}

export async function fetchText(url: string): Promise<string> {
  const response = await fetch(url, { signal: AbortSignal.timeout(30_000) }).catch((failure: unknown) => {
    throw new HttpError(0, failure)
  })
  if (!response.ok) throw new HttpError(response.status)
  return response.text()
}
