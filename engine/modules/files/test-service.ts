import { CommitFileUpload, FileLocation, GetFileUploadPartUrl, GetFileUploadUrl } from '../../schema'
import type { Call } from '../../schema/codec'
import type { Way } from './upload'

/** A service that takes blocks and only counts them, for files too large to keep. */
export class CountingService implements Way {
  bytes = 0
  /** Of blocks that were read and haven't arrived yet. */
  held = 0
  mostHeld = 0

  request<A>(call: Call<A>): Promise<A> {
    const answers: Record<string, unknown> = {
      GetFileUploadUrl: GetFileUploadUrl.answer({ url: '', uploadKey: Uint8Array.of(1) }),
      GetFileUploadPartUrl: GetFileUploadPartUrl.answer({ url: 'http://service/part' }),
      CommitFileUpload: CommitFileUpload.answer({ fileLocation: FileLocation({ fileId: 1n, accessHash: 1n }) }),
    }
    return Promise.resolve(answers[call.$] as A) // the answer that belongs to this request
  }
  fetch: typeof fetch = async (_url, options) => {
    const block = options!.body as Uint8Array
    await new Promise(setImmediate)
    this.bytes += block.length
    this.held -= block.length
    return new Response(null, { status: 204 })
  }
  after(): void {}
  log(): void {}

  /** A file of any size whose bytes come into being when they are read. */
  file(size: number): File {
    const slice = (from: number, to: number) => ({
      arrayBuffer: async () => {
        this.held += to - from
        this.mostHeld = Math.max(this.mostHeld, this.held)
        return new ArrayBuffer(to - from)
      },
    })
    return { size, slice } as unknown as File
  }
}
