import { createRequire } from 'node:module'
import { type CDPSession, chromium, type Page } from 'playwright-core'
import { MessageRead, SendMessage, TextMessage } from '../../engine/schema'
import { type Gateway, startGateway } from '../../gateway'
import { serveBuilt } from './built-page'
import type { Row } from './run'

const { ensureChromium } = createRequire(import.meta.url)('../setup.mjs') as { ensureChromium(): string | undefined }

const FEW = 'Few Words'
const MANY = 'Many Words'
const WORDS = 'The model is ready, سلام، فردا ساعت ده جلسه داریم و نقشه‌ها را می‌آوریم. Please bring the long cable too 🙏 '.repeat(3)

/** A conversation of two, with texts of one to a few lines. */
function talk(gateway: Gateway, phone: string, name: string, count: number): void {
  const sara = gateway.account(gateway.demo.phones[0])
  const other = gateway.account(phone, name)
  for (let n = 1; n <= count; n++) {
    const [from, to] = n % 2 ? [other, sara] : [sara, other]
    const text = `${n} ${WORDS.slice(0, 10 + ((n * 37) % 240))}`
    from.call(SendMessage({ peer: to.peer, rid: BigInt(phone) * 100_000n + BigInt(n), message: TextMessage({ text }) }))
  }
  sara.call(MessageRead({ peer: other.peer, date: Date.now() + 60_000 }))
}

const median = (times: readonly number[]) => times.toSorted((a, b) => a - b)[times.length >> 1]!

/** From the click to the picture with its messages. */
const open = (page: Page, name: string) =>
  page.evaluate(async (name) => {
    const frame = () => new Promise(requestAnimationFrame)
    const row = [...document.querySelectorAll<HTMLElement>('[data-testid=recent-item]')].find((one) => one.textContent.includes(name))!
    const start = performance.now()
    row.click()
    const isThere = () =>
      document.querySelector('[data-testid=dialog-title]')?.textContent === name && document.querySelectorAll('[data-rid]').length > 20
    while (!isThere()) await frame()
    await frame()
    return performance.now() - start
  }, name)

/** From the press on what a search has found to the picture that shows it. */
async function jump(page: Page, words: string): Promise<number> {
  await page.getByTestId('message-search-field').fill(words)
  await page.getByTestId('message-search-results').getByRole('button').filter({ hasText: words }).first().waitFor()
  await page.waitForTimeout(500)
  return page.evaluate(async (words) => {
    const start = performance.now()
    document.querySelector<HTMLElement>('[data-testid=message-search-results] button')!.click()
    const isThere = () => [...document.querySelectorAll('[data-rid]')].some((row) => row.textContent.includes(words))
    while (!isThere()) await new Promise(requestAnimationFrame)
    return performance.now() - start
  }, words)
}

/** Processor time of the page for each of so many messages that arrive at once. */
async function arrive(page: Page, processor: CDPSession, send: (text: string) => void, name: string, count = 100): Promise<number> {
  const used = async () => {
    const { processInfo } = await processor.send('SystemInfo.getProcessInfo')
    return processInfo.reduce((sum, { type, cpuTime }) => sum + (type === 'renderer' ? cpuTime * 1000 : 0), 0)
  }
  const before = await used()
  for (let n = 1; n <= count; n++) send(`${name} ${n}.`)
  await page.getByTestId('recent-item').getByText(`${name} ${count}.`).waitFor()
  await page.waitForTimeout(1000)
  const spent = (await used()) - before
  // A reader at the end stays at the first of more than he can have seen.
  if (await page.getByTestId('to-end').isVisible()) await page.getByTestId('to-end').click()
  await page.getByTestId('message-list').getByText(`${name} ${count}.`).waitFor()
  return spent / count
}

/** Up by so many pixels with each picture, for so long or to the first message. Gives the share of pictures that were dropped. */
const scrollUp = (page: Page, step: number, atMost = 600_000) =>
  page.evaluate(
    async ([step, atMost]) => {
      const list = document.querySelector('[data-testid=message-list]')!
      const start = performance.now()
      let last = start
      let frames = 0
      let dropped = 0
      while (last - start < atMost! && !document.querySelector('[data-testid=safe-notice]')) {
        list.scrollTop -= step!
        await new Promise(requestAnimationFrame)
        const now = performance.now()
        frames++
        dropped += Math.max(0, Math.round((now - last) / (1000 / 60)) - 1)
        last = now
      }
      return `${((dropped / (frames + dropped)) * 100).toFixed(1)} %`
    },
    [step, atMost],
  )

/** From the key to the frame that shows its letter. */
async function typeLetters(page: Page): Promise<number> {
  await page.getByTestId('compose-field').click()
  await page.evaluate(() => {
    const times: number[] = []
    Object.assign(window, { times })
    addEventListener(
      'keydown',
      ({ timeStamp }) => requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - timeStamp))),
      true,
    )
  })
  await page.keyboard.type('as quick as one writes', { delay: 60 })
  return median(await page.evaluate(() => (window as unknown as { times: number[] }).times))
}

export async function rows(): Promise<Row[]> {
  const executablePath = ensureChromium()
  if (!executablePath) return [{ name: 'Conversation', value: 'not measured', note: 'needs a Chromium' }]
  const gateway = await startGateway({ seed: 'small' })
  talk(gateway, '989350000001', FEW, 100)
  talk(gateway, '989350000002', MANY, 10_000)
  const server = await serveBuilt(gateway)
  const browser = await chromium.launch({ executablePath, args: process.getuid?.() === 0 ? ['--no-sandbox'] : [] })
  try {
    const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
    // The loader of this file names the functions that are sent into the page, with a helper that only it has.
    await page.addInitScript('globalThis.__name = (named) => named')
    await page.goto(server.url)
    await page.getByTestId('phone-number').fill(gateway.demo.phones[0].replaceAll(' ', '').slice(1))
    await page.keyboard.press('Enter')
    await page.getByTestId('login-code').fill(gateway.demo.code)
    await page.getByText(MANY).first().waitFor()
    await open(page, FEW)
    await scrollUp(page, 100_000)
    await open(page, MANY)
    await scrollUp(page, 100_000)
    await page.reload()
    await page.getByTestId('message-list').waitFor()

    const times: Record<string, number[]> = { [FEW]: [], [MANY]: [] }
    for (let round = 0; round < 9; round++) {
      for (const name of [FEW, MANY]) {
        const time = await open(page, name)
        if (round > 1) times[name]!.push(time)
        await page.waitForTimeout(600)
      }
    }
    const key = await typeLetters(page)
    const flicked = await scrollUp(page, 100, 15_000)
    const raced = await scrollUp(page, 400, 15_000)

    await page.getByTestId('to-end').click()
    await page.getByTestId('search-input').fill('1')
    await page.getByTestId('search-here').click()
    const jumps: Record<number, number[]> = { 500: [], 8500: [] }
    for (let round = 0; round < 5; round++)
      for (const back of [500, 8500]) jumps[back]!.push(await jump(page, `${10_000 - back - round * 80} ${WORDS.slice(0, 8)}`))
    await page.getByTestId('message-search-field').press('Escape')
    await page.getByTestId('to-end').click()

    const processor = await browser.newBrowserCDPSession()
    const sara = gateway.account(gateway.demo.phones[0])
    const many = gateway.account('989350000002', MANY)
    let sent = 0
    const send = (text: string) => many.call(SendMessage({ peer: sara.peer, rid: BigInt(++sent), message: TextMessage({ text }) }))
    const arrived: number[] = []
    for (let hundred = 0; hundred < 12; hundred++) arrived.push(await arrive(page, processor, send, `arrival ${hundred}`))
    const keyLater = await typeLetters(page)
    const ms = (time: number) => `${time.toFixed(0)} ms`
    return [
      {
        name: 'Jump to a message 8,500 back',
        value: ms(median(jumps[8500]!)),
        beside: ms(median(jumps[500]!)),
        note: '500 back; aim: the same within a fifth',
      },
      {
        name: 'Processor time of a message, when 100 arrive at once',
        value: `${median(arrived.slice(-4)).toFixed(1)} ms`,
        beside: `${median(arrived.slice(0, 4)).toFixed(1)} ms`,
        note: '1,000 arrivals before; aim: the same within a fifth, at most 5 ms',
      },
      { name: 'A key in the composer after 1,200 arrivals', value: ms(keyLater), beside: ms(key), note: 'before them' },
      {
        name: 'Show a conversation of 10,000 messages',
        value: ms(median(times[MANY]!)),
        beside: ms(median(times[FEW]!)),
        note: 'of 100; aim: the same within a fifth',
      },
      { name: 'A key in the composer to the next picture', value: ms(key) },
      {
        name: 'Frames dropped while 10,000 messages are scrolled',
        value: flicked,
        beside: raced,
        note: 'at 8 screens a second; beside it, at 30',
      },
    ]
  } finally {
    await browser.close()
    await server.close()
    await gateway.close()
  }
}
