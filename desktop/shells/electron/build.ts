/*
 * Empties the target folder, bundles the main and preload scripts into it, adds the page and the
 * icons, and writes the package.json by which Electron finds its entry. The clearing must come
 * first, as each later step only adds.
 */
import { cpSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { build } from 'vite'

const root = path.resolve(import.meta.dirname, '../../..')

/** Puts the program's folder together, as Electron runs it and installers pack it. */
export async function buildProgram(name: string, page: string, folder: string): Promise<void> {
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder, { recursive: true })
  // Dependencies are bundled in, so the folder needs no node_modules; Electron provides its own
  // module. `emptyOutDir` stays off, or the second bundle would delete the first.
  const bundle = (entry: string, file: string, format: 'esm' | 'cjs') =>
    build({
      root,
      configFile: false,
      publicDir: false,
      logLevel: 'warn',
      ssr: { noExternal: true },
      build: {
        ssr: path.join(import.meta.dirname, entry),
        outDir: folder,
        emptyOutDir: false,
        target: 'node22',
        rolldownOptions: { external: ['electron'], output: { format, entryFileNames: file } },
      },
    })
  await bundle('main.ts', 'main.js', 'esm')
  // A sandboxed preload script can't be an ES module, and the .cjs ending overrides the "module"
  // type written below.
  await bundle('preload.ts', 'preload.cjs', 'cjs')
  cpSync(page, path.join(folder, 'page'), { recursive: true })
  for (const icons of ['win', 'mac', 'linux'])
    cpSync(path.join(root, 'buildAssets', icons), path.join(folder, 'buildAssets', icons), { recursive: true })
  writeFileSync(
    path.join(folder, 'package.json'),
    JSON.stringify({ name: name.toLowerCase(), productName: name, type: 'module', main: 'main.js' }),
  )
}
