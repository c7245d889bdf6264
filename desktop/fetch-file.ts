import { createHash } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { rm } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'

const MOST_REDIRECTS = 10

export interface FetchOptions {
  signal?: AbortSignal
  /** 0 to 1; only while the length is known. */
  onProgress?(progress: number): void
  /** Which addresses may be asked, also after being sent on. */
  isAllowed(url: URL): boolean
}

async function request(address: string, { isAllowed, signal }: FetchOptions): Promise<Response> {
  let url = new URL(address)
  for (let step = 0; step <= MOST_REDIRECTS; step++) {
    if (!isAllowed(url)) throw new Error(`Nothing is downloaded from ${url.protocol}//${url.host}`)
    // Uncompressed, so that the length tells how far it is.
    const response = await fetch(url, { redirect: 'manual', headers: { 'Accept-Encoding': 'identity' }, ...(signal && { signal }) })
    const next = response.status >= 300 && response.status < 400 && response.headers.get('location')
    if (!next) return response
    await response.body?.cancel()
    url = new URL(next, url)
  }
  throw new Error('The address leads in a circle')
}

/** Puts what stands at an address into a file. When it can't be had whole, nothing is left of it. */
export async function fetchFile(address: string, file: string, options: FetchOptions): Promise<void> {
  const response = await request(address, options)
  if (!response.ok || !response.body) throw new Error(`The service answered ${response.status}`)
  const length = response.headers.has('content-encoding') ? 0 : Number(response.headers.get('content-length'))
  let received = 0
  try {
    await pipeline(
      Readable.fromWeb(response.body as import('node:stream/web').ReadableStream),
      async function* (chunks: AsyncIterable<Uint8Array>) {
        for await (const chunk of chunks) {
          received += chunk.length
          if (length > 0) options.onProgress?.(Math.min(1, received / length))
          yield chunk
        }
      },
      createWriteStream(file),
    )
    if (length > 0 && received !== length) throw new Error(`Only ${received} of ${length} bytes arrived`)
  } catch (error) {
    await rm(file, { force: true })
    throw error
  }
}

export async function digestFile(file: string, algorithm: 'md5' | 'sha256'): Promise<string> {
  const hash = createHash(algorithm)
  for await (const chunk of createReadStream(file)) hash.update(chunk as Buffer)
  return hash.digest('hex')
}
