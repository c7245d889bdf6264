// The one proof: types, lint, arrows, all tests, and the program as it ships in a real browser.
import { spawn } from 'node:child_process'
import path from 'node:path'
import { ensureChromium, ensurePackages, missingEngines, root } from './setup.mjs'

ensurePackages()
const chromium = ensureChromium()
if (!chromium) {
  console.error('The browser tests need a Chromium: put one on PATH or name it in CHROMIUM_PATH.')
  process.exit(1)
}
process.env.CHROMIUM_PATH = chromium
const missing = missingEngines()
if (missing.length > 0)
  console.log(`Left out, as this machine has no ${missing.join(' and no ')}: the short way through the program there.`)
process.env.MISSING_ENGINES = missing.join(' ').toLowerCase()

const bin = (name) => path.join(root, 'node_modules', '.bin', process.platform === 'win32' ? `${name}.cmd` : name)
const times = []
const running = new Set()
/** How tests end that have given up after too many faults (`given-up.ts`). What runs beside them would only wait for the same. */
const GIVEN_UP = 3

/** Prints what a step says in one piece once it has ended: several run at once. */
function step(name, program, args) {
  const start = performance.now()
  return new Promise((resolve) => {
    const child = spawn(program, args, { cwd: root, stdio: ['ignore', 'pipe', 'pipe'], shell: process.platform === 'win32' })
    running.add(child)
    const said = []
    child.stdout.on('data', (text) => said.push(text))
    child.stderr.on('data', (text) => said.push(text))
    child.on('error', (error) => said.push(Buffer.from(String(error))))
    child.on('close', (status) => {
      running.delete(child)
      if (status === GIVEN_UP) for (const other of running) other.kill()
      const time = `${name} ${((performance.now() - start) / 1000).toFixed(1)} s`
      times.push(time)
      console.log(`\n── ${time}`)
      process.stdout.write(Buffer.concat(said))
      resolve(status === 0 ? [] : [name])
    })
  })
}

async function allWell(...steps) {
  const failed = (await Promise.all(steps)).flat()
  if (failed.length === 0) return true
  console.error(`\n${failed.join(' and ')} failed (${times.join(', ')})`)
  // Not `exit`, which cuts off what a pipe hasn't taken yet.
  process.exitCode = 1
  return false
}

async function proveAll() {
  const start = performance.now()
  const isSound = await allWell(
    step('types', bin('tsc'), ['--noEmit', '-p', '.']),
    step('lint', bin('biome'), ['check', '--error-on-warnings', '.']),
    step('arrows', process.execPath, ['scripts/arrows.mjs']),
    step('packages', process.execPath, ['scripts/audit.mjs']),
  )
  if (!isSound) return
  console.log('\nTests and browser tests are running …')
  const works = await allWell(
    step('tests', bin('vitest'), ['run', '--reporter=dot', '--reporter=scripts/given-up.ts']),
    // Builds the program as it ships and opens it.
    step('browser', bin('vitest'), ['run', '--config', 'e2e/vitest.config.ts', '--reporter=dot']),
  )
  if (works) console.log(`\nAll well in ${((performance.now() - start) / 1000).toFixed(0)} s: ${times.join(', ')}`)
}

await proveAll()
