/** What a connection needs of a socket. One message is one frame. */
export interface ByteSocket {
  send(bytes: Uint8Array): void
  close(): void
}

/** What a socket tells its connection. `closed` also stands for every failure. */
export interface SocketEvents {
  opened(): void
  received(bytes: Uint8Array): void
  closed(): void
}

/** Opens a socket to an address such as ws://host:port/. May throw when the address cannot be opened at all. */
export type OpenSocket = (address: string, events: SocketEvents) => ByteSocket
