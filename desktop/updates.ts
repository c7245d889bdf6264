import { existsSync, readFileSync } from 'node:fs'
import { mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import type { Send } from './downloads'
import { digestFile, fetchFile } from './fetch-file'
import { safeName } from './file-name'
import { isNewer, isVouchedFor } from './signed-updates'

/** As often is a damaged update fetched before the next hourly check has its turn. */
const MOST_TRIES = 3

interface Offer {
  version: string
  downloadUrl: string
  force: boolean
  sha256: string
  signature: string
}

/** What a program knows of its maker, and of itself. */
export interface Maker {
  /** 64 hexadecimal digits. */
  key: string
  running: string
}

/** The update that was downloaded and checked: the only program that the host ever starts. */
interface Checked {
  version: string
  path: string
  digest: string
  /** The manifest it came with, to fetch it again should the file be lost. */
  json: string
}

function readOffer(json: string): Offer {
  const { version, downloadUrl, force, sha256, signature } = JSON.parse(json) as Partial<Record<keyof Offer, unknown>>
  if (typeof version !== 'string' || typeof downloadUrl !== 'string') throw new Error('The manifest names no version or no file')
  return { version, downloadUrl, force: force === true, sha256: `${sha256}`, signature: `${signature}` }
}

const fileOf = (downloadUrl: string): string => safeName(decodeURIComponent(new URL(updateAddress(downloadUrl)).pathname))

/** Whoever writes into the page, or into the place where updates lie, must not choose what runs here. */
function checkOffer({ version, downloadUrl, sha256, signature }: Offer, maker: Maker): void {
  if (!isVouchedFor({ version, file: fileOf(downloadUrl), sha256 }, signature, maker.key))
    throw new Error(`The maker doesn't vouch for version ${version}`)
  if (!isNewer(version, maker.running)) throw new Error(`Version ${version} is not newer than ${maker.running}`)
}

/** "setup.exe" has its update in "setup-update.exe". */
export function updateAddress(downloadUrl: string): string {
  const url = new URL(downloadUrl)
  const dot = url.pathname.lastIndexOf('.')
  url.pathname =
    dot > url.pathname.lastIndexOf('/') ? `${url.pathname.slice(0, dot)}-update${url.pathname.slice(dot)}` : `${url.pathname}-update`
  return url.href
}

/** A program to run, and the digest that vouches for it, come over a connection that nobody can write into. */
const isAllowed = ({ protocol, hostname }: URL) =>
  protocol === 'https:' || (protocol === 'http:' && ['127.0.0.1', 'localhost', '[::1]'].includes(hostname))

/** Fetches new versions, checks them, and starts the installer. */
export class Updates {
  private turn: Promise<void> = Promise.resolve()
  private loading: string | null = null
  private tries = 0

  constructor(
    private readonly folder: string,
    private readonly record: string,
    private readonly send: Send,
    /** Without one the digest beside the file vouches for it. */
    private readonly maker?: Maker,
  ) {}

  private async inTurn(work: () => Promise<void>): Promise<void> {
    const turn = this.turn.then(work)
    this.turn = turn.catch(() => {})
    return turn
  }

  private checked(): Checked | undefined {
    if (!existsSync(this.record)) return undefined
    try {
      return JSON.parse(readFileSync(this.record, 'utf8')) as Checked
    } catch (error) {
      console.warn('The record of the update cannot be read:', error)
      return undefined
    }
  }

  /** One at a time; an offer that is being fetched isn't fetched twice. */
  async download(json: string): Promise<void> {
    const offer = readOffer(json)
    if (this.maker) checkOffer(offer, this.maker)
    if (this.loading === offer.version) return
    this.loading = offer.version
    return this.inTurn(async () => {
      try {
        await this.fetch(offer, json)
      } finally {
        this.loading = null
      }
    })
  }

  private async fetch({ version, downloadUrl, force, sha256 }: Offer, json: string): Promise<void> {
    const address = updateAddress(downloadUrl)
    const file = path.join(this.folder, fileOf(downloadUrl))
    const part = `${file}.part`
    await mkdir(this.folder, { recursive: true })
    await fetchFile(address, part, { isAllowed })
    const digest = await digestFile(part, 'sha256')
    if (!(this.maker ? digest === sha256 : await this.hasSum(address, file, part))) {
      await rm(part, { force: true })
      this.tries++
      console.warn(`Version ${version} arrived damaged (${this.tries})`)
      if (this.tries < MOST_TRIES) this.send('download update retry', undefined)
      else this.tries = 0
      return
    }
    this.tries = 0
    await rename(part, file)
    await mkdir(path.dirname(this.record), { recursive: true })
    await writeFile(this.record, JSON.stringify({ version, path: file, digest, json } satisfies Checked))
    this.send('download update finish', { version, path: file, force })
  }

  /** Whether it is what the text beside it says. */
  private async hasSum(address: string, file: string, part: string): Promise<boolean> {
    const sums = new URL(address)
    sums.pathname += '.md5'
    await fetchFile(sums.href, `${file}.md5`, { isAllowed })
    return readFileSync(`${file}.md5`, 'utf8').slice(0, 32) === (await digestFile(part, 'md5'))
  }

  isReady(file: string): boolean {
    return this.checked()?.path === file && existsSync(file)
  }

  /**
   * The installer to start, looked at once more: a good while may lie between its download and this.
   * Undefined when it isn't what it was; it is fetched again then.
   */
  async installer(): Promise<string | undefined> {
    const checked = this.checked()
    // It may have come before this program did.
    if (checked && this.maker) checkOffer(readOffer(checked.json), this.maker)
    const digest = checked && (await digestFile(checked.path, 'sha256').catch(() => undefined))
    if (checked && digest === checked.digest) return checked.path
    if (checked) void this.download(checked.json).catch((error) => console.error('The update could not be fetched again:', error))
    return undefined
  }

  empty(): Promise<void> {
    return this.inTurn(async () => {
      await rm(this.record, { force: true })
      if (!existsSync(this.folder)) return
      for (const name of await readdir(this.folder)) await rm(path.join(this.folder, name), { recursive: true, force: true })
    })
  }
}
