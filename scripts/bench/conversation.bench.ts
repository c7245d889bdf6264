/*
 * Plays a day in a page that is logged in to a gateway with two conversations, a short and a long
 * one. It opens them by turns, types, scrolls, jumps to search results and takes in 1,200 new
 * messages. The steps build on each other: the scroll to the top loads the history that later
 * steps read, and the second typing is compared with the first. Times are taken inside the page,
 * except for arrivals, which count processor time.
 */
import type { Page } from 'playwright-core'
import { SendMessage, TextMessage } from '../../engine/schema'
import type { SmallCast } from '../../gateway/seed/small'
import { logIn, startProgram, type Viewer } from './program'
import { compared, type Row } from './row'

// One long conversation, read and written in for a day.

const FEW = 'Few Words'
const MANY = 'Many Words'
const MESSAGES = 5000
/** How far back the jumps go. */
const [NEAR, FAR] = [500, 4000]
const AIM = 1.2
/**
 * Both writing directions and an emoji, so that laying out a text costs what mixed texts cost. It
 * is longer than the longest piece that talk() cuts from it.
 */
const WORDS = 'The model is ready, سلام، فردا ساعت ده جلسه داریم و نقشه‌ها را می‌آوریم. Please bring the long cable too 🙏 '.repeat(3)

/** A conversation of two, with texts of one to a few lines. */
function talk({ scene, sara }: SmallCast, phone: string, name: string, count: number): void {
  const [first = '', last = ''] = name.split(' ')
  const other = scene.ago(24 * 7).person(phone, first, last, first)
  const chat = scene.between(sara, other)
  // Lengths run from 10 to 249 and repeat only after 240 messages: the first has 47 characters of
  // WORDS, the second 84, the seventh 29. The number in front makes each text unique, which the
  // jumps rely on.
  for (let n = 1; n <= count; n++) scene.say(chat, n % 2 ? other : sara, `${n} ${WORDS.slice(0, 10 + ((n * 37) % 240))}`)
  scene.read(sara, chat)
}

/** Whatever else the machine does only adds to a time. */
const least = (times: readonly number[]) => Math.min(...times)
const median = (times: readonly number[]) => times.toSorted((a, b) => a - b)[times.length >> 1]!

/** From the click to the picture with its messages. */
const open = (page: Page, name: string) =>
  page.evaluate(async (name) => {
    const frame = () => new Promise(requestAnimationFrame)
    // Looked up before the clock starts, so that the search for the row isn't counted.
    const row = [...document.querySelectorAll<HTMLElement>('[data-testid=recent-item]')].find((one) => one.textContent.includes(name))!
    const start = performance.now()
    row.click()
    // The title alone isn't enough, as it may change before the messages are there; more than 20
    // rows have to be in the document as well.
    const isThere = () =>
      document.querySelector('[data-testid=dialog-title]')?.textContent === name && document.querySelectorAll('[data-rid]').length > 20
    while (!isThere()) await frame()
    // Animation callbacks run before their frame is painted, so the picture with the messages is
    // out only by the next one.
    await frame()
    return performance.now() - start
  }, name)

/** From the press on what a search has found to the picture that shows it. */
async function jump(page: Page, words: string): Promise<number> {
  await page.getByTestId('message-search-field').fill(words)
  await page.getByTestId('message-search-results').getByRole('button').filter({ hasText: words }).first().waitFor()
  // Lets the work that the search itself caused die down before the press is timed.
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
async function arrive({ page, worked, whenQuiet }: Viewer, send: (text: string) => void, name: string, count = 100): Promise<number> {
  // Work left over from an earlier step would otherwise be charged to the messages.
  await whenQuiet()
  const before = await worked()
  // The full stop ends the number, so that waiting for 10 isn't satisfied by 100.
  for (let n = 1; n <= count; n++) send(`${name} ${n}.`)
  await page.getByTestId('recent-item').getByText(`${name} ${count}.`).waitFor()
  await whenQuiet()
  // Read before the click below, so that going to the end isn't part of the price.
  const spent = (await worked()) - before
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
        // A fixed step for each picture, so the speed depends on the frame rate: 100 pixels are
        // 6,000 a second at 60 frames.
        list.scrollTop -= step!
        await new Promise(requestAnimationFrame)
        const now = performance.now()
        frames++
        // A gap is counted in sixtieths of a second, less the one that is due. 50 ms are three, so
        // two pictures were dropped; 17 ms are one, so none.
        dropped += Math.max(0, Math.round((now - last) / (1000 / 60)) - 1)
        last = now
      }
      // Dropped pictures are part of the whole: 290 shown and 10 dropped give 3.3 %.
      return `${((dropped / (frames + dropped)) * 100).toFixed(1)} %`
    },
    [step, atMost],
  )

/** From the key to the frame that shows its letter. */
async function typeLetters(page: Page): Promise<number> {
  await page.getByTestId('compose-field').click()
  await page.evaluate(() => {
    const times: number[] = []
    // Kept on the window, because the evaluate after the typing can't see this one's variables. A
    // second call puts a new array there, while the first call's listener goes on filling its own.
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

export async function* rows(): AsyncGenerator<Row> {
  const [fewPhone, manyPhone] = ['989350000001', '989350000002']
  const program = await startProgram((cast) => {
    talk(cast, fewPhone, FEW, 100)
    talk(cast, manyPhone, MANY, MESSAGES)
  })
  try {
    const { gateway } = program
    const viewer = await program.open()
    const { page, step } = viewer
    await step('The login', () => logIn(viewer, gateway.demo.phones[0], gateway.demo.code))
    await step('Loading both conversations', async () => {
      for (const name of [FEW, MANY]) {
        await open(page, name)
        // Steps this large reach the first message quickly, and on the way the whole history is
        // loaded. The reload then empties the page's memory, so the rounds below start from what
        // was stored.
        await scrollUp(page, 100_000)
      }
      await page.reload()
      await page.getByTestId('message-list').waitFor()
    })

    const times: Record<string, number[]> = { [FEW]: [], [MANY]: [] }
    for (let round = 0; round < 9; round++) {
      // By turns, so that a machine that slows down in between weighs on both alike.
      for (const name of [FEW, MANY]) {
        const time = await step(`Showing "${name}"`, () => open(page, name))
        // Rounds 0 and 1 only warm up; seven times are left for each name.
        if (round > 1) times[name]!.push(time)
        await page.waitForTimeout(400)
      }
    }
    yield compared(`Showing a conversation of ${MESSAGES} messages, and of 100`, least(times[MANY]!), least(times[FEW]!), AIM)

    const key = await step('Typing', () => typeLetters(page))
    const flicked = await step('Scrolling', () => scrollUp(page, 100, 5000))
    const raced = await step('Scrolling faster', () => scrollUp(page, 400, 5000))
    yield { name: 'Frames dropped in scrolling 8 screens a second, and 30', value: flicked, beside: raced }

    await step('Opening the search', async () => {
      await page.getByTestId('to-end').click()
      await page.getByTestId('search-input').fill('1')
      await page.getByTestId('search-here').click()
    })
    const jumps: Record<number, number[]> = { [NEAR]: [], [FAR]: [] }
    for (let round = 0; round < 5; round++) {
      for (const back of [NEAR, FAR]) {
        // A new target each round, so that none has been shown by an earlier jump: 500 back gives
        // 4500, 4420 and so on to 4180, 4000 back gives 1000 to 680. Eight characters of WORDS are
        // in each message, as the shortest has ten.
        const words = `${MESSAGES - back - round * 80} ${WORDS.slice(0, 8)}`
        jumps[back]!.push(await step(`Jumping ${back} messages back`, () => jump(page, words)))
      }
    }
    yield compared(`A jump ${FAR} messages back, and ${NEAR}`, least(jumps[FAR]!), least(jumps[NEAR]!), AIM)

    await step('Leaving the search', async () => {
      await page.getByTestId('message-search-field').press('Escape')
      await page.getByTestId('to-end').click()
    })
    const sara = gateway.account(gateway.demo.phones[0])
    const many = gateway.account(manyPhone)
    let sent = 0
    // Called on the gateway directly, without a second browser. The counter gives each message a
    // rid of its own, also across the hundreds.
    const send = (text: string) => many.call(SendMessage({ peer: sara.peer, rid: BigInt(++sent), message: TextMessage({ text }) }))
    const arrived: number[] = []
    for (let hundred = 0; hundred < 12; hundred++)
      arrived.push(await step('A hundred arrivals', () => arrive(viewer, send, `arrival ${hundred}`)))
    // The best of the first four hundreds against the best of the last four, so one disturbed
    // hundred decides neither side.
    const [first, last] = [least(arrived.slice(0, 4)), least(arrived.slice(-4))]
    yield compared('Processor time of one of 100 arrivals, after 1,000 others, and before them', last, first, AIM)
    yield compared(
      'A key in the composer after 1,200 arrivals, and before them',
      await step('Typing again', () => typeLetters(page)),
      key,
      AIM,
    )
  } finally {
    await program.close()
  }
}
