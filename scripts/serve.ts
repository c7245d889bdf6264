import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { parseArgs } from 'node:util'
import { build, createServer, loadEnv, preview } from 'vite'
import { startGateway } from '../gateway'

const root = path.resolve(import.meta.dirname, '..')
const { values } = parseArgs({
  options: {
    // Whoever starts this names both.
    port: { type: 'string', default: '' },
    gateway: { type: 'string', default: '' },
    data: { type: 'string', default: path.join(root, '.local') },
    /** Five digits that log everybody in; absent: drawn at the first start. */
    code: { type: 'string' },
    /** Servers in the own network that publish lists for forms. */
    inner: { type: 'string', multiple: true, default: [] },
    /** Serves the sources and follows every change. */
    dev: { type: 'boolean', default: false },
  },
})

const data = path.resolve(values.data)
mkdirSync(data, { recursive: true, mode: 0o700 })
const gateway = await startGateway({
  port: Number(values.gateway),
  data,
  seed: true,
  page: `http://127.0.0.1:${values.port}/`,
  innerHosts: values.inner,
  ...(values.code && { loginCode: values.code }),
}).catch((error: Error) => {
  console.error(error.message)
  process.exit(1)
})
// However it ends, all data are in their file then, and a copy of it is whole.
process.on('exit', () => void gateway.close())
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.once(signal, () => process.exit())
process.env.VITE_GATEWAYS = gateway.url.replace(/\/$/, '')
process.env.VITE_TRUSTED_KEYS = gateway.publicKey

// On another port the gateway would take the page for a foreign one.
const url = values.dev ? await serveSources() : await serveBuilt()

console.log(`
  Open      ${url}
  Log in    ${gateway.demo.phones.map((phone) => phone.replace(/^0/, '+98 ')).join('   or   ')}
  Code      ${gateway.demo.code}

  Everything runs on this machine and is kept in ${path.relative(process.cwd(), data) || data}.
  Two browsers, or one and a private window, can talk to each other. Ctrl+C ends it.
`)

async function serveSources(): Promise<string> {
  const server = await createServer({ root, server: { port: Number(values.port), strictPort: true, host: '127.0.0.1' }, logLevel: 'warn' })
  await server.listen()
  return server.resolvedUrls!.local[0]!
}

async function serveBuilt(): Promise<string> {
  // The settings are part of the build, among them the gateway's address and key.
  const stamp = JSON.stringify([loadEnv('production', root), newest()])
  const outDir = path.join(data, 'page')
  const mark = path.join(data, 'page.built')
  if (!existsSync(mark) || readFileSync(mark, 'utf8') !== stamp) {
    console.log('Building the page …')
    await build({ root, logLevel: 'error', build: { outDir, emptyOutDir: true } })
    writeFileSync(mark, stamp)
  }
  const server = await preview({
    root,
    build: { outDir },
    preview: {
      port: Number(values.port),
      strictPort: true,
      host: '127.0.0.1',
      headers: { 'Content-Security-Policy': "frame-ancestors 'self'" },
    },
    logLevel: 'warn',
  })
  return server.resolvedUrls!.local[0]!
}

/** When the newest source was changed. */
function newest(): number {
  const visit = (file: string): number => {
    const stat = statSync(file, { throwIfNoEntry: false })
    if (!stat) return 0
    return stat.isDirectory() ? Math.max(0, ...readdirSync(file).map((name) => visit(path.join(file, name)))) : stat.mtimeMs
  }
  const sources = [
    'api',
    'app',
    'buildAssets',
    'emoji-data',
    'engine',
    'features',
    'ui',
    'index.html',
    'vite.config.ts',
    'package-lock.json',
  ]
  return Math.max(...sources.map((name) => visit(path.join(root, name))))
}
