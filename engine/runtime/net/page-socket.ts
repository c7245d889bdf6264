import type { OpenSocket } from './socket'

/** The browser's web socket. */
export const openPageSocket: OpenSocket = (address, events) => {
  const socket = new WebSocket(address)
  socket.binaryType = 'arraybuffer'
  socket.onopen = () => events.opened()
  socket.onmessage = ({ data }) => {
    if (data instanceof ArrayBuffer) events.received(new Uint8Array(data))
  }
  socket.onclose = socket.onerror = () => events.closed()
  return {
    send: (bytes) => {
      // What is sent after the end has no receiver; everything that matters is sent again on the next connection.
      if (socket.readyState === WebSocket.OPEN) socket.send(bytes as Uint8Array<ArrayBuffer>)
    },
    close: () => socket.close(),
  }
}

/** A page that came over TLS may open plain sockets to its own machine only. */
export const canOpenFromPage = (address: string): boolean =>
  location.protocol !== 'https:' || address.startsWith('wss:') || /^ws:\/\/(localhost|127\.0\.0\.1)[:/]/.test(address)
