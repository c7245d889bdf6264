// `npm run desktop`: the program in a window of its own. On Linux in the Chromium that is installed, elsewhere in Electron.
import { ensureChromium, ensurePackages } from './setup.mjs'

ensurePackages()
const chromium = process.platform === 'linux' ? ensureChromium() : undefined
if (chromium) process.env.CHROMIUM_PATH = chromium
else process.argv.push('--electron')
const { register } = await import('tsx/esm/api')
register()
await import('../desktop/start.ts')
