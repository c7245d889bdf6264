import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { build } from 'vite'
import type { TestProject } from 'vitest/node'
import { startGateway } from '../gateway'

declare module 'vitest' {
  interface ProvidedContext {
    program: { pages: string; port: number; keySeed: number[] }
  }
}

// The page as it ships, built once for all tests. The gateway's address and key are part of it, so each test's gateway has the same.
export default async function buildProgram(project: TestProject) {
  const pages = mkdtempSync(path.join(tmpdir(), 'program-'))
  const port = await freePort()
  const keySeed = [...crypto.getRandomValues(new Uint8Array(32))]
  const gateway = await startGateway({ port, keySeed: new Uint8Array(keySeed) })
  Object.assign(process.env, {
    NODE_ENV: 'production',
    VITE_GATEWAY: gateway.url.replace(/\/$/, ''),
    VITE_TRUSTED_KEYS: gateway.publicKey,
  })
  await gateway.close()
  await build({ root: path.resolve(import.meta.dirname, '..'), logLevel: 'error', build: { outDir: pages, emptyOutDir: true } })
  project.provide('program', { pages, port, keySeed })
  return () => rmSync(pages, { recursive: true, force: true, maxRetries: 5 })
}

const freePort = () =>
  new Promise<number>((resolve) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      // Listening on a port, its address is never a path.
      const { port } = server.address() as { port: number }
      server.close(() => resolve(port))
    })
  })
