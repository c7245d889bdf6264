/*
 * Keeps uploaded files as plain files on disk, with a row for each in the store, and hands out
 * signed addresses to write and read them. An upload begins with a row and an empty file, takes
 * its blocks by PUT in whatever order they come, and becomes readable when finish marks it ready.
 * Both directions enter through serve, which checks signature, login and expiry before it looks
 * for the file. The parts table remembers which blocks have arrived until the upload is finished.
 */
import { createHmac, timingSafeEqual } from 'node:crypto'
import {
  closeSync,
  createReadStream,
  existsSync,
  fsyncSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { open } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { FileLocation } from '../engine/schema/structs'
import { randomLong, randomToken } from './service'
import type { Store } from './store'

/**
 * The size of each part but the last, which may be shorter. A file of 300000 bytes has three: two
 * of 131072 and one of 37856.
 */
export const BLOCK = 131_072
/** So many blocks are brought to the disk together, so that little is left to do at the end, when everybody waits. */
const SYNC_EVERY = 256
/** In seconds. What was deleted can be opened by whoever kept its address for no longer. */
const URL_LASTS = 3600

export interface FileRow {
  /**
   * Ids and hashes may come back as number or bigint, so they are turned into text or BigInt
   * before they go out.
   */
  id: number | bigint
  hash: number | bigint
  owner: number
  name: string
  size: number
  is_ready: number
}

/** What a browser may show in place. All else is saved: a page of somebody's making must not run under this address. */
const SHOWN: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  gif: 'image/gif',
  webp: 'image/webp',
  mp4: 'video/mp4',
  webm: 'video/webm',
  ogv: 'video/ogg',
  mp3: 'audio/mpeg',
  m4a: 'audio/mp4',
  ogg: 'audio/ogg',
  oga: 'audio/ogg',
  opus: 'audio/ogg',
  wav: 'audio/wav',
}

/** The files of all chats: their bytes in a folder, under addresses that are signed and expire. */
export class FileBox {
  private readonly folder: string
  private readonly isTemporary: boolean
  private readonly secret: string

  constructor(
    private readonly store: Store,
    folder: string | undefined,
    private readonly now: () => number,
    private readonly address: () => string,
  ) {
    // Without a folder the files live in a new temporary one, which close removes.
    this.isTemporary = folder === undefined
    this.folder = folder === undefined ? mkdtempSync(path.join(tmpdir(), 'gateway-')) : path.join(folder, 'files')
    mkdirSync(this.folder, { recursive: true })
    // Does nothing when a secret is already there, so addresses given out before a restart keep
    // their signatures.
    store.run("INSERT OR IGNORE INTO meta (key, value) VALUES ('file secret', ?)", randomToken(32))
    this.secret = store.get<{ value: string }>("SELECT value FROM meta WHERE key = 'file secret'")!.value
  }

  close(): void {
    if (this.isTemporary) rmSync(this.folder, { recursive: true, force: true })
  }

  private pathOf(id: number | bigint): string {
    // Named by id and not by what the user called it, so a name has no say in where the bytes go.
    return path.join(this.folder, `${id}`)
  }

  find(id: bigint, hash: bigint): FileRow | undefined {
    // The hash has to match as well: knowing an id alone opens nothing. Unfinished uploads aren't
    // found.
    return this.store.get<FileRow>('SELECT * FROM files WHERE id = ? AND hash = ? AND is_ready = 1', id, hash)
  }

  /** A file that is there at once. */
  add(owner: number, name: string, bytes: Uint8Array): FileLocation {
    const [id, hash] = [randomLong(), randomLong()]
    // The bytes are flushed to disk before the row is written, so no row speaks of a file that
    // isn't there yet.
    writeFileSync(this.pathOf(id), bytes, { flush: true })
    this.store.run(
      'INSERT INTO files (id, hash, owner, name, size, is_ready) VALUES (?, ?, ?, ?, ?, 1)',
      id,
      hash,
      owner,
      name,
      bytes.length,
    )
    return FileLocation({ fileId: id, accessHash: hash })
  }

  // ---- Upload: a key, one address a block, and the end -------------------------------------------------------------

  begin(owner: number, size: number): Uint8Array {
    const [id, hash] = [randomLong(), randomLong()]
    this.store.run('INSERT INTO files (id, hash, owner, size) VALUES (?, ?, ?, ?)', id, hash, owner, size)
    // The file has to exist from the start, because receive opens it with r+, which doesn't create
    // one.
    writeFileSync(this.pathOf(id), '')
    return new TextEncoder().encode(`${id}.${hash}`)
  }

  /** The upload that a key stands for, if this user began it. */
  uploadOf(owner: number, key: Uint8Array): FileRow | undefined {
    const [id, hash] = new TextDecoder().decode(key).split('.')
    // The key comes from the client. BigInt would throw on other text, so a key without a dot or
    // with letters counts as unknown.
    if (!/^\d{1,19}$/.test(id ?? '') || !/^\d{1,19}$/.test(hash ?? '')) return undefined
    return this.store.get<FileRow>('SELECT * FROM files WHERE id = ? AND hash = ? AND owner = ?', BigInt(id!), BigInt(hash!), owner)
  }

  partUrl(upload: FileRow, part: number, login: number): string {
    return `${this.address()}/${this.signed('upload', `${upload.id}`, `${part}`, login)}`
  }

  /**
   * Compares stored blocks with those the size calls for: 300000 bytes need 3, an empty file none.
   * It only means something before finish, which deletes the parts.
   */
  isComplete(upload: FileRow): boolean {
    return (
      this.store.get<{ count: number }>('SELECT count(*) AS count FROM parts WHERE file = ?', upload.id)!.count ===
      Math.ceil(upload.size / BLOCK)
    )
  }

  /**
   * Doesn't check for missing blocks, so ask isComplete first. A second call gives the same
   * location and leaves the first name in place.
   */
  finish(upload: FileRow, name: string): FileLocation {
    if (!upload.is_ready) {
      // A message will name it, and outlives a power cut.
      const file = openSync(this.pathOf(upload.id), 'r+')
      try {
        // Blocks since the last sync may still be in memory. They have to be on disk before the
        // row says ready.
        fsyncSync(file)
      } finally {
        closeSync(file)
      }
      this.store.run('UPDATE files SET name = ?, is_ready = 1 WHERE id = ?', name, upload.id)
      this.store.run('DELETE FROM parts WHERE file = ?', upload.id)
    }
    return FileLocation({ fileId: BigInt(upload.id), accessHash: BigInt(upload.hash) })
  }

  url(file: FileRow, login: number): { url: string; timeout: number } {
    // The dash fills the place of the part, so that both kinds of address split into the same six
    // pieces.
    return { url: `${this.address()}/${this.signed('file', `${file.id}`, '-', login)}`, timeout: URL_LASTS }
  }

  // ---- Over HTTP ------------------------------------------------------------------------------------------------------

  /** An address is for one login, and ends with it. */
  private signed(kind: string, id: string, part: string, login: number): string {
    // The end is in whole seconds: at 5000000 ms it is 5000 + 3600 = 8600, and file 7 for login 3
    // gets file/7/-/3/8600/ and the signature.
    const said = [kind, id, part, `${login}`, `${Math.floor(this.now() / 1000) + URL_LASTS}`]
    return [...said, this.signature(...said)].join('/')
  }

  private signature(...parts: string[]): string {
    // Covers the kind, too, so an address for reading can't be turned into one for uploading. The
    // order of the parts must be the same in signed and serve.
    return createHmac('sha256', this.secret).update(parts.join('/')).digest('base64url')
  }

  /** True when the address is one of these. */
  serve(request: IncomingMessage, response: ServerResponse): boolean {
    // The address begins with a slash, so the first piece is empty and skipped. A query is cut off
    // and isn't signed.
    const [, kind, id, part, login, until, signature] = (request.url ?? '').split('?')[0]!.split('/')
    if (kind !== 'file' && kind !== 'upload') return false
    response.setHeader('Access-Control-Allow-Origin', '*')
    response.setHeader('Access-Control-Expose-Headers', 'Content-Length, Content-Range, Accept-Ranges')
    // A browser's question before a PUT or a Range request; it is answered without a look at the
    // signature.
    if (request.method === 'OPTIONS') {
      response.setHeader('Access-Control-Allow-Methods', 'GET, HEAD, PUT')
      response.setHeader('Access-Control-Allow-Headers', 'Content-Type, Range')
      response.setHeader('Access-Control-Max-Age', '86400')
      return end(response, 204)
    }
    const expected = Buffer.from(this.signature(kind, id ?? '', part ?? '', login ?? '', until ?? ''))
    const given = Buffer.from(signature ?? '')
    // timingSafeEqual throws when the lengths differ, so they are compared first.
    if (given.length !== expected.length || !timingSafeEqual(given, expected)) return end(response, 403)
    // From here on the pieces are known to be ones that signed wrote, so Number and BigInt can
    // take them.
    const hasEnded = !this.store.get('SELECT 1 FROM logins WHERE id = ? AND ended = 0', Number(login))
    if (hasEnded || Number(until) * 1000 < this.now()) return end(response, 410)
    const file = this.store.get<FileRow>('SELECT * FROM files WHERE id = ?', BigInt(id!))
    if (!file) return end(response, 404)
    // A browser keeps it no longer than the address holds, whoever uses the computer by then.
    response.setHeader('Cache-Control', `private, max-age=${Math.floor(Number(until) - this.now() / 1000)}`)
    if (kind === 'file' && (request.method === 'GET' || request.method === 'HEAD')) return this.send(file, request, response)
    if (kind === 'upload' && request.method === 'PUT') {
      // The block arrives after serve has returned; the status follows when it is stored or has
      // failed.
      this.receive(file, Number(part), request).then(
        (status) => end(response, status),
        (error) => {
          console.error('A block could not be stored:', this.store.explain(error))
          end(response, 503)
        },
      )
      return true
    }
    return end(response, 405)
  }

  private async receive(file: FileRow, part: number, request: IncomingMessage): Promise<number> {
    // For 300000 bytes, part 2 gives 300000 - 262144 = 37856. Part 3 gives a negative length,
    // which becomes an empty block: any byte for it ends in 413, none in 400.
    const length = Math.min(BLOCK, file.size - part * BLOCK)
    const block = Buffer.alloc(Math.max(length, 0))
    let at = 0
    for await (const chunk of request as AsyncIterable<Buffer>) {
      // Checked before copying, since copy would silently drop what doesn't fit.
      if (at + chunk.length > block.length) return 413
      at += chunk.copy(block, at)
    }
    if (at !== block.length || at === 0) return 400
    // The same block may come again; a finished file stays as it is.
    if (file.is_ready) return 204
    // r+ writes in place and keeps the rest, so blocks needn't come in order.
    const handle = await open(this.pathOf(file.id), 'r+')
    try {
      const { bytesWritten } = await handle.write(block, 0, block.length, part * BLOCK)
      if (bytesWritten < block.length) throw new Error('Only a part of it was written')
      // True for parts 255, 511 and so on, which is once in 32 MiB when they come in order.
      if (part % SYNC_EVERY === SYNC_EVERY - 1) await handle.datasync()
    } finally {
      await handle.close()
    }
    // Noted only after the bytes are written, and once however often the block comes, as
    // isComplete relies on the count.
    this.store.run('INSERT OR IGNORE INTO parts (file, part) VALUES (?, ?)', file.id, part)
    return 204
  }

  private send(file: FileRow, request: IncomingMessage, response: ServerResponse): boolean {
    const place = this.pathOf(file.id)
    if (!file.is_ready || !existsSync(place)) return end(response, 404)
    // The size on disk counts here, not the one in the row.
    const { size } = statSync(place)
    // Photo.JPG becomes jpg and is shown in place; page.html isn't in the list and is saved as
    // plain bytes.
    const type = SHOWN[path.extname(file.name).slice(1).toLowerCase()]
    response.setHeader('Content-Type', type ?? 'application/octet-stream')
    response.setHeader('Content-Disposition', `${type ? 'inline' : 'attachment'}; filename*=UTF-8''${inHeader(file.name)}`)
    // Keeps a browser from guessing another type than the one given above.
    response.setHeader('X-Content-Type-Options', 'nosniff')
    response.setHeader('Content-Security-Policy', "default-src 'none'; sandbox")
    response.setHeader('Cross-Origin-Resource-Policy', 'cross-origin')
    response.setHeader('Accept-Ranges', 'bytes')

    const range = rangeIn(request.headers.range, size)
    if (range === 'outside') {
      response.setHeader('Content-Range', `bytes */${size}`)
      return end(response, 416)
    }
    // An empty file gives [0, -1] and so a length of 0. It gets no stream below, for which -1
    // would be no valid end.
    const [from, to] = range ?? [0, size - 1]
    if (range) response.setHeader('Content-Range', `bytes ${from}-${to}/${size}`)
    response.writeHead(range ? 206 : 200, { 'Content-Length': to - from + 1 })
    if (request.method === 'HEAD' || size === 0) response.end()
    else {
      const stream = createReadStream(place, { start: from, end: to })
      // Status and length have already gone out, so a failed read can only break the connection
      // off.
      stream.on('error', () => response.destroy())
      // pipe doesn't close the file when the reader leaves early.
      response.on('close', () => stream.destroy())
      stream.pipe(response)
    }
    return true
  }
}

function end(response: ServerResponse, status: number): true {
  // The constant true lets serve and send answer and report the address as theirs in one
  // statement.
  response.writeHead(status).end()
  return true
}

/** A name as a header may carry it, whatever characters it has. */
const inHeader = (name: string): string =>
  encodeURIComponent(Buffer.from(name).toString('utf8')).replace(/['()*]/g, (mark) => `%${mark.charCodeAt(0).toString(16).toUpperCase()}`)

/**
 * Both ends are included. Of 1000 bytes, bytes=0-99 gives [0, 99], bytes=500- gives [500, 999] and
 * bytes=-200 the last 200, [800, 999]. A header that doesn't fit the pattern, such as one with
 * several ranges, gives undefined, and the whole file is sent.
 */
function rangeIn(header: string | undefined, size: number): [from: number, to: number] | 'outside' | undefined {
  const found = /^bytes=(\d*)-(\d*)$/.exec(header ?? '')
  if (!found || (found[1] === '' && found[2] === '')) return undefined
  const from = found[1] === '' ? Math.max(0, size - Number(found[2])) : Number(found[1])
  // An end past the file is cut back: bytes=900-5000 of 1000 gives [900, 999].
  const to = found[1] === '' || found[2] === '' ? size - 1 : Math.min(Number(found[2]), size - 1)
  // A start at or past the size is outside, so for an empty file every range that fits the pattern
  // is.
  return from > to || from >= size ? 'outside' : [from, to]
}
