// `npm run bench [name …]`: measures what should be quick and prints a table for each part. What is broken is named at once.
import { spawnSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { availableParallelism, loadavg } from 'node:os'
import path from 'node:path'
import { ensurePackages, root } from './setup.mjs'

/** Only to end what hangs and can't say so itself. */
const LIMIT = 600_000

ensurePackages()
const asked = process.argv.slice(2)
const parts = readdirSync(path.join(root, 'scripts', 'bench'))
  .filter((file) => file.endsWith('.bench.ts'))
  .map((file) => file.replace('.bench.ts', ''))
const unknown = asked.filter((name) => !parts.includes(name))
if (unknown.length > 0) {
  console.error(`There is no part "${unknown.join('", "')}"; there are ${parts.join(', ')}.`)
  process.exit(1)
}

const [load = 0] = loadavg()
if (load > availableParallelism() / 4)
  console.log(`This machine is at work already (load ${load.toFixed(1)}): times come out longer, and ratios are less exact.\n`)

const start = performance.now()
const broken = []
for (const part of parts.filter((name) => asked.length === 0 || asked.includes(name))) {
  // Each in a process of its own, so that none pays for what another has left behind.
  const tsx = path.join(root, 'node_modules', 'tsx', 'dist', 'cli.mjs')
  const { status } = spawnSync(process.execPath, [tsx, 'scripts/bench/run.ts', part], { cwd: root, stdio: 'inherit', timeout: LIMIT })
  if (status !== 0) broken.push(part)
}
console.log(`Measured in ${((performance.now() - start) / 1000).toFixed(0)} s.`)
if (broken.length > 0) console.error(`BROKEN: ${broken.join(', ')}`)
process.exit(broken.length > 0 ? 1 : 0)
