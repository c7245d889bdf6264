/*
 * Starts a browser and a Vite server over the source tree, opens an empty page and has it import
 * the functions to be measured. Each number travels back through page.evaluate and becomes a row.
 * The rows are yielded one by one, as soon as each is measured, and the browser and the server are
 * closed even if a step throws.
 */
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createServer } from 'vite'
import { guard, launch } from './program'
import { compared, milliseconds, type Row } from './row'

// The databases below the screens, in a real browser.

type InPage = typeof import('./app-in-page')

export async function* rows(): AsyncGenerator<Row> {
  const browser = await launch()
  const server = await createServer({
    root: path.resolve(import.meta.dirname, '../..'),
    // Its own, so that a page that is being developed keeps its packages.
    cacheDir: path.join(tmpdir(), 'tavrune-bench'),
    optimizeDeps: { entries: ['scripts/bench/app-in-page.ts'] },
    server: { port: 0, host: '127.0.0.1', hmr: false, watch: null },
    logLevel: 'error',
  })
  try {
    await server.listen()
    // Port 0 lets the system choose, so the address is known only after listen().
    const url = server.resolvedUrls!.local[0]!
    const page = await browser.newPage()
    const step = guard(page)
    // An empty document on the server's own origin: the import below then reaches Vite, and no
    // screen of the app runs beside the measurement.
    await page.route(`${url}bench`, (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }))
    await page.goto(`${url}bench`)
    const measure = (called: keyof InPage, count: number) =>
      step(`${called}(${count})`, () =>
        page.evaluate(
          async ([file, called, count]) => {
            // The browser keeps a module it has imported, so the set-up at its top runs once for
            // all measurements.
            const inPage = (await import(/* @vite-ignore */ file)) as Record<string, (count: number) => Promise<number>>
            return inPage[called]!(count)
          },
          ['/scripts/bench/app-in-page.ts', called, count] as const,
        ),
      )

    await measure('openConversation', 100) // warms up
    const many = await measure('openConversation', 100_000)
    yield compared('Opening a conversation of 100,000 stored messages, and of 100', many, await measure('openConversation', 100), 1.2)
    yield { name: '10,000 loaded messages into the database', value: milliseconds(await measure('load', 10_000)) }
    yield { name: "2,000 items into a group's tables and its open view", value: milliseconds(await measure('loadItems', 2000)) }
    yield { name: 'A list of 2,000 conversations into the state', value: milliseconds(await measure('showDialogs', 2000)) }
  } finally {
    await browser.close()
    await server.close()
  }
}
