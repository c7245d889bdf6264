import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { chromium } from 'playwright-core'
import { createServer } from 'vite'
import { SendMessage, TextMessage } from '../../engine/schema'
import { type Gateway, startGateway } from '../../gateway'
import type { Row } from './run'

type InPage = typeof import('./app-in-page')

const DIALOGS = 2000

/** A gateway where one account has heard from many. */
async function busyGateway(): Promise<Gateway> {
  const gateway = await startGateway({ seed: 'small' })
  const { peer } = gateway.account(gateway.demo.phones[0])
  for (let person = 0; person < DIALOGS; person++) {
    const message = TextMessage({ text: 'Good morning', mentions: [] })
    gateway.account(`98935${1_000_000 + person}`, `Person ${person}`).call(SendMessage({ peer, rid: BigInt(person + 1), message }))
  }
  return gateway
}

const { ensureChromium } = createRequire(import.meta.url)('../setup.mjs') as { ensureChromium(): string | undefined }

export async function rows(): Promise<Row[]> {
  const executablePath = ensureChromium()
  if (!executablePath) return [{ name: 'Interface', value: 'not measured', note: 'needs a Chromium' }]
  const gateway = await busyGateway()
  process.env.VITE_GATEWAY = gateway.url.replace(/\/$/, '')
  process.env.VITE_TRUSTED_KEYS = gateway.publicKey
  const server = await createServer({
    root: path.resolve(import.meta.dirname, '../..'),
    // Its own, so that a page that is being developed keeps its packages.
    cacheDir: path.join(tmpdir(), 'tavrune-bench'),
    optimizeDeps: { entries: ['scripts/bench/app-in-page.ts'] },
    server: { port: 0, host: '127.0.0.1', hmr: false, watch: null },
    logLevel: 'error',
  })
  await server.listen()
  const browser = await chromium.launch({ executablePath, args: process.getuid?.() === 0 ? ['--no-sandbox'] : [] })
  try {
    const url = server.resolvedUrls!.local[0]!
    // The page is made up here, so the browser doesn't know that it comes from this machine as the gateway does.
    const page = await browser.newPage({ permissions: ['local-network-access'] })
    page.on('pageerror', (error) => console.error(error))
    await page.route(`${url}bench`, (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }))
    await page.goto(`${url}bench`)
    const measure = (name: keyof InPage, ...args: (string | number)[]) =>
      page.evaluate(
        async ([file, called, args]) => {
          const inPage = (await import(/* @vite-ignore */ file as string)) as Record<string, (...args: unknown[]) => Promise<number>>
          return inPage[called as string]!(...args!)
        },
        ['/scripts/bench/app-in-page.ts', name, args] as const,
      )

    await measure('clean')
    await measure('openConversation', 100) // warms up
    const many = await measure('openConversation', 100_000)
    const few = await measure('openConversation', 100)
    const loaded = await measure('load', 10_000)
    const items = await measure('loadItems', 2000)
    const dialogs = await measure('showDialogs', DIALOGS)
    await measure('clean')
    await page.reload()
    const first = await measure('logIn', DIALOGS, gateway.demo.phones[0].replaceAll(' ', ''), gateway.demo.code)
    await page.reload()
    const again = await measure('startAgain', DIALOGS)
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
      { name: 'Start with 2,000 conversations', value: ms(again), beside: ms(first), note: 'to load them after the login' },
    ]
  } finally {
    await browser.close()
    await server.close()
    await gateway.close()
  }
}
