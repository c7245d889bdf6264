import { appendFileSync, cpSync, createReadStream, existsSync, readdirSync } from 'node:fs'
import path from 'node:path'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig, loadEnv, type Plugin } from 'vite'

const root = import.meta.dirname

// Files whose names are known only at run time: address on the page, and where they stand.
const STATIC = {
  'emoji-data/img-apple-64': 'emoji-data/img-apple-64',
  'emoji-data/img-apple-160': 'emoji-data/img-apple-160',
  'emoji-data/animated': 'emoji-data/animated',
  pictures: 'buildAssets/pictures',
  'manifest.json': 'buildAssets/manifest.json',
  'first-paint.js': 'ui/kit/theme/first-paint.js',
  'service-worker.js': 'app/start/service-worker.js',
}

const TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.svg': 'image/svg+xml',
  '.js': 'text/javascript',
  '.json': 'application/json',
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
        if (existsSync(path.join(root, from))) cpSync(path.join(root, from), path.join(outDir, to), { recursive: true })
      // A browser looks for a new version by comparing this file, so it must change with every other.
      const parts = Object.keys(bundle)
        .filter((name) => name.startsWith('assets/'))
        .concat('first-paint.js', 'manifest.json')
        .concat(readdirSync(path.join(outDir, 'pictures')).map((name) => `pictures/${name}`))
        .sort()
      appendFileSync(path.join(outDir, 'service-worker.js'), `self.parts = ${JSON.stringify(parts)}\n`)
    },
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

export default defineConfig(({ mode, command }) => {
  const env = { ...loadEnv(mode, root, 'VITE_'), ...process.env }
  const gateways = env.VITE_GATEWAYS ?? env.VITE_GATEWAY ?? 'http://127.0.0.1'
  const isLocal = gateways.split(',').every((address) => ['127.0.0.1', 'localhost'].includes(new URL(address).hostname))
  // Without its key a program would take any server for its own.
  if (command === 'build' && !isLocal && !env.VITE_TRUSTED_KEYS) throw new Error(`Set VITE_TRUSTED_KEYS to the keys of ${gateways}`)
  return {
    base: './',
    publicDir: false,
    plugins: [react(), tailwindcss(), ownLanguages, staticFiles(), contentPolicy(isLocal)],
    build: {
      target: 'es2022',
      assetsInlineLimit: 0,
      chunkSizeWarningLimit: 800,
      rolldownOptions: {
        // The preview page of the design system is built on request only.
        input: env.PREVIEW === 'only' ? ['preview.html'] : env.PREVIEW ? ['index.html', 'preview.html'] : ['index.html'],
      },
    },
  }
})
