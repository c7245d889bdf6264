/*
 * Files, voice messages and long posts go from one page to the other through a real gateway, which
 * tests slow down, stop and start again to see what survives. All tests share one chat, and its
 * messages stay: a text must be unlike those of earlier tests, or be looked up as the first or
 * last of its kind. Some also build on others, as the edited post is the one written and forwarded
 * before. What counts is what the receiver sees, and often how many times.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { GetFileUrls } from '../../engine/schema/files'
import { LoadHistory } from '../../engine/schema/messages'
import { FileLocation } from '../../engine/schema/structs'
import type { Account } from '../../gateway'
import { openChat, type Program, startProgram } from '../program'

let program: Program
let sara: Page
let daniel: Page

beforeAll(async () => {
  // The limit lies between the sizes used below: 180,000 bytes for the report pass, 300,000 for
  // the film do not.
  program = await startProgram({ brand: { max_file_size: 200_000 } })
  ;[sara, daniel] = await openChat(program)
})
afterAll(() => program?.close())

/**
 * The last match is the newest, as earlier tests leave their bubbles in the chat.
 */
const bubble = (page: Page, text: string) => page.getByTestId('bubble').filter({ hasText: text }).last()
/**
 * Gone from the document, not merely hidden, so that the dialog can't cover what is pressed next.
 */
const isGone = (page: Page, dialog: string) => page.getByTestId(dialog).waitFor({ state: 'detached' })
const file = (name: string, size = 10) => ({ name, mimeType: 'text/plain', buffer: Buffer.alloc(size, 'x') })

test('files arrive with their caption; one that is too large stays with its reason', async () => {
  // The one that is too large stands in the middle: its refusal must not hold up the file behind
  // it.
  await sara.getByTestId('attachment-input').setInputFiles([file('budget.txt'), file('film.txt', 300_000), file('plan.txt')])
  await sara.getByTestId('attachment-caption').fill('for Monday')
  await sara.keyboard.press('Enter')
  await sara.getByTestId('attachment-failure').waitFor()
  // Each file has to carry the caption, not just the first.
  await Promise.all(['budget.txt', 'plan.txt'].map((name) => bubble(daniel, name).filter({ hasText: 'for Monday' }).waitFor()))
  // Exactly one item is left, and it is the refused one.
  await expect.poll(() => sara.getByTestId('attachment-item').allInnerTexts()).toEqual([expect.stringContaining('film.txt')])
  await sara.getByTestId('close-modal').click()
  // A file is still in the dialog, so closing it asks first.
  await sara.getByTestId('confirm-modal-confirm-button').click()
  await isGone(sara, 'attachment-modal')
})

test('a file that is saved again before it has arrived comes as it was when it was picked', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'picked-'))
  // A real path, not a buffer, so that the browser holds a file that can change on the disk under
  // it.
  const report = path.join(folder, 'report.txt')
  const write = (word: string) => writeFileSync(report, word.repeat(30_000))
  write('first ')
  await sara.getByTestId('attachment-input').setInputFiles(report)
  // The dialog shows that the file was taken in; only from then on may it be overwritten.
  await sara.getByTestId('attachment-caption').waitFor()
  write('second ')
  // Slows the gateway, so that the third version is written while the first is still on its way.
  // The two later versions thus cover both moments: before sending, and before arriving.
  program.gateway.delay = 500
  await sara.getByTestId('attachment-send').click()
  await isGone(sara, 'attachment-modal')
  write('third ')
  await bubble(daniel, 'report.txt').waitFor()
  program.gateway.delay = 0
  rmSync(folder, { recursive: true })
  const [own, other] = program.gateway.demo.phones.map((phone) => program.gateway.account(phone)) as [Account, Account]
  // A date far beyond any message, read backward, gives the newest five. They are read from the
  // receiver's account, so the check is on what was stored and not on what a page shows.
  const { history } = other.call(LoadHistory({ peer: own.peer, date: 2n ** 62n, loadMode: 'BACKWARD', limit: 5 }))
  const files = history.flatMap(({ message }) => (message.$ === 'DocumentMessage' && message.name === 'report.txt' ? [message] : []))
  const [found] = other.call(GetFileUrls({ files: files.map((file) => FileLocation(file)) })).fileUrls
  // Compared in full: a file put together from two versions would fail as well.
  expect(await (await fetch(found!.url)).text()).toBe('first '.repeat(30_000))
})

test('whoever writes, pastes a picture and writes on has one caption, which is sent once', async () => {
  const field = sara.getByTestId('compose-field')
  await field.click()
  await sara.keyboard.type('The invoice')
  // A page can't fill the real clipboard with a file, so the paste is made up and sent to the
  // field.
  await field.evaluate((element) => {
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File(['a'], 'invoice.pdf'))
    const paste = new ClipboardEvent('paste', { bubbles: true, cancelable: true })
    // Firefox doesn't take it from a page otherwise.
    Object.defineProperty(paste, 'clipboardData', { value: clipboardData })
    element.dispatchEvent(paste)
  })
  // Typed without pressing anything first: the focus must have moved to the caption, with the
  // cursor behind the words already there.
  await sara.keyboard.type(' of May')
  await expect.poll(() => sara.getByTestId('attachment-caption').inputValue()).toBe('The invoice of May')
  await sara.getByTestId('attachment-send').click()
  await isGone(sara, 'attachment-modal')
  await bubble(daniel, 'invoice.pdf').getByText('The invoice of May').waitFor()
  // The words have moved into the caption; left here, they could be sent a second time.
  expect(await field.inputValue()).toBe('')
  expect(await daniel.getByTestId('bubble').filter({ hasText: 'The invoice' }).count()).toBe(1)
})

test('what was picked is there again after the page was gone, and each file arrives once', async () => {
  const names = ['once-1.txt', 'once-2.txt', 'once-3.txt']
  await sara.getByTestId('attachment-input').setInputFiles(names.map((name) => file(name)))
  await sara.getByTestId('attachment-caption').fill('all of it')
  const send = sara.getByTestId('attachment-send')
  const arrived = async () => (await daniel.getByTestId('message-list').innerText()).match(/once-\d/g) ?? []
  // The fewest files that were waiting when the page was last thrown away. It starts at 4, so 3
  // waiting files cause a reload and make it 3. If 3 are still waiting after that, they are sent
  // in the ordinary way; if 2, the page goes once more. That makes three reloads at most.
  let left = names.length + 1
  while ((await arrived()).length < names.length) {
    // After a reload the dialog may not be back yet, or may have nothing left to bring back. Both
    // count as 0, and the loop looks again.
    const waiting = (await send.isVisible()) ? await sara.getByTestId('attachment-item').count() : 0
    if (waiting === 0) continue
    // The page is gone in the moment in which they are sent: once for each number of them, or a slow machine would never come to the end.
    if (waiting < left) {
      left = waiting
      // Runs inside the page. Click and reload happen in one go, so the page has no time to finish
      // sending.
      const sendAndGo = (button: HTMLElement) => {
        button.click()
        location.reload()
      }
      // The wait for `load` is set up before the reload begins, or the event could be missed.
      await Promise.all([sara.waitForEvent('load'), send.evaluate(sendAndGo)])
    } else {
      await send.click()
      await isGone(sara, 'attachment-modal')
    }
  }
  // The whole list is compared, so a file that came twice fails just as one out of order does.
  expect(await arrived()).toEqual(['once-1', 'once-2', 'once-3'])
  await isGone(sara, 'attachment-modal')
})

test('what is said while the button is held down can be heard on the other side', async () => {
  const { x, y } = (await daniel.getByTestId('voice-recorder').boundingBox())!
  await daniel.mouse.move(x + 10, y + 10)
  await daniel.mouse.down()
  // Recording takes a moment to begin; the 1200 ms count only from here.
  await daniel.getByTestId('recording-mark').waitFor()
  await daniel.waitForTimeout(1200)
  await daniel.mouse.move(300, 300) // the finger slips off before it lets go
  await daniel.mouse.up()
  await daniel.getByTestId('attachment-send').click()
  await isGone(daniel, 'attachment-modal')

  // A voice message has no text to find it by, but it has a slider.
  const voice = sara
    .getByTestId('bubble')
    .filter({ has: sara.locator('input[type=range]') })
    .last()
  await voice.getByRole('button').first().click()
  // The slider leaves 0 only when the sound really plays.
  await expect.poll(() => voice.locator('input[type=range]').inputValue()).not.toBe('0')
  // Fetches again what the audio element loaded last. In an Ogg file a first page header of 28
  // bytes comes before the 8 of "OpusHead", so 36 characters are enough.
  const start = await sara.evaluate(async () => {
    const played = performance
      .getEntriesByType('resource')
      .filter((entry) => (entry as PerformanceResourceTiming).initiatorType === 'audio')
    return (await (await fetch(played.at(-1)!.name)).text()).slice(0, 36)
  })
  // The header between the two words may hold any byte, line breaks too, which `s` lets the dot
  // match.
  expect(start).toMatch(/^OggS.*OpusHead/s)
})

test('a long post is written, read in full and sent on', async () => {
  await sara.getByTestId('speed-dial').click()
  await sara.getByTestId('compose-long-post').click()
  await sara.getByTestId('long-post-title').fill('Next month')
  await sara.getByTestId('long-post-body').click()
  await sara.keyboard.type('Meet on ')
  // Switches bold on, and the same keys switch it off again, so that exactly one word is bold.
  await sara.keyboard.press('Control+b')
  await sara.keyboard.type('Monday')
  await sara.keyboard.press('Control+b')
  await sara.keyboard.press('Enter')
  await sara.getByTestId('long-post-ul').click()
  await sara.keyboard.type('buy')
  await sara.keyboard.press('Enter')
  await sara.keyboard.type('sell')

  // What was written so far is there again after the page was closed.
  await sara.reload()
  await sara.getByTestId('speed-dial').click()
  await sara.getByTestId('compose-long-post').click()
  // The title stands for the draft here; that the body came back too is seen on the receiver's
  // side below.
  await expect.poll(() => sara.getByTestId('long-post-title').inputValue()).toBe('Next month')
  await sara.getByTestId('long-post-send').click()
  await isGone(sara, 'long-post-modal')

  await bubble(daniel, 'Next month').getByTestId('show-long-post').click()
  const post = daniel.getByTestId('read-long-post')
  await post.waitFor()
  // Bold and list are looked for as elements, since the plain text would look right without them.
  await expect.poll(() => post.locator('strong').innerText()).toBe('Monday')
  await expect.poll(() => post.locator('li').allInnerTexts()).toEqual(['buy', 'sell'])
  await daniel.getByTestId('close-modal').click()
  await isGone(daniel, 'read-long-post')

  await bubble(daniel, 'Next month').click({ button: 'right' })
  await daniel.getByTestId('message-forward').click()
  // Finds Sara by her name, so the post goes back into the same chat, where it is then found
  // twice: the original and the one sent on.
  await daniel.getByTestId('recipients-search').fill('سارا')
  await daniel.keyboard.press('Enter')
  await daniel.getByTestId('recipients-send').click()
  await isGone(daniel, 'forward-modal')
  await expect.poll(() => sara.getByTestId('bubble').filter({ hasText: 'Next month' }).count()).toBe(2)
  expect(program.complaints).toEqual([])
})

test('a long post that is changed twice while the service is away keeps both changes', async () => {
  // The first match is the original; the last would be the forwarded one. It needs the post from
  // the test before.
  const post = (page: Page) => page.getByTestId('bubble').filter({ hasText: 'Next month' }).first()
  const write = async (words: string) => {
    await post(sara).click({ button: 'right' })
    await sara.getByTestId('message-edit').click()
    await sara.getByTestId('long-post-body').click()
    // Goes to the end of the text, behind "sell", wherever the click has put the cursor.
    await sara.keyboard.press('Control+End')
    await sara.keyboard.type(words)
    await sara.getByTestId('long-post-send').click()
    await isGone(sara, 'long-post-modal')
  }
  await program.stopGateway()
  await write(' first')
  // Opened while the first change is still waiting, so the editor must start from the changed
  // text, not from what the gateway last had.
  await write(' second')
  await program.startGateway()
  // Opens and closes the post at every look, because it is polled: each look needs the text as it
  // is by then, and the dialog out of the way.
  const read = async () => {
    await post(daniel).getByTestId('show-long-post').click()
    const text = await daniel.getByTestId('read-long-post').innerText()
    await daniel.getByTestId('close-modal').click()
    await isGone(daniel, 'read-long-post')
    return text
  }
  await expect.poll(read).toContain('sell first second')
})

test('files that are sent while the service is away arrive once, in order', async () => {
  await program.stopGateway()
  await sara.getByTestId('attachment-input').setInputFiles([file('away-1.txt'), file('away-2.txt')])
  await sara.getByTestId('attachment-send').click()
  await isGone(sara, 'attachment-modal')
  // The files have to wait through a while without a gateway, not just through a short gap.
  await sara.waitForTimeout(1000)
  await program.startGateway()
  await bubble(daniel, 'away-2.txt').waitFor()
  // The second file was waited for, so the first must be there by now, ahead of it and only once.
  expect((await daniel.getByTestId('message-list').innerText()).match(/away-\d/g)).toEqual(['away-1', 'away-2'])
})

test('a picture of a long post is there again after the page was gone', async () => {
  const dot = Buffer.from('R0lGODlhAQABAIAAAP8AAP///ywAAAAAAQABAAACAkQBADs=', 'base64')
  const post = sara.getByTestId('long-post-modal')
  await sara.getByTestId('speed-dial').click()
  await sara.getByTestId('compose-long-post').click()
  await sara.getByTestId('long-post-title').fill('The new roof')
  await post.locator('input[type=file]').setInputFiles({ name: 'roof.gif', mimeType: 'image/gif', buffer: dot })
  await post.locator('img').waitFor()
  // The draft must refer to the kept picture before the page goes; a reload any sooner would try
  // something else than the test means to.
  await expect.poll(() => sara.evaluate(() => localStorage.getItem('open-dialogs'))).toContain('kept-file')
  await sara.reload()
  // Whoever presses it and types goes on behind it.
  await post.locator('img').click()
  await sara.keyboard.type('Dry since Monday')
  await post.getByText('Dry since Monday').waitFor()
  await sara.getByTestId('long-post-send').click()
  await isGone(sara, 'long-post-modal')
  await bubble(daniel, 'The new roof').getByTestId('show-long-post').click()
  // The picture has to reach the reader, not only come back in the editor.
  await daniel.getByTestId('read-long-post').locator('img').first().waitFor()
  await daniel.getByTestId('close-modal').click()
  await isGone(daniel, 'read-long-post')
})

test('a photo tells nobody where it was taken, and stands upright', async () => {
  // Drawn by the browser, so that it is a real JPEG that can be decoded again.
  const drawn = await sara.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 400, height: 300 })
    canvas.getContext('2d')!.fillRect(0, 0, 200, 300)
    return canvas.toDataURL('image/jpeg').split(',')[1]!
  })
  const picture = Buffer.from(drawn, 'base64')
  // As a phone writes it that was held upright.
  const held = [0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 1, 1, 0x12, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0]
  // The place is put in as plain text, so that a search through the received bytes is enough to
  // find it.
  const note = Buffer.concat([Buffer.from('Exif\0\0'), Buffer.from(held), Buffer.from('51.3890 E')])
  // The length of a JPEG segment includes its own two bytes: a note of 41 bytes gives 43. The
  // upper byte is fixed at 0, so the note may have at most 253.
  const segment = Buffer.concat([Buffer.from([0xff, 0xe1, 0, note.length + 2]), note])
  // The segment goes right behind the two bytes that open a JPEG; the rest of the picture follows
  // unchanged.
  const photo = {
    name: 'balcony.jpg',
    mimeType: 'image/jpeg',
    buffer: Buffer.concat([picture.subarray(0, 2), segment, picture.subarray(2)]),
  }
  // Runs in the receiver's page, on the newest match. The address must begin with "http", which
  // tells the stored file from a preview held in the page; the size is that of the picture itself.
  const received = (selector: string) =>
    daniel
      .locator(selector)
      .last()
      .evaluate(async (image: HTMLImageElement) => {
        await image.decode()
        const bytes = await (await fetch(image.src)).text()
        return {
          size: [image.naturalWidth, image.naturalHeight],
          isPhoto: image.src.startsWith('http'),
          hasPlace: bytes.includes('51.3890'),
        }
      })
  // Drawn 400 wide and 300 high, so upright it is 300 by 400. Dropping the note without turning
  // the picture would give 400 by 300.
  const expected = { size: [300, 400], isPhoto: true, hasPlace: false }

  await sara.getByTestId('attachment-input').setInputFiles(photo)
  await sara.getByTestId('attachment-caption').fill('The balcony')
  await sara.getByTestId('attachment-send').click()
  await bubble(daniel, 'The balcony').waitFor()
  // Polled, since the bubble can be there before its full picture is.
  await expect.poll(() => received('[data-testid=bubble]:has-text("The balcony") img')).toEqual(expected)

  await sara.getByTestId('speed-dial').click()
  await sara.getByTestId('compose-long-post').click()
  await sara.getByTestId('long-post-title').fill('Our new flat')
  // The same photo again, because a picture inside a post must lose its place and be turned just
  // as an attachment is.
  await sara.getByTestId('long-post-modal').locator('input[type=file]').setInputFiles(photo)
  const inside = sara.getByTestId('long-post-modal').locator('img')
  await inside.click()
  await sara.keyboard.type('Two rooms')
  // Whoever has pressed it isn't kept from the rest of the text.
  await inside.click()
  // Selects everything and reads it back: the words behind the picture must be in it, though the
  // picture was pressed last.
  const marked = async () => {
    await sara.keyboard.press('Control+a')
    return sara.evaluate(() => String(getSelection()))
  }
  await expect.poll(marked).toContain('Two rooms')
  await sara.getByTestId('long-post-send').click()
  await isGone(sara, 'long-post-modal')
  await bubble(daniel, 'Our new flat').getByTestId('show-long-post').click()
  await expect.poll(() => received('[data-testid=read-long-post] p img, [data-testid=read-long-post] figure img')).toEqual(expected)
})
