/** One client session: it lives on through lost connections. */
export interface Session {
  readonly id: bigint
  /** Names the key that the client agreed with the gateway; a login belongs to it. */
  readonly authId: bigint
  /**
   * Sends an update box. Without a connection it waits for the next one, so push to closed sessions too,
   * all but what is worthless a moment later (typing, presence). What waits too long is dropped in one piece
   * and the client is told to load the difference.
   */
  push(header: number, body: Uint8Array): void
  readonly isOpen: boolean
}

/** Thrown by a request's handler to answer with an error. */
export class RpcFailure extends Error {
  override readonly name = 'RpcFailure'
  constructor(
    readonly code: number,
    readonly tag: string,
    readonly text = '',
    readonly canTryAgain = false,
  ) {
    super(`${code} ${tag}${text && `: ${text}`}`)
  }
}
