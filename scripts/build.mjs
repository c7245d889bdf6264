// `npm run build`: the page for other people's machines, in `dist`.
import { spawnSync } from 'node:child_process'
import path from 'node:path'
import { ensurePackages, root } from './setup.mjs'

ensurePackages()
const vite = path.join(root, 'node_modules', 'vite', 'bin', 'vite.js')
const { status } = spawnSync(process.execPath, [vite, 'build'], { cwd: root, stdio: 'inherit' })
process.exitCode = status ?? 1
