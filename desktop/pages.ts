import { readFile } from 'node:fs/promises'
import path from 'node:path'

const TYPES: Record<string, string> = {
  html: 'text/html; charset=utf-8',
  js: 'text/javascript',
  mjs: 'text/javascript', // the worker that draws maps
  css: 'text/css',
  json: 'application/json',
  svg: 'image/svg+xml',
  png: 'image/png',
  jpg: 'image/jpeg',
  webp: 'image/webp',
  woff2: 'font/woff2',
  wasm: 'application/wasm',
  mp3: 'audio/mpeg',
  ogg: 'audio/ogg',
}

export interface PageFile {
  body: Buffer
  headers: Record<string, string>
}

/** A file of the view by its address; undefined when there is none. While developing, `folder` is the address of a server. */
export async function readPage(folder: string, address: string): Promise<PageFile | undefined> {
  if (folder.startsWith('http://')) {
    const { pathname, search } = new URL(address)
    const response = await fetch(new URL(pathname + search, folder), { headers: { Accept: '*/*' } }).catch(() => undefined)
    if (!response?.ok) return undefined
    return { body: Buffer.from(await response.arrayBuffer()), headers: { 'Content-Type': response.headers.get('content-type') ?? '' } }
  }
  try {
    // Joined to a root first, so that no address leads out of the folder.
    const name = path.posix.normalize(`/${decodeURIComponent(new URL(address).pathname)}`)
    const file = path.join(folder, name.endsWith('/') ? `${name}index.html` : name)
    const type = TYPES[path.extname(file).slice(1)] ?? 'application/octet-stream'
    return { body: await readFile(file), headers: { 'Content-Type': type, 'X-Content-Type-Options': 'nosniff' } }
  } catch {
    return undefined
  }
}
