/*
 * Kills a real Chromium with unsent or freshly saved work in it, and starts it again on the same
 * profile folder to see what is still there. After each kill the Local Storage folder is set back
 * or removed by hand, which imitates a browser that had not written it yet, while the IndexedDB
 * copy stays as the crash left it. Sara's page runs in a browser of its own and shows what has
 * reached the service. Profile, program and the names of the tasks carry over from one test to the
 * next, so their order matters.
 */
import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { logIn, PATIENCE, type Program, startProgram } from '../program'

// Daniel's browser is killed without a network, a second after he saved something.

const home = mkdtempSync(path.join(tmpdir(), 'crash-'))
const profile = path.join(home, 'profile')
/**
 * Chromium keeps localStorage in this folder and IndexedDB in another one, so this one can be
 * replaced without touching the second copy.
 */
const smallStorage = path.join(profile, 'Default/Local Storage')

let program: Program
let sara: Page

beforeAll(async () => {
  program = await startProgram({ seed: true })
  sara = await program.open()
  await logIn(sara, '9121111111')
})
afterAll(async () => {
  await program?.close()
  // Processes of a browser that is just ending may still hold or write files here; on errors such
  // as EBUSY or ENOTEMPTY the removal is tried again up to five times.
  rmSync(home, { recursive: true, force: true, maxRetries: 5 })
})

/**
 * Every call uses the same profile, so a browser finds what the one before it has left. Two can't
 * share the folder at once: close or kill the earlier one first.
 */
async function openBrowser() {
  const executablePath = process.env.CHROMIUM_PATH ?? '/usr/bin/chromium'
  const context = await chromium.launchPersistentContext(profile, { executablePath, reducedMotion: 'reduce' })
  context.setDefaultTimeout(PATIENCE)
  const page = context.pages()[0]!
  await page.goto(program.url)
  const kill = async () => {
    // The DevTools protocol lists the browser's processes with their ids, and the one of type
    // browser is the main one. SIGKILL can't be caught, so nothing is written on the way out, as
    // it could be with context.close().
    const devTools = await context.browser()!.newBrowserCDPSession()
    const { processInfo } = await devTools.send('SystemInfo.getProcessInfo')
    // The wait is set up before the kill, or the event could pass unheard.
    const ended = context.waitForEvent('close')
    process.kill(processInfo.find(({ type }) => type === 'browser')!.id, 'SIGKILL')
    await ended
  }
  return { context, page, kill }
}

/**
 * The name goes into the pattern as it stands, so it must not contain characters that mean
 * something in a regular expression.
 */
const open = async (page: Page, name: string) => {
  // The last message of others may name it, too.
  const row = page.getByRole('option', { name: new RegExp(`^${name}`) })
  const title = page.getByTestId('dialog-title').filter({ hasText: name })
  // Right after a login the list still moves, and a quick press means what stood there before.
  const press = async () => {
    await row.click()
    // A title that hasn't come within three seconds is no failure yet: press then returns 0, and
    // the poll clicks the row again until it gets 1.
    await title.waitFor({ timeout: 3000 }).catch(() => {})
    return title.count()
  }
  await expect.poll(press).toBe(1)
}
/** What the page has brought to the disk by itself. */
const secondCopy = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<string>((resolve) => {
        const opening = indexedDB.open('second-copy')
        opening.onsuccess = () => {
          const database = opening.result
          // Only the first store is read. Its rows are turned into one string below, so a test can
          // simply look for a title in it.
          const reading = database.transaction(database.objectStoreNames).objectStore(database.objectStoreNames[0]!).getAll()
          reading.onsuccess = () => {
            // An open connection would block a later upgrade or removal of the database by the
            // page.
            database.close()
            resolve(JSON.stringify(reading.result))
          }
        }
      }),
  )

const bubble = (page: Page, text: string) => page.getByTestId('bubble').filter({ hasText: text })

test('what was saved and sent without a network outlives a crash right after it, and so does what was being written', async () => {
  // The first browser sets the scene while the service is there: a login, a message that can be
  // edited later, and a project board that has been loaded once.
  const before = await openBrowser()
  await logIn(before.page, '9122222222')
  await open(before.page, 'سارا')
  await before.page.getByTestId('compose-field').fill('At nine')
  await before.page.keyboard.press('Enter')
  await open(before.page, 'نمایشگاه پاییز')
  await before.page.locator('[data-lane]').first().waitFor()
  // An orderly end lets the browser finish writing, so the folder copied next is whole and at
  // rest.
  await before.context.close()
  // The browser writes its small storage up to a minute late: after the crash it is as it was by now.
  cpSync(smallStorage, path.join(home, 'small'), { recursive: true })

  const { page, kill } = await openBrowser()
  await open(page, 'سارا')
  // From here on, whatever Daniel does stays on his device.
  await program.stopGateway()
  await bubble(page, 'At nine').click({ button: 'right' })
  await page.getByTestId('message-edit').click()
  await page.getByTestId('compose-field').fill('At ten')
  await page.keyboard.press('Enter')
  await bubble(page, 'At ten').waitFor()
  // No Enter follows: this stays a draft, and opening another conversation takes him away from it.
  await page.getByTestId('compose-field').fill('Bring the')
  await open(page, 'نمایشگاه پاییز')
  await page.getByTestId('project-task-Model of the reading terrace, 1:50').click()
  await page.getByTestId('taskModalTitleField').fill('Model, 1:20')
  await page.getByTestId('saveTaskModal').click()
  await page.getByTestId('project-task-pending-Model, 1:20').waitFor()
  // The crash is meant to come right after the change has reached the disk. Without this wait it
  // could come before, and the test would fail by chance.
  await expect.poll(() => secondCopy(page)).toContain('Model, 1:20')
  await kill()
  // Local Storage goes back to the time before the edits, so the message, the task and the draft
  // can't be recovered from it alone.
  rmSync(smallStorage, { recursive: true })
  cpSync(path.join(home, 'small'), smallStorage, { recursive: true })

  await program.startGateway()
  const after = await openBrowser()
  await open(sara, 'نمایشگاه پاییز')
  // Sara sees the new title only if the browser that was started again has sent what was waiting.
  await sara.getByTestId('project-task-Model, 1:20').waitFor()
  await open(sara, 'Daniel Novak')
  await bubble(sara, 'At ten').waitFor()
  await open(after.page, 'سارا')
  // The draft may be filled in a moment after the conversation opens, hence the poll.
  await expect.poll(() => after.page.getByTestId('compose-field').inputValue()).toBe('Bring the')
  await after.context.close()
  expect(program.complaints).toEqual([])
})

test('whoever crashes right after his first login is still logged in, has what he saved, and hears of what others did', async () => {
  const inProject = async (page: Page, from: string, to: string) => {
    await open(page, 'نمایشگاه پاییز')
    await page.getByTestId(`project-task-${from}`).click()
    await page.getByTestId('taskModalTitleField').fill(to)
    await page.getByTestId('saveTaskModal').click()
  }
  // Without a profile the next login is a first one again. The task is called Model, 1:20 since
  // the test before.
  rmSync(profile, { recursive: true })
  const { context, page, kill } = await openBrowser()
  await logIn(page, '9122222222')
  await open(page, 'نمایشگاه پاییز')
  // The dialog has to be there when the connection goes.
  await page.getByTestId('project-task-اجارهٔ گالری').click()
  await page.getByTestId('taskModalTitleField').waitFor()
  await page.keyboard.press('Escape')
  await page.getByTestId('taskModalTitleField').waitFor({ state: 'detached' })
  // Only Daniel's browser loses the network. The gateway runs on, because sara has to rename
  // another task while he is away.
  await context.setOffline(true)
  await inProject(page, 'Model, 1:20', 'Model, 1:10')
  await page.getByTestId('project-task-pending-Model, 1:10').waitFor()
  await expect.poll(() => secondCopy(page)).toContain('Model, 1:10')
  await kill()
  // The browser hasn't written any of it yet.
  rmSync(smallStorage, { recursive: true })
  // This happens while Daniel's browser is dead, so he can learn of it only after he is back.
  await inProject(sara, 'اجارهٔ گالری', 'Print the posters')
  await sara.getByTestId('project-task-Print the posters').waitFor()

  const after = await openBrowser()
  // Nobody logs in again here. With Local Storage gone, the login has to be found elsewhere in the
  // profile.
  await after.page.waitForURL(/#\/im/)
  await open(after.page, 'نمایشگاه پاییز')
  // Both titles are looked for on both pages, so neither rename may have undone the other.
  for (const one of [after.page, sara])
    for (const title of ['Model, 1:10', 'Print the posters']) await one.getByTestId(`project-task-${title}`).waitFor()
  await after.context.close()
  expect(program.complaints).toEqual([])
})

test('whoever signs out right before a crash is not back after it', async () => {
  // The last test closed its browser, so the folder is at rest and holds the state of someone who
  // is logged in.
  cpSync(smallStorage, path.join(home, 'logged in'), { recursive: true })
  const { page, kill } = await openBrowser()
  await page.getByTestId('recent-item').first().waitFor()
  await page.keyboard.press('Control+s')
  await page.getByTestId('settings-sign-out').click()
  await page.getByTestId('confirm-modal-confirm-button').click()
  // The phone number field shows that the page has finished signing out; the kill follows at once.
  await page.getByTestId('phone-number').waitFor()
  await kill()
  // The browser hasn't written yet that the login has ended, and the service can't say so either.
  rmSync(smallStorage, { recursive: true })
  cpSync(path.join(home, 'logged in'), smallStorage, { recursive: true })
  await program.stopGateway()
  const after = await openBrowser()
  // The folder that was put back still knows the login, so the page itself has to find out that it
  // is over and remove the entry.
  await expect.poll(() => after.page.evaluate(() => localStorage.getItem('prefs_auth_user'))).toBeNull()
  await after.page.getByTestId('phone-number').waitFor()
  await after.context.close()
})
