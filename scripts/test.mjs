// The one proof: types, lint, arrows, all tests, and the program as it ships in a real browser.
import { spawnSync } from 'node:child_process'
import path from 'node:path'
import { ensureChromium, ensurePackages, root } from './setup.mjs'

ensurePackages()
const bin = (name) => path.join(root, 'node_modules', '.bin', process.platform === 'win32' ? `${name}.cmd` : name)
const steps = [
  ['types', bin('tsc'), ['--noEmit', '-p', '.']],
  ['lint', bin('biome'), ['check', '--error-on-warnings', '.']],
  ['arrows', process.execPath, ['scripts/arrows.mjs']],
  ['tests', bin('vitest'), ['run', '--reporter=dot']],
]
const chromium = ensureChromium()
if (!chromium) {
  console.error('The browser tests need a Chromium: put one on PATH or name it in CHROMIUM_PATH.')
  process.exit(1)
}
process.env.CHROMIUM_PATH = chromium
// Builds the program as it ships and opens it.
steps.push(['browser', bin('vitest'), ['run', '--config', 'e2e/vitest.config.ts']])

const times = []
for (const [name, program, args] of steps) {
  const start = performance.now()
  console.log(`\n── ${name}`)
  const done = spawnSync(program, args, { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' })
  times.push(`${name} ${((performance.now() - start) / 1000).toFixed(1)} s`)
  if (done.status !== 0) {
    console.error(`\n${name} failed (${times.join(', ')})`)
    process.exit(1)
  }
}
console.log(`\nAll well: ${times.join(', ')}`)
