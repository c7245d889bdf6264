// The program with the local gateway of `npm start`: what `npm run desktop` runs.
import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import path from 'node:path'
import { parseArgs } from 'node:util'
import { startHost } from './host'
import { chromiumShell } from './shells/chromium/shell'

const root = path.resolve(import.meta.dirname, '..')
const { values } = parseArgs({
  allowPositionals: true,
  options: {
    port: { type: 'string', default: '4400' },
    gateway: { type: 'string', default: '4480' },
    data: { type: 'string', default: path.join(root, '.local') },
    /** A page that is built already, and knows its gateway. */
    pages: { type: 'string' },
    headless: { type: 'boolean', default: false },
    /** The form for people's machines in place of the Chromium that is installed here. */
    electron: { type: 'boolean', default: false },
  },
})
const data = path.resolve(values.data)
const address = `http://127.0.0.1:${values.port}/`
const settings = path.join(root, '.env.local')
if (existsSync(settings)) process.loadEnvFile(settings)
const name = process.env.WHITEBRAND || 'Tavrune'

let service: ChildProcess | undefined

const isServed = () =>
  fetch(address).then(
    ({ ok }) => ok,
    () => false,
  )

/** The page that `npm start` serves, which is started here when it doesn't run. With STAGE=dev it follows changes to the sources. */
async function pages(): Promise<string> {
  if (values.pages) return path.resolve(values.pages)
  const isDeveloping = process.env.STAGE === 'dev'
  if (!(await isServed())) {
    const options = ['--port', values.port, '--gateway', values.gateway, '--data', data, ...(isDeveloping ? ['--dev'] : [])]
    service = spawn(process.execPath, ['--import', 'tsx', 'scripts/serve.ts', ...options], { cwd: root, stdio: 'inherit' })
    const ended = new Promise<never>((_, fail) => service?.once('exit', () => fail(new Error('The local gateway could not be started'))))
    ended.catch(() => {})
    while (!(await isServed())) await Promise.race([ended, new Promise((done) => setTimeout(done, 200))])
  }
  return isDeveloping ? address : path.join(data, 'page')
}

function end(): void {
  service?.kill()
  process.exit()
}

async function runElectron(): Promise<void> {
  const program = path.join(data, 'program')
  const { buildProgram } = await import('./shells/electron/build')
  await buildProgram(name, await pages(), program)
  // Fetches the program itself at the first start.
  const electron = createRequire(import.meta.url)('electron') as string
  spawn(electron, [program, ...process.argv.filter((argument) => argument.includes('://'))], { stdio: 'inherit' }).once('exit', end)
}

async function runChromium(): Promise<void> {
  const options = { port: values.port, gateway: values.gateway, data, ...(values.pages && { pages: path.resolve(values.pages) }) }
  const shell = chromiumShell({
    name,
    data: path.join(data, 'desktop'),
    chromium: process.env.CHROMIUM_PATH!,
    // An address that is pressed later must open this same program.
    command: [
      'env',
      `WHITEBRAND=${name}`,
      process.execPath,
      path.join(root, 'scripts/desktop.mjs'),
      ...Object.entries(options).map(([option, value]) => `--${option}=${value}`),
    ],
    icon: path.join(root, 'buildAssets/pictures/icon-512.png'),
    isHeadless: values.headless,
    onEnd: end,
  })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, () => shell.quit())
  await startHost(shell, { name, icons: path.join(root, 'buildAssets'), updateKey: process.env.VITE_UPDATE_KEY, pages })
}

const run = values.electron ? runElectron : runChromium
run().catch((error) => {
  console.error(error)
  process.exitCode = 1
  end()
})
