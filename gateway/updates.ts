import { createHash } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import path from 'node:path'

/** What stands in `manifest.json` of the folder of updates, beside the file it names. */
interface Offered {
  version: string
  /** Name of the full installer; the update itself has "-update" before its extension. */
  file: string
  force?: boolean
  /** The maker's word for the update, where programs ask for it. */
  sha256?: string
  signature?: string
  changes?: readonly { version: string; changesFa: string }[]
}

const MANIFEST = /^\/openapi\/changes\/v1\/(WIN|LINUX|MAC|WEB)\/1\/([\w.-]+)\/update$/
const FILE = /^\/updates\/(\w[\w.-]*)$/

/** The console's pages by which programs update themselves. True when the address is one of these. */
export function serveUpdate(folder: string | undefined, address: string, request: IncomingMessage, response: ServerResponse): boolean {
  const url = request.url ?? ''
  const [, , running] = MANIFEST.exec(url) ?? []
  const [, file] = FILE.exec(url) ?? []
  if (!running && !file) return false
  response.setHeader('Access-Control-Allow-Origin', '*')
  if (running) offer(folder, address, running, response)
  else send(folder && path.join(folder, file!), response)
  return true
}

function offer(folder: string | undefined, address: string, running: string, response: ServerResponse): void {
  const offered = folder === undefined ? undefined : manifestIn(folder)
  if (!offered || offered.version === running) {
    response.writeHead(204).end()
    return
  }
  const { version, file, force = false, changes = [], sha256, signature } = offered
  response.setHeader('Content-Type', 'application/json')
  response.end(JSON.stringify({ version, downloadUrl: `${address}/updates/${file}`, force, changes, sha256, signature }))
}

/** People write it by hand. */
function manifestIn(folder: string): Offered | undefined {
  const manifest = path.join(folder, 'manifest.json')
  if (!existsSync(manifest)) return undefined
  try {
    return JSON.parse(readFileSync(manifest, 'utf8')) as Offered
  } catch (error) {
    console.error(`No update is offered: ${manifest} is no JSON. ${(error as Error).message}`)
    return undefined
  }
}

function send(file: string | undefined, response: ServerResponse): void {
  const of = file?.replace(/\.md5$/, '')
  if (file && existsSync(file)) response.end(readFileSync(file))
  else if (of && of !== file && existsSync(of))
    response.end(`${createHash('md5').update(readFileSync(of)).digest('hex')}  ${path.basename(of)}\n`)
  else response.writeHead(404).end()
}
