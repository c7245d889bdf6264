import { readBlock } from '../../runtime/files'
import { HttpError, uploadBlock } from '../../runtime/http'
import { RpcException } from '../../runtime/net/broker'
import type { FileLocation } from '../../schema'
import { CommitFileUpload, GetFileUploadPartUrl, GetFileUploadUrl } from '../../schema'
import type { Call } from '../../schema/codec'
import { checkedUrl } from './file-url-loader'

export const BLOCK = 131_072
const AT_ONCE = 4
const TRY_AGAIN_MS = 15_000

/** What an upload needs of the world. */
export interface Way {
  request<A>(call: Call<A>, signal: AbortSignal): Promise<A>
  readonly fetch: typeof fetch
  after(ms: number, run: () => void): void
  log(text: string): void
}

/**
 * Carries a file to the service, a few blocks at a time; no more than those are in memory. A block that doesn't get through is sent
 * again until it does, so a lost connection costs only what was under way. Whatever the service refuses ends the upload.
 */
export async function uploadFile(
  way: Way,
  file: Blob,
  fileName: string,
  signal: AbortSignal,
  onProgress: (progress: number) => void,
): Promise<FileLocation> {
  const count = Math.ceil(file.size / BLOCK)
  // Ends the other blocks when one has failed for good.
  const failed = new AbortController()
  const ended = AbortSignal.any([signal, failed.signal])
  const insist = <T>(what: string, step: () => Promise<T>) => untilDone(way, ended, what, step)

  way.log(`Starting uploading ${count} blocks`)
  const { uploadKey } = await insist('Upload config', () => way.request(GetFileUploadUrl({ expectedSize: file.size }), ended))
  let next = 0
  let done = 0
  const sendBlocks = async () => {
    while (next < count && !ended.aborted) {
      const block = next++
      const bytes = await readBlock(file, block * BLOCK, Math.min(BLOCK, file.size - block * BLOCK))
      way.log(`Block #${block} read`)
      // A new address for each attempt: the old one may have run out. The last block is announced in full length too.
      await insist(`Block #${block}`, async () => {
        const { url } = await way.request(GetFileUploadPartUrl({ partNumber: block, partSize: BLOCK, uploadKey }), ended)
        await uploadBlock(way.fetch, checkedUrl(url), bytes, ended)
      })
      way.log(`Block #${block} uploaded`)
      onProgress(++done / count)
    }
  }
  try {
    await Promise.all(Array.from({ length: Math.min(AT_ONCE, count) }, sendBlocks))
  } catch (failure) {
    failed.abort()
    throw failure
  }
  way.log('Completing...')
  const { fileLocation } = await insist('Upload end', () => way.request(CommitFileUpload({ uploadKey, fileName }), ended))
  return fileLocation
}

async function untilDone<T>(way: Way, ended: AbortSignal, what: string, step: () => Promise<T>): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await step()
    } catch (failure) {
      if (ended.aborted || !mayPass(failure)) throw failure
      way.log(`${what}: ${(failure as Error).message}, trying again in 15 sec, attempt #${attempt}`)
      await new Promise<void>((resolve) => way.after(TRY_AGAIN_MS, resolve))
      ended.throwIfAborted()
    }
  }
}

/** Whether the same thing may succeed later: no answer, or a service in trouble. */
function mayPass(failure: unknown): boolean {
  if (failure instanceof HttpError) return failure.status === 0 || failure.status >= 500
  return failure instanceof RpcException && (failure.code >= 500 || failure.canTryAgain)
}
