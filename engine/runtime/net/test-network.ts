// For tests: a network that leads to a gateway in the same process, and what tests of the connection do to it.
import type { Surroundings } from '../surroundings'
import type { BrokerEvents, KeyStorage } from './broker'
import { ConnectionEndpoints, parseEndpointUrl, trustedKey } from './endpoints'
import type { AuthKey } from './manager'
import type { Network } from './network'
import type { OpenSocket } from './socket'

/** Give it the transport of a gateway; nothing then waits for real time. */
export function testNetwork(
  gateway: { openSocket: OpenSocket; publicKey: string },
  surroundings: Surroundings,
  others: Partial<Network> = {},
): Network {
  return {
    surroundings,
    openSocket: gateway.openSocket,
    fetchText: async () => '{"webSocket":["ws://gateway"]}',
    gateways: ['http://gateway'],
    endpoints: new ConnectionEndpoints([parseEndpointUrl('ws://gateway')]),
    trustedKeys: [trustedKey(gateway.publicKey)],
    reconnect: { minMs: 100, maxMs: 15_000, maxFailures: 50 },
    mayConnect: () => true,
    onRefused: () => {},
    verbose: false,
    ...others,
  }
}

export function memoryKey(): KeyStorage & { key: AuthKey | null } {
  return {
    key: null,
    load() {
      return this.key
    },
    save(key) {
      this.key = key
    },
  }
}

export const noEvents: BrokerEvents = { connected() {}, update() {}, newSession() {}, authorisationLost() {}, keyForgotten() {} }

/** Every frame, either way, may change or be lost together with the connection: `onFrame` returns what arrives, or null to cut. */
export function disturbed(openSocket: OpenSocket, onFrame: (frame: Uint8Array, toServer: boolean) => Uint8Array | null): OpenSocket {
  return (address, events) => {
    const socket = openSocket(address, {
      ...events,
      received(bytes) {
        const arrived = onFrame(bytes, false)
        if (arrived) events.received(arrived)
        else socket.close()
      },
    })
    return {
      close: () => socket.close(),
      send(bytes) {
        const arrived = onFrame(bytes, true)
        if (arrived) socket.send(arrived)
        else socket.close()
      },
    }
  }
}
