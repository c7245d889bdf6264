// `npm run bench [name …]`: measures in one run, side by side, and prints a table.
import { spawnSync } from 'node:child_process'
import path from 'node:path'
import { ensurePackages, root } from './setup.mjs'

ensurePackages()
const tsx = path.join(root, 'node_modules', 'tsx', 'dist', 'cli.mjs')
const done = spawnSync(process.execPath, [tsx, 'scripts/bench/run.ts', ...process.argv.slice(2)], { cwd: root, stdio: 'inherit' })
process.exit(done.status ?? 1)
