// `npm run desktop`: the program in a window of its own.
import { ensureChromium, ensurePackages } from './setup.mjs'

ensurePackages()
process.env.CHROMIUM_PATH = ensureChromium() ?? ''
if (process.platform !== 'linux' || !process.env.CHROMIUM_PATH) {
  console.error('Here the window needs Linux and a Chromium on PATH or in CHROMIUM_PATH.')
  process.exit(1)
}
const { register } = await import('tsx/esm/api')
register()
await import('../desktop/start.ts')
