// The one proof: types, lint, arrows, all tests, and the program as it ships in a real browser.
import { spawn } from 'node:child_process'
import path from 'node:path'
import { ensureChromium, ensurePackages, root } from './setup.mjs'

ensurePackages()
const chromium = ensureChromium()
if (!chromium) {
  console.error('The browser tests need a Chromium: put one on PATH or name it in CHROMIUM_PATH.')
  process.exit(1)
}
process.env.CHROMIUM_PATH = chromium

const bin = (name) => path.join(root, 'node_modules', '.bin', process.platform === 'win32' ? `${name}.cmd` : name)
const times = []

/** Prints what a step says in one piece once it has ended: several run at once. */
function step(name, program, args) {
  const start = performance.now()
  return new Promise((resolve) => {
    const child = spawn(program, args, { cwd: root, stdio: ['ignore', 'pipe', 'pipe'], shell: process.platform === 'win32' })
    const said = []
    child.stdout.on('data', (text) => said.push(text))
    child.stderr.on('data', (text) => said.push(text))
    child.on('error', (error) => said.push(Buffer.from(String(error))))
    child.on('close', (status) => {
      const time = `${name} ${((performance.now() - start) / 1000).toFixed(1)} s`
      times.push(time)
      console.log(`\n── ${time}`)
      process.stdout.write(Buffer.concat(said))
      resolve(status === 0 ? [] : [name])
    })
  })
}

async function all(...steps) {
  const failed = (await Promise.all(steps)).flat()
  if (failed.length === 0) return
  console.error(`\n${failed.join(' and ')} failed (${times.join(', ')})`)
  process.exit(1)
}

const start = performance.now()
await all(
  step('types', bin('tsc'), ['--noEmit', '-p', '.']),
  step('lint', bin('biome'), ['check', '--error-on-warnings', '.']),
  step('arrows', process.execPath, ['scripts/arrows.mjs']),
  step('packages', process.execPath, ['scripts/audit.mjs']),
)
console.log('\nTests and browser tests are running …')
await all(
  step('tests', bin('vitest'), ['run', '--reporter=dot']),
  // Builds the program as it ships and opens it.
  step('browser', bin('vitest'), ['run', '--config', 'e2e/vitest.config.ts']),
)
console.log(`\nAll well in ${((performance.now() - start) / 1000).toFixed(0)} s: ${times.join(', ')}`)
