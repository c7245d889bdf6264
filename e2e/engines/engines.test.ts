/*
 * Takes one person through login, writing, undo, a file, a project with tasks, scrolling and a
 * payment, once in Firefox and once in WebKit. Each engine gets a program with a gateway of its
 * own, which lets the two run at the same time. Within a run the steps share one page, and later
 * ones build on what earlier ones left open. The helpers measure inside the page, where the real
 * layout is, and return plain values for the test to compare.
 */
import type { Page } from 'playwright-core'
import { test } from 'vitest'
import { SendMessage, TextMessage } from '../../engine/schema'
import type { SmallCast } from '../../gateway/seed/small'
import { logIn, startProgram } from '../program'

// One short way through the program in the browsers that the other tests don't open.

/** Persian texts that are wider or narrower than the same text by itself: their letters have come apart. */
const tornTexts = (page: Page) =>
  page.evaluate(() => {
    const torn: string[] = []
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
    const alone = document.body.appendChild(document.createElement('span'))
    Object.assign(alone.style, { position: 'absolute', whiteSpace: 'pre' })
    while (texts.nextNode()) {
      const text = texts.currentNode as Text
      // The measuring span hangs in the body too, so the walker would come to its text as well. Of
      // the others, those count that begin with two characters from U+0620 to U+06FF: "باغ" is
      // measured, "Dig" is not.
      if (alone.contains(text) || !/^[\u0620-\u06ff]{2}/.test(text.data)) continue
      const place = document.createRange()
      place.selectNode(text)
      const { font, letterSpacing } = getComputedStyle(text.parentElement!)
      // `font` doesn't include the letter spacing, so that is copied by itself; otherwise spaced
      // text would look torn.
      Object.assign(alone.style, { font, letterSpacing })
      alone.textContent = text.data
      const { width, height } = place.getBoundingClientRect()
      const line = alone.getBoundingClientRect()
      // Hidden text has no width, and text of one and a half lines or more has wrapped, so neither
      // can be compared with the copy on one line. Two pixels are tolerated: 80 against 81.5
      // passes, 80 against 83 is torn.
      if (width > 0 && height < line.height * 1.5 && Math.abs(width - line.width) > 2) torn.push(text.data)
    }
    alone.remove()
    return torn
  })

/** How far something that somebody reads in a list moves when others come and go above it. */
const moveWhileReading = (page: Page) =>
  page.evaluate(async () => {
    // The page hears that a list was scrolled when it is drawn next, however long that takes.
    const rest = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 400)))
    const row = () => Object.assign(document.createElement('p'), { textContent: 'news', style: 'height: 50px; margin: 0' })
    const list = Object.assign(document.createElement('div'), { style: 'position: fixed; inset: 0; overflow-y: auto' })
    list.append(...Array.from({ length: 50 }, row))
    document.body.append(list)
    // Rows are 50 px high, so 1010 lies 10 px inside row 20. Row 21, counted from 0, begins at
    // 1050 and is in sight, 40 px below the edge.
    list.scrollTop = 1010
    await rest()
    const read = list.children[21]!
    const moves: number[] = []
    const before = read.getBoundingClientRect().top
    // Two rows come in above, then one goes. Both places are compared with the same `before`: a
    // list that doesn't make up for it would give [100, 50], one that holds its place gives [0,
    // 0].
    for (const change of [() => list.prepend(row(), row()), () => list.firstElementChild!.remove()]) {
      change()
      await rest()
      moves.push(read.getBoundingClientRect().top - before)
    }
    list.remove()
    return moves
  })

/** Colleagues enough for a list that has to be scrolled. */
const COLLEAGUES = Array.from({ length: 12 }, (_, n) => `0935 000 00${10 + n}`)

/** How far the list of conversations is scrolled, or to be scrolled. */
const scrollConversations = (page: Page, to?: number) =>
  page
    .getByTestId('recent-item')
    .first()
    .evaluate((row, to) => {
      // Climbs from the row to the nearest ancestor whose content is more than a pixel taller than
      // itself. If nothing scrolls, the climb leaves the document and throws.
      let list = row.parentElement!
      while (list.scrollHeight <= list.clientHeight + 1) list = list.parentElement!
      if (to !== undefined) list.scrollTop = to
      // Read back rather than repeated, since the browser limits what it is given to the range it
      // can scroll.
      return list.scrollTop
    }, to)

test.concurrent.for(['firefox', 'webkit'] as const)('people work in %s', async (engine, { skip, expect }) => {
  // The variable is searched as text: `firefox,webkit` skips both, and without it nothing is
  // skipped.
  skip(Boolean(process.env.MISSING_ENGINES?.includes(engine)), 'not on this machine')
  // The number in a colleague's name is the index into `COLLEAGUES`. `firstInSight` reads it from
  // the row, and the test finds the phone of the writer by it.
  const seed = ({ scene, sara }: SmallCast) => {
    for (const [n, phone] of COLLEAGUES.entries()) {
      const colleague = scene.person(phone, `Colleague ${n}`, 'X', `colleague_${n}`)
      scene.talk(scene.between(sara, colleague), [[colleague, 'Hello']])
    }
  }
  const program = await startProgram({ seed }, engine)
  const page = await program.open()
  await logIn(page, '9121111111')
  await page.getByTestId('recent-item').filter({ hasText: 'Daniel' }).click()
  const field = page.getByTestId('compose-field')
  const bubble = (text: string) => page.getByTestId('bubble').filter({ hasText: text })
  await field.click()
  expect(await tornTexts(page)).toEqual([])

  for (const text of ['See you at ten', 'ساعت ده می‌بینمت']) {
    await page.keyboard.type(text)
    await page.keyboard.press('Control+a')
    await page.keyboard.press('Delete')
    // One undo has to bring back the whole deleted text. A second one must reach into the typing,
    // however far, and the redo must return to the whole text, which is then sent.
    await page.keyboard.press('Control+z')
    expect(await field.inputValue()).toBe(text)
    await page.keyboard.press('Control+z')
    expect(await field.inputValue()).not.toBe(text)
    await page.keyboard.press('Control+Shift+z')
    expect(await field.inputValue()).toBe(text)
    await page.keyboard.press('Enter')
    await bubble(text).locator('[data-state=sent]').waitFor()
  }

  await page.getByTestId('attachment-input').setInputFiles({ name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('plan') })
  await page.getByTestId('attachment-send').click()
  await bubble('plan.txt').locator('[data-state=sent]').waitFor()

  await page.getByTestId('create-group-button').click()
  await page.getByTestId('group-type-project').click()
  await page.getByTestId('createGroup-groupName').fill('باغ')
  await page.keyboard.press('Enter')
  await page.getByTestId('create-group-confirm-button').click()
  await page.getByTestId('addItemButton').click()
  const task = (title: string) => page.getByTestId(`project-task-${title}`)
  for (const title of ['Dig', 'Plant']) {
    await page.getByTestId('addTaskToList').first().click()
    await page.getByTestId('taskModalTitleField').fill(title)
    await page.getByTestId('saveTaskModal').click()
    await task(title).waitFor()
  }
  // The first in document order, looked up anew each time: "Plant", though added last, until "Dig"
  // is moved above it.
  const first = page.locator('[data-rid]').first()
  await first.filter({ hasText: 'Plant' }).waitFor()
  // By its menu: who drives these browsers can't drop anything.
  await task('Dig').click({ button: 'right' })
  await page.getByTestId('move-up').click()
  await first.filter({ hasText: 'Dig' }).waitFor()
  expect(await tornTexts(page)).toEqual([])
  expect(await moveWhileReading(page)).toEqual([0, 0])

  // Whoever stands first in sight writes, and goes to the top alone.
  await page.setViewportSize({ width: 1280, height: 420 })
  const wanted = await scrollConversations(page, 220)
  const firstInSight = () =>
    page.getByTestId('recent-item').evaluateAll((rows) => {
      // Rows with their top at 60 px or less are passed over, and the rest are sorted by place: of
      // tops at 40, 104 and 168, the one at 104 is first. A row that is no colleague's would give
      // NaN, and so no phone.
      const places = rows.map((row) => ({ top: row.getBoundingClientRect().top, number: /Colleague (\d+)/.exec(row.textContent)?.[1] }))
      return Number(places.filter(({ top }) => top > 60).sort((a, b) => a.top - b.top)[0]!.number)
    })
  const writer = await firstInSight()
  const sara = program.gateway.account('09121111111')
  program.gateway.account(COLLEAGUES[writer]!).call(SendMessage({ peer: sara.peer, rid: 9n, message: TextMessage({ text: 'New' }) }))
  // The writer's row has left its place, so another is first in sight. Only then does the same
  // offset show that the list didn't follow it.
  await expect.poll(firstInSight).not.toBe(writer)
  expect(await scrollConversations(page)).toBe(wanted)
  await page.setViewportSize({ width: 1280, height: 800 })

  await page.getByTestId('drawerButton').first().click()
  await page.getByText('کیف پول', { exact: true }).click()
  await page.getByTestId('wallet-charge').click()
  await page.getByTestId('wallet-amount').fill('300000')
  // The wait begins before the press, or a page that opens at once would be missed.
  const payment = page.context().waitForEvent('page')
  await page.getByTestId('wallet-submit').click()
  // A browser that keeps the page back wants another press; in the other nobody asks.
  page
    .getByTestId('confirm-modal-confirm-button')
    .click()
    .catch(() => {})
  await (await payment).waitForURL(/payment/)
  expect(program.complaints).toEqual([])
  await program.close()
})
