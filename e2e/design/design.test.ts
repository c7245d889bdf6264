/*
 * Builds the preview pages, serves them on a free local port and examines them in Chromium,
 * without the rest of the program. Setup has to run in the order build, serve, launch, as each
 * step needs the one before. The first test walks through the pages in two languages and widths,
 * takes pictures and collects faults; the others try single components by keyboard, pointer or
 * composed input. Each test opens and closes its own page, while server, browser and the list of
 * complaints are shared.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import { build, type PreviewServer, preview } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { weakTexts } from './contrast'
import { brokenRules } from './rules'

const root = path.resolve(import.meta.dirname, '../..')
/**
 * A new directory for each run, so that parallel runs do not overwrite each other's build. It is
 * removed at the end.
 */
const outDir = mkdtempSync(path.join(tmpdir(), 'design-'))
// Left behind to be looked at.
const pictures = path.join(root, '.local/pictures')

let server: PreviewServer
let browser: Browser

beforeAll(async () => {
  // Must be set before the build and the server, which run in this same process and see its
  // environment.
  process.env.PREVIEW = 'only'
  mkdirSync(pictures, { recursive: true })
  // The directory lies outside the root, where Vite does not empty it unless told to.
  await build({ root, logLevel: 'error', build: { outDir, emptyOutDir: true } })
  // Port 0 lets the system choose a free one; addressOf then reads the real address from the
  // server.
  server = await preview({ root, logLevel: 'error', build: { outDir }, preview: { port: 0, host: '127.0.0.1' } })
  // Chromium does not start as root with its sandbox on, as is common in containers, so it is
  // switched off for that user alone.
  browser = await chromium.launch({
    executablePath: process.env.CHROMIUM_PATH ?? '/usr/bin/chromium',
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  })
})
afterAll(async () => {
  // After a failed setup some of these are undefined; the rest is still cleaned up.
  await browser?.close()
  await server?.close()
  rmSync(outDir, { recursive: true, force: true })
})

const complaints: string[] = []

const addressOf = (query: string) => `${server.resolvedUrls!.local[0]}preview.html?${query}`

async function open(query: string, width: number): Promise<Page> {
  const page = await browser.newPage({ viewport: { width, height: 900 }, reducedMotion: 'reduce' })
  // Listeners are attached before the page is loaded, so that errors during loading are caught as
  // well.
  page.on('console', (line) => {
    if (line.type() === 'error') complaints.push(line.text())
  })
  page.on('pageerror', (error) => complaints.push(error.message))
  await page.goto(addressOf(query))
  await page.waitForSelector('main > *')
  return page
}

test.each([
  ['fa', 400, false],
  ['en', 1280, true],
])('everything is readable and in its place: %s, %i px, at night %s', async (language, width, isNight) => {
  // Emptied in place, because the listeners of every page write into this same array.
  complaints.length = 0
  const found: Record<string, unknown> = {}
  const page = await open(`language=${language}`, width)
  // The last entry carries a second parameter along. The name of its picture is cut at the "&":
  // dialogs-fa-400.png.
  for (const name of ['buttons', 'parts', 'fields', 'lists', 'dialogs&open=people']) {
    await page.goto(addressOf(`page=${name}&language=${language}${isNight ? '&night' : ''}`))
    await page.waitForSelector('main > *')
    // Letters of a late font have other widths, which would change both the picture and the
    // overflow.
    await page.evaluate(() => document.fonts.ready)
    await page.screenshot({ path: path.join(pictures, `${name.split('&')[0]}-${language}-${width}${isNight ? '-night' : ''}.png`) })
    const overflow = await page.evaluate(() => {
      const main = document.querySelector('main')!
      // The larger excess of the two, in main or in the whole document; 0 or less means that
      // nothing sticks out sideways.
      return Math.max(main.scrollWidth - main.clientWidth, document.documentElement.scrollWidth - innerWidth)
    })
    const weak = await page.evaluate(weakTexts)
    const broken = await brokenRules(page)
    // Faults are gathered by page and compared once at the end, so a single run shows them all.
    if (overflow > 0 || weak.length + broken.length > 0) found[name] = { overflow, weak, broken }
  }
  await page.close()
  expect(found).toEqual({})
  // A refused script, style or picture is a complaint too.
  expect(complaints).toEqual([])
})

test('a dialog, its list and its way out work from the keyboard alone', async () => {
  const page = await open('page=dialogs&language=en', 900)
  const opener = page.getByTestId('open-form')
  await opener.focus()
  await page.keyboard.press('Enter')
  const name = page.getByTestId('group-name')
  await name.waitFor()
  await expect.poll(() => name.evaluate((element) => element === document.activeElement)).toBe(true)
  // The focus stays inside, however often Tab is pressed.
  for (let presses = 0; presses < 6; presses++) await page.keyboard.press('Tab')
  await expect.poll(() => page.evaluate(() => !!document.activeElement?.closest('[role=dialog]'))).toBe(true)
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  // Closing has to give the focus back to the button that opened the dialog, or a keyboard user
  // would start again from the top.
  await expect.poll(() => opener.evaluate((element) => element === document.activeElement)).toBe(true)
  await page.close()
})

test('on a low window a dialog scrolls, and nothing in it or in a calendar is cut off', async () => {
  const page = await open('page=dialogs&open=long&language=ar', 880)
  await page.setViewportSize({ width: 880, height: 420 })
  const framed = page.getByTestId('framed')
  await framed.waitFor()
  // The box itself must not hide any of its content; scrolling is left to the element around it.
  expect(await framed.evaluate((box) => box.scrollHeight - box.clientHeight)).toBeLessThanOrEqual(0)
  // It holds nothing but text, which takes no focus.
  await page.keyboard.press('End')
  await expect.poll(() => framed.evaluate((box) => box.parentElement!.scrollTop)).toBeGreaterThan(0)
  // At 400 % its head and foot would leave next to nothing between them.
  await page.setViewportSize({ width: 320, height: 200 })
  // More than 150 of the 200 pixels must remain for the scrolling part.
  await expect.poll(() => framed.evaluate((box) => box.parentElement!.clientHeight)).toBeGreaterThan(150)
  await page.setViewportSize({ width: 880, height: 420 })

  await page.goto(addressOf('page=fields&language=ar'))
  await page
    .getByRole('button', { name: /التقويم/ })
    .first()
    .click()
  const last = page.getByRole('dialog').getByRole('button').last()
  await last.scrollIntoViewIfNeeded()
  // How far the last button reaches below the area around the calendar. Zero or less means that it
  // can be reached completely.
  const below = await last.evaluate(
    (button) => button.getBoundingClientRect().bottom - button.closest('[role=dialog]')!.parentElement!.getBoundingClientRect().bottom,
  )
  expect(below).toBeLessThanOrEqual(0)
  await page.close()
})

test('a date is what was typed by hand, wherever in its field one presses', async () => {
  const page = await open('page=fields&language=fa', 900)
  const field = page.getByRole('textbox', { name: 'تاریخ و ساعت' })
  // Runs of white space become one space, so that the comparison does not hang on how the field
  // separates time and date.
  const shown = async () => (await field.inputValue()).replace(/\s+/g, ' ')
  // Places are counted from the right edge, where the day stands; the last one, width - 10, comes
  // out 10 pixels from the left.
  const { width } = (await field.boundingBox())!
  // On the day, the month, the year, the time and beside them.
  for (const fromRight of [16, 38, 60, 100, width - 10])
    for (const [typed, expected] of [
      ['1405/1/5 8:05', '۰۸:۰۵ ۱۴۰۵/۰۱/۰۵'],
      ['۲-۱۱-۱۴۰۶ ۱:۲', '۰۱:۰۲ ۱۴۰۶/۱۱/۰۲'],
      ['140512290930', '۰۹:۳۰ ۱۴۰۵/۱۲/۲۹'],
    ] as const) {
      await field.click({ position: { x: width - fromRight, y: 20 } })
      // The typed order may differ from the shown one: "۲-۱۱-۱۴۰۶" is read as day, month, year,
      // and "140512290930" is split into 1405, 12, 29, 09 and 30.
      await page.keyboard.type(typed)
      // Leaving the field completes the entry, for instance 8:05 to ۰۸:۰۵.
      await page.getByTestId('name').focus()
      await expect.poll(shown).toBe(expected)
    }
  // Some keyboards of phones compose digits, too.
  const client = await page.context().newCDPSession(page)
  await field.click({ position: { x: width - 16, y: 20 } })
  // A composition grows from "1" to "12" and is then confirmed by the same "12". Those digits may
  // count once only: the day turns from ۲۹ to ۱۲, and the rest stays.
  await client.send('Input.imeSetComposition', { text: '1', selectionStart: 1, selectionEnd: 1 })
  await client.send('Input.imeSetComposition', { text: '12', selectionStart: 2, selectionEnd: 2 })
  await client.send('Input.insertText', { text: '12' })
  expect(await shown()).toBe('۰۹:۳۰ ۱۴۰۵/۱۲/۱۲')
  await page.close()
})

test('choosing an emoji leaves the focus where the person writes', async () => {
  const page = await open('page=emoji&language=en', 1280)
  const smiley = page.locator('.EmojiPicker-main .EmojiButton').first()
  await smiley.waitFor()
  // The tab stands in for a place where somebody writes. A press with the mouse would normally
  // take the focus away from it.
  await page.getByRole('tab', { name: 'emoji' }).focus()
  await smiley.click()
  await expect.poll(() => page.evaluate(() => document.activeElement?.getAttribute('role'))).toBe('tab')
  // Each choice adds a picture: two after the click, three after the choice by keyboard.
  await expect.poll(() => page.getByTestId('chosen').locator('img').count()).toBe(2)
  // And from the keyboard: one stop, then the arrow keys.
  await page.getByRole('toolbar').focus()
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Enter')
  await expect.poll(() => page.getByTestId('chosen').locator('img').count()).toBe(3)
  await page.close()
})
