import { bytesToHex } from '@noble/hashes/utils.js'
import type { Surroundings } from './surroundings'

export type LocalFile = { readonly file: File; readonly address: string }

/** Files that the user has picked. The rest of the engine knows them by an address, as long as the program runs. */
export class LocalFiles {
  private readonly files = new Map<string, File>()

  constructor(private readonly random: Surroundings['random']) {}

  register(file: File): string {
    const address = `file://${bytesToHex(this.random(16))}`
    this.files.set(address, file)
    return address
  }

  /** A file that an earlier start knew by this address. */
  restore(address: string, file: File): void {
    this.files.set(address, file)
  }

  /** It has been uploaded, or never will be. Its bytes may lie in memory. */
  forget(address: string): void {
    this.files.delete(address)
  }

  lookup(address: string): LocalFile | null {
    const file = this.files.get(address)
    return file ? { file, address } : null
  }
}

/** Fails when the file cannot be read, or has become shorter since it was picked. */
export async function readBlock(file: Blob, offset: number, length: number): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = new Uint8Array(await file.slice(offset, offset + length).arrayBuffer())
  if (bytes.length !== length) throw new Error(`The file ends before ${offset + length} bytes`)
  return bytes
}
