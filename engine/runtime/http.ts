/** The service answered with a status that is no success; 0 when there was no answer at all. */
export class HttpError extends Error {
  override readonly name = 'HttpError'
  constructor(
    readonly status: number,
    cause?: unknown,
  ) {
    super(`HTTP status ${status}`, { cause })
  }
}

/** Puts one block of a file where the service asked for it. */
export async function uploadBlock(http: typeof fetch, url: string, body: Uint8Array<ArrayBuffer>, signal?: AbortSignal): Promise<void> {
  const headers = { 'Content-Type': 'application/octet-stream' }
  const response = await http(url, { method: 'PUT', headers, body, ...(signal && { signal }) }).catch((failure: unknown) => {
    throw new HttpError(0, failure)
  })
  if (!response.ok) throw new HttpError(response.status)
}
