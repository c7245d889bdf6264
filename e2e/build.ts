import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { build } from 'vite'
import type { TestProject } from 'vitest/node'
import { startGateway } from '../gateway'

declare module 'vitest' {
  interface ProvidedContext {
    program: { pages: string; builtFor: string; keySeed: number[] }
  }
}

// The page as it ships, built once for all tests. The gateway's key is part of it, so each test's gateway has the same;
// its address is put in when a test serves the page.
export default async function buildProgram(project: TestProject) {
  const pages = mkdtempSync(path.join(tmpdir(), 'program-'))
  const keySeed = [...crypto.getRandomValues(new Uint8Array(32))]
  const gateway = await startGateway({ keySeed: new Uint8Array(keySeed) })
  const builtFor = new URL(gateway.url).host
  Object.assign(process.env, { NODE_ENV: 'production', VITE_GATEWAYS: `http://${builtFor}`, VITE_TRUSTED_KEYS: gateway.publicKey })
  await gateway.close()
  const root = path.resolve(import.meta.dirname, '..')
  // Without what `.env.local` says for other people's page.
  await build({ root, envDir: false, logLevel: 'error', build: { outDir: pages, emptyOutDir: true } })
  project.provide('program', { pages, builtFor, keySeed })
  return () => rmSync(pages, { recursive: true, force: true, maxRetries: 5 })
}
