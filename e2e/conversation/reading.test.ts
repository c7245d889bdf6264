/*
 * Drives one logged-in page through a long conversation while the test itself writes as the other
 * account, straight through the gateway. Setup fills the conversation before the page opens, so
 * login meets a full history that ends in unread messages. The tests build on one another: they
 * share the page, the friend and the messages written so far, and several of them leave the list
 * scrolled to where the next one begins. The last test stands apart, with two pages of another
 * account on a delayed gateway.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { MessageRead, SendMessage, TextMessage } from '../../engine/schema'
import type { Account } from '../../gateway'
import { logIn, type Program, startProgram } from '../program'

// Somebody reads a long conversation while more of it arrives at both ends.

const UNREAD = 60
let program: Program
let page: Page
let friend: Account
/**
 * One counter serves the writes to every conversation here, so no two messages share a rid. It is
 * raised before use: the first message gets 7_000_000_001n.
 */
let lastRid = 7_000_000_000n

const write = (from: Account, to: Account, text: string) =>
  from.call(SendMessage({ peer: to.peer, rid: ++lastRid, message: TextMessage({ text }) }))

beforeAll(async () => {
  program = await startProgram()
  const sara = program.gateway.account(program.gateway.demo.phones[0])
  friend = program.gateway.account('989350000009', 'Long Talk')
  // The length follows n, so that rows differ in height: n = 7 repeats the words once, n = 13
  // seven times. The dot after the number keeps "unread 1." from matching "unread 11.".
  const line = (n: number) => `${n}. ${'یک خط دیگر، and some more words. '.repeat(1 + (n % 7))}`
  // Written first and therefore the oldest. The search test relies on it being more than 400
  // messages away from the end.
  write(friend, sara, 'The key is under the plant')
  for (let n = 1; n <= 400; n++) write(friend, sara, line(n))
  write(sara, friend, 'the last of mine')
  for (let n = 1; n <= UNREAD; n++) write(friend, sara, `unread ${line(n)}`)
  page = await program.open()
  await logIn(page, '9121111111')
})
// If the start itself failed, program is undefined; the question mark keeps a second error from
// covering the first.
afterAll(() => program?.close())

const list = () => page.getByTestId('message-list')

/** How far the row with a text stands below the top of the list. */
const placeOf = (text: string) =>
  list().evaluate((frame, text) => {
    // Takes the first row in document order that contains the text, so a text must be distinctive
    // enough. A row that is not in the document gives null, which is how callers tell "not loaded"
    // from a place.
    const row = [...frame.querySelectorAll('[data-rid]')].find((one) => one.textContent?.includes(text))
    return row ? row.getBoundingClientRect().top - frame.getBoundingClientRect().top : null
  }, text)

/** The button goes once one is there. Whoever scrolls on sooner is still led back. */
async function goToEnd() {
  await page.getByTestId('to-end').click()
  await page.getByTestId('to-end').waitFor({ state: 'detached' })
}

test('it opens where the unread messages begin', async () => {
  await page.getByText('Long Talk').first().click()
  await page.getByTestId('unread-divider').waitFor()
  expect(Math.abs((await placeOf('unread 1.'))!)).toBeLessThan(2)
  await expect.poll(() => page.getByTestId('to-end').innerText()).not.toBe('')
})

test('older messages and new ones leave the reader where he is, to the pixel', async () => {
  // The whole loop runs inside the page, so positions are read between frames without a round trip
  // to the test.
  const moved = await list().evaluate(async (frame) => {
    let most = 0
    for (let screen = 0; screen < 12; screen++) {
      // Four fifths of a screen at a time, so that a fifth of what was in view stays in view.
      frame.scrollTop -= frame.clientHeight * 0.8
      // The element itself is held, not its text. Were the row taken out of the document, its top
      // would read 0 and count as a shift of more than 200.
      const row = [...frame.querySelectorAll('[data-rid]')].find((one) => one.getBoundingClientRect().top > 200)!
      const top = row.getBoundingClientRect().top
      // Read after the scroll, so a later change of it means that rows were added or laid out
      // anew.
      const height = frame.scrollHeight
      // The watch lasts at least 300 ms (1500 - 1200) and at most 1500 ms. Between the two it ends
      // as soon as the height has changed.
      const until = performance.now() + 1500
      // Long enough for what is loaded now to come in above.
      while (performance.now() < until && (frame.scrollHeight === height || performance.now() < until - 1200)) {
        await new Promise(requestAnimationFrame)
        // The largest shift of any frame is kept, so a jump that is corrected one frame later
        // still fails the test.
        most = Math.max(most, Math.abs(row.getBoundingClientRect().top - top))
      }
    }
    return most
  })
  expect(moved).toBe(0)

  const middle = await list().evaluate((frame) => {
    const row = [...frame.querySelectorAll('[data-rid]')].find((one) => one.getBoundingClientRect().top > 200)!
    // The top is taken relative to the list, as placeOf does, so that the two numbers can be
    // compared exactly.
    return { text: row.textContent!.slice(0, 12), top: row.getBoundingClientRect().top - frame.getBoundingClientRect().top }
  })
  const sara = program.gateway.account(program.gateway.demo.phones[0])
  write(friend, sara, 'news from below')
  // The conversation list tells that the message has come, without moving the reader's view to it.
  await page.getByTestId('recent-item').getByText('news from below').waitFor()
  expect(await placeOf(middle.text)).toBe(middle.top)
})

test('one button leads to the newest messages, which are read then; one’s own message too', async () => {
  await goToEnd()
  await list().getByText('news from below').waitFor()
  const row = page.getByTestId('recent-item').filter({ hasText: 'Long Talk' })
  // The row's text ends in its unread count. Two Persian digits at the very end mean ten or more,
  // so this waits until the count is below ten or gone.
  await expect.poll(() => row.innerText()).not.toMatch(/[۰-۹]{2}$/)

  // Away from the end again, so that the button is back. Below it has to go without being pressed,
  // just because an own message was sent.
  await list().evaluate((frame) => frame.scrollBy(0, -3000))
  await page.getByTestId('to-end').waitFor()
  await page.getByTestId('compose-field').fill('my answer')
  await page.getByTestId('compose-field').press('Enter')
  await list().getByText('my answer').waitFor()
  await page.getByTestId('to-end').waitFor({ state: 'detached' })
})

test('the keyboard stays in the list when a dialog closes, and when its message is deleted', async () => {
  // Gives the text of the row that holds the focus, or else the tag of whatever has it, so that a
  // failed poll says where the focus went.
  const focused = () => page.evaluate(() => document.activeElement?.closest('[data-rid]')?.textContent ?? document.activeElement?.tagName)
  // Needs the focus on a message row: the first Enter opens its menu, the second presses the
  // delete entry and brings up the dialog.
  const askToDelete = async () => {
    await page.keyboard.press('Enter')
    await page.getByTestId('message-delete').focus()
    await page.keyboard.press('Enter')
    // It is there for people once it has the keyboard.
    await page.getByTestId('delete-message-modal').locator('button:focus').waitFor()
  }
  await list().focus()
  await page.keyboard.press('ArrowUp')
  await expect.poll(focused).toContain('my answer')
  await askToDelete()
  // Giving up must return the focus to the same row, or the second askToDelete would press Enter
  // somewhere else.
  await page.keyboard.press('Escape')
  await expect.poll(focused).toContain('my answer')
  await askToDelete()
  // The dialog does not open with the focus on the button that deletes; one Tab leads there.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await list().getByText('my answer').waitFor({ state: 'detached' })
  // The row that had the focus is gone, so its neighbour takes over, which is now the newest
  // message.
  await expect.poll(focused).toContain('news from below')
})

test('words lead to the message that holds them, however old it is', async () => {
  // Written in other case than the message, which says "under": the search has to ignore case.
  await page.getByTestId('search-input').fill('UNDER the plant')
  await page.getByTestId('search-here').click()
  await page.getByTestId('message-search-results').getByRole('button').click()
  await list().getByText('The key is under the plant').waitFor()
  await page.getByTestId('message-search-field').press('Escape')
  await page.getByTestId('message-search').waitFor({ state: 'detached' })
  expect(program.complaints).toEqual([])
})

test('what arrived while nobody looked waits at its first message', async () => {
  const show = (state: string) =>
    page.evaluate((state) => {
      // An own property on the document hides the inherited getter. It must be configurable, or
      // the second call could not define it again. Defining it fires nothing, so the event is sent
      // by hand.
      Object.defineProperty(document, 'visibilityState', { value: state, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, state)
  await goToEnd()
  await list().getByText('news from below').waitFor()
  await show('hidden')
  const sara = program.gateway.account(program.gateway.demo.phones[0])
  for (let n = 1; n <= 40; n++) write(friend, sara, `meanwhile ${n}.`)
  // The fortieth is the last one written. Once it shows, the page becomes visible with all of them
  // waiting.
  await page.getByTestId('recent-item').getByText('meanwhile 40.').waitFor()
  await show('visible')
  await page.getByTestId('unread-divider').waitFor()
  // The first of them may not lie above the upper edge, where the reader would miss it.
  expect(await placeOf('meanwhile 1.')).toBeGreaterThanOrEqual(0)
  // Matches ۱۰ to ۳۹: of the forty, at least one has been read by being in view, and at least ten
  // are still left.
  await expect.poll(() => page.getByTestId('to-end').innerText()).toMatch(/^[۱-۳][۰-۹]$/)
  // Words that were looked for lead past some of them: nobody has seen those.
  const left = await page.getByTestId('to-end').innerText()
  await page.getByTestId('search-messages').click()
  await page.getByTestId('message-search-field').fill('meanwhile 20.')
  await page.getByTestId('message-search-results').getByRole('button').click()
  await expect.poll(() => placeOf('meanwhile 20.')).not.toBe(null)
  // Time in which the messages passed over could wrongly be marked as read. The count in the
  // conversation list has to be the same afterwards.
  await page.waitForTimeout(1000)
  expect(await page.getByTestId('recent-item').filter({ hasText: 'Long Talk' }).innerText()).toContain(left)
  await page.getByTestId('message-search-field').press('Escape')
  await goToEnd()
  await list().getByText('meanwhile 40.').waitFor()
  // Leaves the reader far above the end, because goToEnd in the next test needs the button to be
  // there.
  await list().evaluate((frame) => frame.scrollBy(0, -6000))
})

test('in a window beside the one that somebody works in, news stay unread until he is back', async () => {
  const look = (isLookedAt: boolean) =>
    page.evaluate((isLookedAt) => {
      // The page stays visible and loses only the focus. Replacing hasFocus covers code that asks,
      // the event covers code that listens.
      document.hasFocus = () => isLookedAt
      dispatchEvent(new Event(isLookedAt ? 'focus' : 'blur'))
    }, isLookedAt)
  // The count is the number on the last line of the row's text. Without one the result is
  // undefined, not zero.
  const unread = async () => /\n([۰-۹]+)\s*$/.exec(await page.getByTestId('recent-item').first().innerText())?.[1]
  await goToEnd()
  await expect.poll(unread).toBe(undefined)
  await look(false)
  write(friend, program.gateway.account(program.gateway.demo.phones[0]), 'call me')
  await list().getByText('call me').waitFor()
  await expect.poll(unread).toBe('۱')
  // Longer than it takes to mark what is in view.
  await page.waitForTimeout(600)
  // Asked a second time, because the poll above would also pass if the count showed only for a
  // moment.
  expect(await unread()).toBe('۱')
  await look(true)
  await expect.poll(unread).toBe(undefined)
  // Back among older messages, so that the next test has rows above and below the one it follows.
  await list().evaluate((frame) => frame.scrollBy(0, -6000))
})

test('turning the device moves nothing, and a voice note is recorded on', async () => {
  // The first row whose top lies below the upper edge of the list, by its first twelve characters.
  // It is the mark that has to survive each turn.
  const inView = () =>
    list().evaluate((frame) => {
      const row = [...frame.querySelectorAll('[data-rid]')].find(
        (one) => one.getBoundingClientRect().top > frame.getBoundingClientRect().top,
      )!
      return row.textContent!.slice(0, 12)
    })
  const sizes = [
    [1024, 768],
    [768, 1024],
    [400, 850],
    [850, 400],
    [1280, 800],
  ] as const
  const text = await inView()
  // Each size starts from the place the last one left, so small shifts would add up. A row that is
  // no longer there counts as infinitely far away; as null it would become 0 in Math.abs and pass.
  for (const [width, height] of sizes) {
    await page.setViewportSize({ width, height })
    await page.waitForTimeout(300)
    // A busy page takes longer to lay out its rows anew.
    await expect.poll(async () => Math.abs((await placeOf(text)) ?? Number.POSITIVE_INFINITY)).toBeLessThan(300)
  }
  await page.setViewportSize({ width: 400, height: 850 })
  const microphone = (await page.getByTestId('voice-recorder').boundingBox())!
  await page.mouse.move(microphone.x + 10, microphone.y + 10)
  // The button stays down until after the turn, although the recorder moves away from under the
  // pointer. The release must still end the recording and bring up the dialog.
  await page.mouse.down()
  await page.getByTestId('recording-mark').waitFor()
  await page.setViewportSize({ width: 1000, height: 400 })
  await page.waitForTimeout(1000)
  await page.mouse.up()
  await page.getByRole('dialog').waitFor()
  expect(program.complaints).toEqual([])
})

test('on a slow line nobody’s unread messages are lost, however many, and each device knows where to go on', async () => {
  const { gateway } = program
  const omid = gateway.account('989350000077', 'Omid Slow')
  const sara = gateway.account(gateway.demo.phones[0])
  for (let n = 1; n <= 400; n++) write(sara, omid, `before ${n}.`)
  // Many messages of one moment are dated a little ahead.
  omid.call(MessageRead({ peer: sara.peer, date: Date.now() + 1000 }))
  // Waits past the read mark, which lies 1000 ms ahead. Otherwise the first of the next 900 would
  // be dated before it and count as read.
  await new Promise((done) => setTimeout(done, 1100))
  for (let n = 1; n <= 900; n++) write(sara, omid, `unread ${n}.`)
  // Set only after the 1300 messages are written, so that the delay meets the two devices while
  // they log in and load.
  gateway.delay = 400
  const open = async () => {
    const device = await program.open()
    await logIn(device, '9350000077')
    return { device, row: device.getByTestId('recent-item').first(), list: device.getByTestId('message-list') }
  }
  const [desk, phone] = await Promise.all([open(), open()])
  await desk.row.click()
  await desk.list.getByText('unread 1.').waitFor()
  // Reads the phone's count while the desk does the reading. A row without a line of digits gives
  // an empty string, and so 0.
  const count = async () => {
    const badge = (await phone.row.innerText()).split('\n').find((line) => /^[۰-۹]+$/.test(line)) ?? ''
    // Persian digits start at U+06F0: "۸۹۰" becomes "890" and then the number 890.
    return Number(badge.replace(/./g, (digit) => String(digit.charCodeAt(0) - 0x6f0)))
  }
  await expect.poll(count).toBeLessThan(900)
  // Opening the conversation may mark only what was in view. A count of 850 or less would mean
  // that messages nobody saw were taken as read.
  expect(await count()).toBeGreaterThan(850)
  // With 880 left, for example, the desk has read 20, and the phone must open at message 900 - 880
  // + 1 = 21.
  const left = await count()
  await phone.row.click()
  await phone.list.getByText(`unread ${900 - left + 1}.`).waitFor()
  expect(await phone.device.getByTestId('unread-divider').count()).toBe(1)
  await phone.device.getByTestId('to-end').click()
  await phone.list.getByText('unread 900.').waitFor()
  // What is read on the phone reaches the desk, whose button then shows no count, although the
  // desk itself has not moved.
  await expect.poll(() => desk.device.getByTestId('to-end').innerText()).toBe('')
  gateway.delay = 0
  expect(program.complaints).toEqual([])
})
