/*
 * Builds the page into a temporary folder with the gateway's address and key in it, and serves
 * that folder on a free local port. The caller has to call close(), which stops the server before
 * it deletes the folder.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { build, preview } from 'vite'
import type { Gateway } from '../../gateway'

/** The page as it ships, for this gateway. */
export async function serveBuilt(gateway: Gateway) {
  const root = path.resolve(import.meta.dirname, '../..')
  const outDir = mkdtempSync(path.join(tmpdir(), 'bench-'))
  // Set before build(), which puts VITE_ variables into the bundle as fixed text.
  Object.assign(process.env, {
    NODE_ENV: 'production',
    VITE_GATEWAY: gateway.url.replace(/\/$/, ''),
    VITE_TRUSTED_KEYS: gateway.publicKey,
  })
  await build({ root, logLevel: 'error', build: { outDir, emptyOutDir: true } })
  const server = await preview({ root, logLevel: 'error', build: { outDir }, preview: { port: 0, host: '127.0.0.1' } })
  const close = async () => {
    await server.close()
    rmSync(outDir, { recursive: true, force: true, maxRetries: 5 })
  }
  return { url: server.resolvedUrls!.local[0]!, close }
}
