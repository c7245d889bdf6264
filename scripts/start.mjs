// `npm start`: a working chat on this machine. Sets itself up, runs the local gateway and serves the page.
import { spawn } from 'node:child_process'
import { createServer } from 'node:net'
import path from 'node:path'
import { parseArgs } from 'node:util'
import { ensurePackages, root } from './setup.mjs'

const asked = process.argv.slice(2)
const options = { port: { type: 'string', default: '4400' }, gateway: { type: 'string', default: '4480' } }
const { port, gateway } = parseArgs({ args: asked, options, strict: false }).values

const isInUse = (number) =>
  new Promise((resolve) => {
    const server = createServer()
    server.once('error', ({ code }) => resolve(code === 'EADDRINUSE'))
    server.listen(Number(number), '127.0.0.1', () => server.close(() => resolve(false)))
  })

// First of all: the packages may take a minute.
for (const [option, number] of Object.entries({ port, gateway })) {
  if (!(await isInUse(number))) continue
  console.error(`Port ${number} is in use, perhaps by another "npm start"; "npm start -- --${option} NUMBER" takes another one.`)
  process.exit(1)
}

ensurePackages()
const tsx = path.join(root, 'node_modules', 'tsx', 'dist', 'cli.mjs')
const args = [tsx, 'scripts/serve.ts', ...asked, '--port', port, '--gateway', gateway]
const program = spawn(process.execPath, args, { cwd: root, stdio: 'inherit' })
program.on('exit', (status) => process.exit(status ?? 0))
// Else it would go on alone, and keep the ports. Ctrl+C reaches it by itself; of other signals to npm only the shell between them hears.
for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => program.kill())
process.on('SIGINT', () => {})
const parent = process.ppid
setInterval(() => process.ppid !== parent && program.kill(), 1000)
