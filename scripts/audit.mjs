// Says which packages of the program have known faults. It fails nothing: a fault that became known today is no fault of a change.
import { spawnSync } from 'node:child_process'
import { root } from './setup.mjs'

const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm'
const asked = ['audit', '--omit=dev', '--json', '--fetch-retries=0', '--fetch-timeout=15000']
const { stdout } = spawnSync(npm, asked, { cwd: root, encoding: 'utf8', shell: process.platform === 'win32' })

function describe(text) {
  let answer
  try {
    answer = JSON.parse(text)
  } catch {}
  // Not every registry answers this, and without a network none does.
  if (!answer?.metadata?.vulnerabilities) return 'The registry does not tell whether the packages have known faults.'
  const found = Object.values(answer.vulnerabilities ?? {}).map(({ name, severity }) => `${name} (${severity})`)
  return found.length > 0 ? `Known faults, see "npm audit": ${found.join(', ')}` : 'No package has known faults.'
}

console.log(describe(stdout))
