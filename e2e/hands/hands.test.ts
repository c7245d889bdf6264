/*
 * Provokes the moments in which a dialog, a refusal or a second press arrives while somebody is
 * typing, and checks where each word ends up. File reading, stored state, gateway answers or the
 * page itself are slowed to open such a gap. Then keys are pressed without naming a field, so that
 * they go wherever the page has put the focus. All tests share one page and begin in the chat with
 * Daniel, so each has to leave no open dialog and no half-written text behind.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { CreateGroup } from '../../engine/schema/groups'
import { LoadHistory, SendMessage } from '../../engine/schema/messages'
import { MapValue, MapValueItem, StringValue } from '../../engine/schema/structs'
import type { Account } from '../../gateway'
import { logIn, type Program, pressHastily, slowDown, startProgram } from '../program'

// What comes by itself while somebody writes: a word for one person must never reach another.

let program: Program
let sara: Page

const conversation = (name: string) => sara.getByTestId('recent-item').filter({ hasText: name }).first()
const field = () => sara.getByTestId('compose-field')
const picture = { name: 'bluebird.png', mimeType: 'image/png', buffer: Buffer.from('iVBORw0KGgo=', 'base64') }

/** As from a drive that takes so long. */
const readSlowly = (ms: number) =>
  sara.evaluate((ms) => {
    const { stream } = Blob.prototype
    // The stream is handed out at once but stays empty until the time is up. This has to be a
    // function and not an arrow, as this must be the file being read.
    File.prototype.stream = function () {
      const waiting = new TransformStream()
      setTimeout(() => void stream.call(this).pipeTo(waiting.writable), ms)
      return waiting.readable
    }
  }, ms)

/** All that is written in a conversation. */
async function messagesWith(name: string): Promise<string> {
  await conversation(name).click()
  // Without waiting for the title, the text could still be that of the conversation shown before.
  await sara.getByTestId('dialog-title').filter({ hasText: name }).waitFor()
  return sara.getByTestId('message-list').innerText()
}

beforeAll(async () => {
  program = await startProgram({ seed: true })
  sara = await program.open()
  await logIn(sara, '9121111111')
})
afterAll(() => program?.close())

// The tests end in different conversations, so each is brought back to the same one first.
beforeEach(async () => {
  await conversation('Daniel').click()
  await field().waitFor()
})

const MESSAGES = ['Daniel leaves us in March', 'but her contract ends in spring']

/** With a pause in the middle, in which the dialog would come. */
async function write(ms: number) {
  for (const message of MESSAGES) {
    await sara.keyboard.type(message.slice(0, 9))
    await sara.waitForTimeout(ms)
    await sara.keyboard.type(message.slice(9), { delay: 20 })
    await sara.keyboard.press('Enter')
  }
}

/** She finds it where it belongs, as she left it. */
async function goOn(caption: string) {
  expect(await messagesWith('Daniel')).not.toContain('bluebird.png')
  for (const message of MESSAGES) expect(await sara.getByTestId('message-list').innerText()).not.toContain(message)
  await sara.getByTestId('waiting-dialog').getByRole('button').click()
  await expect.poll(() => sara.getByTestId('attachment-caption').inputValue()).toBe(caption)
  await sara.getByTestId('close-modal').click()
  await sara.getByTestId('confirm-modal-confirm-button').click()
  await sara.getByTestId('attachment-modal').waitFor({ state: 'detached' })
  await field().fill('')
}

test.each([
  ['without a pause', 0],
  ['with a pause', 1500],
])('a picture for one person that is read slowly takes no word meant for another, %s', async (_, pause) => {
  await readSlowly(2500)
  // Once with a click into the field and once without. In the second case choosing the
  // conversation must be enough to put the focus there.
  for (const isPressed of [true, false]) {
    await conversation('Daniel').click()
    await field().waitFor()
    await sara.getByTestId('attachment-input').setInputFiles(picture)
    // Typed while the picture is still being read, yet it has to become the caption, as goOn
    // checks.
    await sara.keyboard.type('Plan')
    await conversation('مریم').click()
    if (isPressed) await field().click()
    // With the pause, the first message takes at least 1820 ms: 1500 of waiting and 16 letters at
    // 20 ms. The picture is ready after 2500, which is meant to fall into the writing. Without the
    // pause, the writing is meant to be over before that.
    await write(pause)
    // Gives a late dialog time to come, so that the check below is not made too early.
    await sara.waitForTimeout(2000)
    const told = await messagesWith('مریم')
    for (const message of MESSAGES) expect(told).toContain(message)
    await goOn('Plan')
  }
})

test.each([
  ['without a pause', 0],
  ['with a pause', 1500],
])('what was half written before a reload takes no word meant for another, %s', async (_, pause) => {
  await sara.getByTestId('attachment-input').setInputFiles(picture)
  await sara.getByTestId('attachment-caption').fill('Plan')
  // A reload before the file has been kept would leave nothing to come back.
  await expect.poll(() => sara.evaluate(() => localStorage.getItem('open-dialogs'))).toContain('kept-file')
  // What is stored is read late, as on a slow computer.
  await sara.addInitScript(() => {
    const { query } = LockManager.prototype
    LockManager.prototype.query = async function () {
      await new Promise((resolve) => setTimeout(resolve, 2000))
      return query.call(this)
    }
  })
  await sara.reload()
  await conversation('مریم').click()
  await write(pause)
  await sara.waitForTimeout(2000)
  const told = await messagesWith('مریم')
  for (const message of MESSAGES) expect(told).toContain(message)
  await goOn('Plan')
})

test('a press in the moment in which a half-written dialog comes back meets what it was meant for', async () => {
  await sara.getByTestId('attachment-input').setInputFiles(picture)
  await sara.getByTestId('attachment-caption').fill('Plan')
  await expect.poll(() => sara.evaluate(() => localStorage.getItem('open-dialogs'))).toContain('kept-file')
  // Measured before the reload, because afterwards there is no time to look for the conversation.
  const { x, y } = (await conversation('مریم').boundingBox())!
  // Returns as soon as the new document is there, without waiting for it to load, so that the
  // script below watches from early on.
  await sara.reload({ waitUntil: 'commit' })
  // In the very moment; from out here it would come too late on a busy machine.
  await sara.evaluate(
    async ([clientX, clientY]) => {
      while (!document.querySelector('.modal-layer')) await new Promise(requestAnimationFrame)
      // The events of one mouse click in a browser's order, all in one turn. The element under the
      // point is looked up for each of them, as an earlier event may have changed what lies there.
      for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click']) {
        const Kind = type.startsWith('pointer') ? PointerEvent : MouseEvent
        const event = new Kind(type, { bubbles: true, cancelable: true, composed: true, detail: 1, clientX, clientY })
        document.elementFromPoint(clientX, clientY)!.dispatchEvent(event)
      }
    },
    [x + 20, y + 20] as const,
  )
  // No field is clicked first: if the press had missed the conversation, these words would go
  // astray.
  await write(0)
  const told = await messagesWith('مریم')
  for (const message of MESSAGES) expect(told).toContain(message)
  await goOn('Plan')
})

test('a task that the service refuses is told at once, and takes no word meant for another', async () => {
  await conversation('نمایشگاه پاییز').click()
  await sara.getByTestId('addTaskToList').first().click()
  await sara.getByTestId('taskModalTitleField').fill('Buy paint')
  program.gateway.failNext('NO_PERMISSION', SendMessage.header)
  // The refusal is held back long enough for her to change to another conversation and begin to
  // write.
  program.gateway.delay = 2000
  await sara.getByTestId('saveTaskModal').click()
  await conversation('مریم').click()
  await field().waitFor()
  await sara.keyboard.type('Please keep')
  // The notice has to arrive in the middle of the sentence; the rest is typed after it and must
  // end up in the same message.
  await sara.getByTestId('waiting-dialog').waitFor()
  program.gateway.delay = 0
  await sara.keyboard.type(' it to yourself')
  await sara.keyboard.press('Enter')
  await sara.getByTestId('bubble').filter({ hasText: 'Please keep it to yourself' }).waitFor()
  // She goes there by keyboard.
  const goOn = sara.getByTestId('waiting-dialog').getByRole('button')
  // Going there with Tab shows that the button can be reached without a mouse.
  while (!(await goOn.evaluate((button) => button === document.activeElement))) await sara.keyboard.press('Tab')
  await sara.keyboard.press('Enter')
  await expect.poll(() => sara.getByTestId('taskModalTitleField').inputValue()).toBe('Buy paint')
  await sara.getByTestId('saveTaskModal').click()
  await conversation('نمایشگاه پاییز').click()
  await sara.getByTestId('project-task-Buy paint').waitFor()
  // It is in the log, too, in other words in each browser.
  expect(program.complaints.splice(0)).not.toEqual([])
})

test('a file that is read slowly holds up nobody but its own form, and a press that waits counts once', async () => {
  await readSlowly(8000)
  await sara.getByTestId('attachment-input').setInputFiles(picture)
  await conversation('نمایشگاه پاییز').click()
  await sara.getByTestId('addTaskToList').first().click()
  await sara.getByTestId('taskModalTitleField').fill('Hang the lamps')
  const pressedAt = Date.now()
  await sara.getByTestId('saveTaskModal').dblclick()
  await sara.getByTestId('project-task-Hang the lamps').waitFor()
  // The picture needs 8000 ms, so a save that waited for it would use up most of that and miss the
  // limit.
  expect(Date.now() - pressedAt).toBeLessThan(7000)
  expect(await sara.getByTestId('project-task-Hang the lamps').count()).toBe(1)

  // An exam asks for two files.
  const question = { q_type: 3, title: 'Your plan', score: 5, choices: [], correct_ids: [], sort_key: 1 }
  const definition = { questions: ['q1', 'q2'].map((id) => ({ ...question, id })) }
  const [student, teacher] = ['0912 111 1111', '0912 222 2222'].map((phone) => program.gateway.account(phone)!) as [Account, Account]
  const ext = MapValue({ items: [MapValueItem({ key: 'meta-schema', value: StringValue({ text: JSON.stringify(definition) }) })] })
  const { group } = teacher.call(CreateGroup({ rid: 7n, title: 'Carpentry', groupType: 'EXAM', users: [student.userPeer], ext }))
  await conversation('Carpentry').click()
  await sara.getByTestId('exam-start-button').click()
  const pick = (name: string) => sara.locator('input[type=file]').setInputFiles({ ...picture, name })
  const next = sara.getByTestId('form-submitButton')
  const place = () => sara.getByTestId('exam-place').innerText()
  await readSlowly(4000)
  await pick('first.png')
  // The place must then begin with the Persian digit two: pressing hastily while the file is still
  // read leads to the second question.
  await pressHastily(sara, next)
  await expect.poll(place).toMatch(/^۲/)

  // She has second thoughts about the last one.
  await readSlowly(0)
  await pick('old.png')
  await sara.getByText('old.png').first().waitFor()
  await readSlowly(2000)
  await pick('better.png')
  await next.click()
  await sara.getByTestId('confirm-modal-confirm-button').click()
  await sara.getByTestId('exam-finish-page').waitFor()
  // Puts together what the teacher receives: files arrive as messages of their own, and the
  // answers name them by f_id. The result has the names in the order of the answers, so a file
  // that no answer refers to doesn't appear.
  const sent = () => {
    const { history } = teacher.call(
      LoadHistory({ peer: teacher.group(group!.id).peer, date: -(2n ** 63n), loadMode: 'FORWARD', limit: 100 }),
    )
    // The rid becomes text because f_id is text, and a Map doesn't treat a bigint and a string as
    // the same key.
    const names = new Map(history.flatMap(({ rid, message }) => (message.$ === 'DocumentMessage' ? [[String(rid), message.name]] : [])))
    const sheet = history.findLast(({ message }) => message.$ === 'JsonMessage')!.message as { rawJson: string }
    // Parsed twice, as the answers are a JSON text inside the JSON of the message.
    const answers = JSON.parse(JSON.parse(sheet.rawJson).data.answers) as { f_id: string }[]
    return answers.map(({ f_id }) => names.get(f_id))
  }
  await expect.poll(sent).toEqual(['first.png', 'better.png'])
  expect(program.complaints).toEqual([])
})

test('a press on a notification shows its conversation; the task that was being written waits in its project', async () => {
  await conversation('نمایشگاه پاییز').click()
  await sara.getByTestId('addTaskToList').first().click()
  await sara.getByTestId('taskModalTitleField').fill('Order the wine')
  // Changing the address takes the place of the press: the conversation changes under the open
  // task, with no click in the page.
  await sara.evaluate(() => (location.hash = '#/im/u2'))
  await sara.getByTestId('taskModalTitleField').waitFor({ state: 'detached' })
  await field().click()
  await sara.keyboard.type('On my way')
  expect(await field().inputValue()).toBe('On my way')
  const waiting = sara.getByTestId('waiting-dialog').filter({ hasText: 'Order the wine' })
  // Nothing about the task may show here; the notice belongs to the project, where it is looked
  // for next.
  expect(await waiting.count()).toBe(0)
  await conversation('نمایشگاه پاییز').click()
  await waiting.getByRole('button').click()
  await expect.poll(() => sara.getByTestId('taskModalTitleField').inputValue()).toBe('Order the wine')
  await sara.getByTestId('saveTaskModal').click()
  await sara.getByTestId('project-task-Order the wine').waitFor()
})

test('whoever presses again while the page is busy does a thing once', async () => {
  // On a slowed page the second press of a double click can arrive before the first has had its
  // effect.
  await slowDown(sara, 6)
  await field().fill('Just once')
  await sara.getByTestId('send-button').dblclick()
  await sara.getByTestId('attachment-input').setInputFiles(picture)
  await sara.getByTestId('attachment-caption').fill('This, too')
  await sara.getByTestId('attachment-send').dblclick()
  await sara.getByTestId('attachment-modal').waitFor({ state: 'detached' })
  await conversation('نمایشگاه پاییز').click()
  await sara.getByTestId('addTaskToList').first().click()
  await sara.getByTestId('taskModalTitleField').fill('Sweep the stage')
  await sara.getByTestId('saveTaskModal').dblclick()
  await sara.getByTestId('project-task-Sweep the stage').waitFor()
  await slowDown(sara, 1)
  // Leaves time for a second task or message to turn up, since count() takes the page as it is.
  await sara.waitForTimeout(1000)
  expect(await sara.getByTestId('project-task-Sweep the stage').count()).toBe(1)
  const sent = await messagesWith('Daniel')
  // With the g flag, match lists every occurrence in order, so a message sent twice would make the
  // list longer.
  expect(sent.match(/Just once|This, too/g)).toEqual(['Just once', 'This, too'])
  expect(await sara.getByRole('dialog').count()).toBe(0)
})
