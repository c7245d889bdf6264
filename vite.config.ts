import { appendFileSync, cpSync, createReadStream, existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig, loadEnv, type Plugin, runnerImport } from 'vite'
import { notices } from './app/texts/notices.ts'
import { brand, brandWith, type WhitebrandValues } from './buildAssets/index.ts'
import { brandColors } from './ui/kit/theme/color.ts'

const root = import.meta.dirname

const FIRST_PAINT = 'ui/kit/theme/first-paint.js'

// Files whose names are known only at run time: address on the page, and where they stand.
const STATIC = {
  'emoji-data/img-apple-64': 'emoji-data/img-apple-64',
  'emoji-data/img-apple-160': 'emoji-data/img-apple-160',
  'emoji-data/animated': 'emoji-data/animated',
  pictures: 'buildAssets/pictures',
  'manifest.json': 'buildAssets/manifest.json',
  'first-paint.js': FIRST_PAINT,
  'service-worker.js': 'app/start/service-worker.js',
  // What the bundler's own list of licences doesn't know.
  'emoji-data/LICENSE': 'emoji-data/LICENSE',
  'emoji-data/SOURCES.md': 'emoji-data/SOURCES.md',
  'licenses/icons.txt': 'ui/kit/icons/LICENSE',
  'licenses/samim.txt': 'node_modules/samim-font/LICENSE',
  'licenses/shabnam.txt': 'node_modules/shabnam-font/LICENSE',
  'licenses/slate.txt': 'ui/composer/long-post/LICENSE',
  'licenses/tailwindcss.txt': 'node_modules/tailwindcss/LICENSE',
  'licenses/vazirmatn.txt': 'node_modules/@fontsource-variable/vazirmatn/LICENSE',
}

const TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.svg': 'image/svg+xml',
  '.js': 'text/javascript',
  '.json': 'application/json',
}

const RTL: readonly string[] = ['fa', 'ar']
const { appName: brandName, messages } = { fa: brand.i18n.farsi, en: brand.i18n.english, ar: brand.i18n.arabic, tr: brand.i18n.turkish }[
  brand.defaultLanguage
]
const about = (messages as { modals?: { about?: { about?: string } } }).modals?.about?.about ?? ''

/**
 * Stands in the page as it is sent: whatever keeps the program away, a line that stalls or a first script that the server no longer has, there
 * is a way on. That script chooses the person's language.
 */
const late = Object.entries(notices)
  .map(([language, texts]) => {
    const isOther = language !== brand.defaultLanguage
    return `<p class="splash-late" lang="${language}" dir="auto"${isOther ? ' hidden' : ''}>${texts['start.failedHint']} <a href="./">${texts['start.retry']}</a></p>`
  })
  .join('')

/** What a browser shows of the program before it runs, and where it is installed. */
const brandedPage: Plugin = {
  name: 'branded-page',
  transformIndexHtml(page) {
    const language = brand.defaultLanguage
    const colors = Object.entries(brandColors(brand.color)).map((pair) => pair.join(':'))
    return page
      .replace(
        /<html[^>]*/,
        `<html lang="${language}" dir="${RTL.includes(language) ? 'rtl' : 'ltr'}" translate="no" style="${colors.join(';')}"`,
      )
      .replace(/(name="theme-color" content=")[^"]*/, `$1${brand.color}`)
      .replace(/(name="description" content=")[^"]*/, (_, start) => start + about.replaceAll('"', '&quot;'))
      .replace(/<title>.*<\/title>/, `<title>${brandName}</title>`)
      .replace('<!-- late -->', late)
  },
  writeBundle({ dir }) {
    const manifest = JSON.parse(readFileSync(path.join(root, STATIC['manifest.json']), 'utf8')) as object
    const own = { name: brandName, short_name: brandName, lang: brand.defaultLanguage, theme_color: brand.color }
    writeFileSync(path.join(dir!, 'manifest.json'), JSON.stringify({ ...manifest, ...own }))
  },
}

/** The login stands in the page as plain HTML. The page's first script shows it where nobody is logged in. */
const earlyLogin: Plugin = {
  name: 'early-login',
  apply: 'build',
  async transformIndexHtml(page) {
    const { module } = await runnerImport<{ earlyLogin: string }>('./ui/start/early-login.tsx', {
      root,
      configFile: false,
      logLevel: 'error',
      oxc: { jsx: { runtime: 'automatic', development: false } },
    })
    return page.replace(
      '<div class="splash-screen">',
      (splash) => `<template><div id="early-login">${module.earlyLogin}</div></template>${splash}`,
    )
  },
}

function staticFiles(): Plugin {
  let outDir = ''
  return {
    name: 'static-files',
    configResolved(config) {
      outDir = path.resolve(config.root, config.build.outDir)
    },
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const address = decodeURIComponent((request.url ?? '').split('?')[0]!.slice(1))
        const entry = Object.entries(STATIC).find(([from]) => address === from || address.startsWith(`${from}/`))
        const file = entry && path.join(root, entry[1], address.slice(entry[0].length))
        const type = file && TYPES[path.extname(file)]
        if (!type || !file.startsWith(path.join(root, entry[1])) || !existsSync(file)) return next()
        response.setHeader('Content-Type', type)
        createReadStream(file).pipe(response)
      })
    },
    writeBundle(_, bundle) {
      for (const [to, from] of Object.entries(STATIC))
        if (from !== FIRST_PAINT && existsSync(path.join(root, from)))
          cpSync(path.join(root, from), path.join(outDir, to), { recursive: true })
      // A browser looks for a new version by comparing this file, so it must change with every other.
      const parts = Object.keys(bundle)
        .filter((name) => name.startsWith('assets/'))
        .concat('manifest.json')
        .concat(readdirSync(path.join(outDir, 'pictures')).map((name) => `pictures/${name}`))
        .sort()
      appendFileSync(path.join(outDir, 'service-worker.js'), `self.parts = ${JSON.stringify(parts)}\n`)
    },
  }
}

/**
 * What is always loaded together is one file: each costs a reload its time, also from the cache. A module that several of these need is
 * in the first.
 */
const TOGETHER = {
  start: ['app/start/main.tsx'],
  engine: ['engine/facade/index.ts'],
  main: ['app/start/session.ts', 'ui/main/shell/Main.tsx'],
}

/**
 * The first script of the page tells the browser what the start will ask for. Without it each part is found only once the one
 * before has run.
 */
const fetchedAhead: Plugin = {
  name: 'fetched-ahead',
  apply: 'build',
  enforce: 'post',
  generateBundle(_, bundle) {
    const page = bundle['index.html']
    if (page?.type !== 'asset') return
    const chunks = Object.values(bundle).filter((part) => part.type === 'chunk')
    /** The files with these modules, and all that they import by themselves. */
    const filesOf = (...modules: string[]) => {
      const files = new Set(modules.map((file) => chunks.find(({ moduleIds }) => moduleIds.includes(path.join(root, file)))!.fileName))
      for (const name of files) for (const other of chunks.find(({ fileName }) => fileName === name)!.imports) files.add(other)
      return files
    }
    const start = filesOf(...TOGETHER.start)
    const main = [...filesOf(...TOGETHER.engine, ...TOGETHER.main)].filter((name) => !start.has(name)).map((name) => `./${name}`)
    const texts = Object.fromEntries(
      ['fa', 'en', 'ar', 'tr'].map((language) => [language, `./${[...filesOf(`app/texts/${language}.json`)][0]}`]),
    )
    const name = this.getFileName(
      this.emitFile({ type: 'asset', name: 'first-paint.js', source: readFileSync(path.join(root, FIRST_PAINT)) }),
    )
    let program = ''
    page.source = String(page.source)
      // The first script runs the program: it may have something to show before.
      .replace(/<script type="module" crossorigin src="([^"]+)"><\/script>/, (_, file: string) => {
        program = file
        return `<link rel="modulepreload" crossorigin href="${file}">`
      })
      .replace(/<script src="\.\/first-paint\.js"[^>]*><\/script>/, '<!-- first script -->')
    // Chromium looks for nothing ahead in a page that brings its content policy along: the styles would wait until the first script has come.
    const styles = page.source.match(/<link rel="stylesheet"[^>]*>/g) ?? []
    const stylesAhead = styles.join('').replaceAll('"stylesheet"', '"preload" as="style"')
    const first = `src="./${name}" data-program="${program}" data-language="${brand.defaultLanguage}" data-texts='${JSON.stringify(texts)}' data-main="${main.join(' ')}"`
    page.source = page.source
      .replace('<!-- first script -->', () => `${stylesAhead}<script ${first}></script>`)
      // Once more, for a line that has lost it: one that came costs nothing.
      .replace('</body>', () => `<script defer ${first}></script></body>`)
  },
}

interface Graph {
  getModuleInfo(id: string): { importedIds: readonly string[] } | null
}

/** The start's packages name these in their lists of contents, without using them there. */
const NAMED_ONLY = /node_modules\/@internationalized\/(date|number)\//

function togetherWith(): (id: string, graph: Graph) => string | null {
  let places: Map<string, string> | undefined
  return (id, graph) => {
    if (!places) {
      places = new Map()
      for (const [name, files] of Object.entries(TOGETHER)) {
        const ids = new Set(files.map((file) => path.join(root, file)))
        for (const one of ids) {
          if (!places.has(one) && !(name === 'start' && NAMED_ONLY.test(one))) places.set(one, name)
          for (const other of graph.getModuleInfo(one)?.importedIds ?? []) ids.add(other)
        }
      }
    }
    return places.get(id) ?? null
  }
}

/** The component kit brings what screen readers say in thirty languages; the page needs those of its own. */
const ownLanguages: Plugin = {
  name: 'own-languages',
  load: {
    filter: { id: /react-(aria|stately|aria-components)\/.*\/intl\/(?:.*\/)?(?!ar-AE|en-US|tr-TR)[a-z]{2}-[A-Z]{2}\.m?js$/ },
    handler: () => 'export default {}',
  },
}

/**
 * What the built page may load and run: no script but its own files. Web channels, webhooks and
 * pictures come from anywhere over secure addresses; a brand whose gateway runs on this machine may also reach that.
 */
function contentPolicy(isLocal: boolean): Plugin {
  const local = isLocal ? ' http://127.0.0.1:* ws://127.0.0.1:*' : ''
  const policy = {
    'default-src': "'self'",
    'script-src': "'self' 'wasm-unsafe-eval'",
    'style-src': "'self' 'unsafe-inline'",
    'font-src': "'self' data:",
    'img-src': `'self' https: blob: data:${local}`,
    'media-src': `'self' https: blob: data:${local}`,
    'connect-src': `'self' https: wss: blob: data:${local}`,
    'frame-src': `https:${local}`,
    'worker-src': "'self' blob:",
    'object-src': "'none'",
    'base-uri': "'none'",
    'form-action': "'self'",
  }
  const content = Object.entries(policy)
    .map(([name, sources]) => `${name} ${sources}`)
    .join('; ')
  return {
    name: 'content-policy',
    // The development server puts scripts of its own into the page.
    apply: 'build',
    transformIndexHtml: () => [{ tag: 'meta', attrs: { 'http-equiv': 'Content-Security-Policy', content }, injectTo: 'head-prepend' }],
  }
}

/** Refuses a build that couldn't reach its service, or would take any server for it. */
function checkService({ gateways, trustedKeys }: WhitebrandValues, isLocal: boolean): void {
  if (gateways.length === 0) throw new Error('Set VITE_GATEWAYS to the address of the service, such as https://service.example.com')
  const wrong = gateways.find((address) => !isLocal && !/^https:\/\/[^\s?#]+$/.test(address))
  if (wrong) throw new Error(`VITE_GATEWAYS must be like https://service.example.com, not ${wrong}`)
  if (trustedKeys.length === 0) throw new Error(`Set VITE_TRUSTED_KEYS to the key of ${gateways}`)
  const noKey = trustedKeys.find((key) => !/^[\da-f]{64}$/i.test(key))
  if (noKey) throw new Error(`VITE_TRUSTED_KEYS must be 64 hexadecimal digits each, not ${noKey}`)
}

export default defineConfig(({ mode, command }) => {
  const env = { ...loadEnv(mode, root, 'VITE_'), ...process.env }
  const service = brandWith(env)
  const isLocal = service.gateways.every((address) => /^http:\/\/127\.0\.0\.1(:\d+)?$/.test(address))
  if (command === 'build') checkService(service, isLocal)
  return {
    base: './',
    publicDir: false,
    plugins: [react(), tailwindcss(), ownLanguages, staticFiles(), brandedPage, earlyLogin, fetchedAhead, contentPolicy(isLocal)],
    build: {
      target: 'es2022',
      assetsInlineLimit: 0,
      chunkSizeWarningLimit: 800,
      license: { fileName: 'licenses/packages.md' },
      // A part that is asked for on the way brings its own ones along. Safari would never again get one that was fetched ahead in vain, also
      // after a reload.
      modulePreload: { resolveDependencies: (_, files, { hostType }) => (hostType === 'html' ? files : []) },
      rolldownOptions: {
        // The preview page of the design system is built on request only.
        output: {
          codeSplitting: { includeDependenciesRecursively: false, groups: [{ name: togetherWith() }] },
          // Debian's nginx serves no `.mjs` as a script.
          assetFileNames: ({ names: [name] }) => `assets/[name]-[hash]${name?.endsWith('.mjs') ? '.js' : '[extname]'}`,
        },
        input: env.PREVIEW === 'only' ? ['preview.html'] : env.PREVIEW ? ['index.html', 'preview.html'] : ['index.html'],
      },
    },
  }
})
