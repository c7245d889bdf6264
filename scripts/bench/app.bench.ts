import { createRequire } from 'node:module'
import path from 'node:path'
import { chromium } from 'playwright-core'
import { createServer } from 'vite'
import type { Row } from './run'

type InPage = typeof import('./app-in-page')

const { ensureChromium } = createRequire(import.meta.url)('../setup.mjs') as { ensureChromium(): string | undefined }

export async function rows(): Promise<Row[]> {
  const executablePath = ensureChromium()
  if (!executablePath) return [{ name: 'Interface', value: 'not measured', note: 'needs a Chromium' }]
  const server = await createServer({
    root: path.resolve(import.meta.dirname, '../..'),
    server: { port: 0, host: '127.0.0.1' },
    logLevel: 'error',
  })
  await server.listen()
  const browser = await chromium.launch({ executablePath, args: process.getuid?.() === 0 ? ['--no-sandbox'] : [] })
  try {
    const url = server.resolvedUrls!.local[0]!
    const page = await browser.newPage()
    page.on('pageerror', (error) => console.error(error))
    await page.route(`${url}bench`, (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }))
    await page.goto(`${url}bench`)
    const measure = (name: keyof InPage, count = 0) =>
      page.evaluate(
        async ([file, called, argument]) => {
          const inPage = (await import(/* @vite-ignore */ file as string)) as Record<string, (count: number) => Promise<number>>
          return inPage[called as string]!(argument as number)
        },
        ['/scripts/bench/app-in-page.ts', name, count] as const,
      )

    await measure('clean')
    await measure('openConversation', 100) // warms up
    const many = await measure('openConversation', 100_000)
    const few = await measure('openConversation', 100)
    const loaded = await measure('load', 10_000)
    const items = await measure('loadItems', 2000)
    const dialogs = await measure('showDialogs', 2000)
    await measure('clean')
    const ms = (time: number) => `${time.toFixed(time < 10 ? 1 : 0)} ms`
    return [
      {
        name: 'Open a conversation of 100,000 stored messages',
        value: ms(many),
        beside: ms(few),
        note: 'of 100; aim: the same within a fifth',
      },
      { name: '10,000 loaded messages into the database', value: ms(loaded) },
      { name: "2,000 items into a group's tables and its open view", value: ms(items) },
      { name: 'Take a list of 2,000 conversations', value: ms(dialogs) },
    ]
  } finally {
    await browser.close()
    await server.close()
  }
}
