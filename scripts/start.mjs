// `npm start`: a working chat on this machine. Sets itself up, runs the local gateway and serves the page.
import { spawnSync } from 'node:child_process'
import path from 'node:path'
import { ensurePackages, root } from './setup.mjs'

ensurePackages()
const tsx = path.join(root, 'node_modules', 'tsx', 'dist', 'cli.mjs')
const done = spawnSync(process.execPath, [tsx, 'scripts/serve.ts', ...process.argv.slice(2)], { cwd: root, stdio: 'inherit' })
process.exit(done.status ?? 0)
