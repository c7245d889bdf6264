/*
 * Plays courses, exams and a survey in several browser windows at once, and checks that what one
 * person does arrives at the other. A test lets openGroup make a group of its own through calls to
 * the gateway, then works in the pages as a user would. Sara's and Daniel's pages are shared and
 * go on from test to test, while further devices of Daniel's account are opened where they are
 * needed. Lost connections, a stopped gateway and passing time are brought about on purpose, so
 * the order of those steps is what a test is about.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { AddUserRole, CreateGroup, InviteUser, KickUser } from '../../engine/schema/groups'
import { Typing } from '../../engine/schema/messages'
import { MapValue, MapValueItem, StringValue, type WireGroupType } from '../../engine/schema/structs'
import { logIn, openPair, type Program, slowDown, startProgram } from '../program'

// Sara teaches, Daniel learns on a phone.

let program: Program
/**
 * Both pages live through the whole run. Whatever a test sets on them, such as being offline, has
 * to be taken back before the next one, or it goes on there.
 */
let sara: Page
let daniel: Page

beforeAll(async () => {
  program = await startProgram()
  ;[sara, daniel] = await openPair(program)
})
afterAll(() => program?.close())

/** A group of Sara's with Daniel in it, open at both. */
async function openGroup(groupType: WireGroupType, title: string, definition?: object) {
  // These are the accounts behind the two pages: calls made through them act for Sara and Daniel
  // without touching their windows.
  const [teacher, student] = ['0912 111 1111', '0912 222 2222'].map((phone) => program.gateway.account(phone))
  // Without a definition ext is undefined, and spreading undefined below adds no field at all to
  // the request. With one, the questions and limits travel as JSON text under the key meta-schema.
  const ext = definition && [MapValueItem({ key: 'meta-schema', value: StringValue({ text: JSON.stringify(definition) }) })]
  // The title's length serves as rid: "Paper models" gives 12n, "Lunch" 5n. No two titles here are
  // equally long, so a new title of a length already taken would be the first to repeat a rid.
  const { group } = teacher!.call(
    CreateGroup({ rid: BigInt(title.length), title, groupType, users: [student!.userPeer], ...(ext && { ext: MapValue({ items: ext }) }) }),
  )
  for (const page of [sara, daniel]) {
    // Attached is enough: the entry has to be in the page, but needn't be visible, as when a
    // narrow window shows a conversation instead of the list. Waiting for it makes sure that the
    // page knows the group before the address leads there.
    await page.getByTestId('recent-item').filter({ hasText: title }).waitFor({ state: 'attached' })
    // The function runs in the browser and can't see the variables of this file, so the id is
    // handed over as an argument.
    await page.evaluate((id) => (location.hash = `#/im/g${id}`), group!.id)
  }
  return { gid: group!.id, teacher: teacher!, student: student! }
}

test('a lesson reaches the student, and a question is answered to that student alone', async () => {
  const { gid } = await openGroup('EDUCATION', 'Paper models')
  await sara.getByTestId('education-EditingToggle').click()
  await sara.getByTestId('education-fab').click()
  await sara.getByTestId('education-create-lesson').click()
  await sara.getByTestId('EducationAddOrUpdateItem-title').fill('Clean cuts')
  await sara.keyboard.press('Enter')

  await daniel.getByTestId('education-signup').click()
  await daniel.getByTestId('entry-lesson').filter({ hasText: 'Clean cuts' }).click()
  await daniel.getByTestId('compose-field').fill('My edges fray')
  await daniel.keyboard.press('Enter')

  // The number in her list would lead her to nothing otherwise.
  const students = sara.getByTestId('education-members-button')
  // The Persian digit one: the count has to reach her after Daniel's question, before the list is
  // opened.
  await students.getByText('۱').waitFor()
  await students.click()
  await sara.getByTestId('education-studentListView').getByText('۱').waitFor()
  // Her hands are quicker than her computer: she presses the lesson as soon as nothing covers it.
  await slowDown(sara, 8)
  await sara
    .getByTestId('education-studentListView')
    .getByText('Daniel Novak')
    .evaluate(async (student) => {
      // The search for the lesson runs in the page itself, together with the press on the student.
      // Steps sent from here one by one would come later, and a click by Playwright would first
      // wait for the card to be still.
      student.closest('button')!.click()
      const lesson = () => {
        // Looks at the point 20 pixels inside the card's corner. While the list still lies over
        // it, another element is found there and the answer is null; it is null too when there is
        // no card yet.
        const card = document.querySelector<HTMLElement>('[data-testid=entry-lesson]')
        const { x = 0, y = 0 } = card?.getBoundingClientRect() ?? {}
        return card?.contains(document.elementFromPoint(x + 20, y + 20)) ? card : null
      }
      // The pause between two looks gives the page time to go on drawing. Without it the loop
      // would block the very change that it waits for.
      while (!lesson()) await new Promise((later) => setTimeout(later))
      lesson()!.click()
    })
  // Back to full speed, or the rest of the run would be slowed down eightfold.
  await slowDown(sara, 1)
  await sara.getByTestId('bubble').filter({ hasText: 'My edges fray' }).waitFor()
  // It stands there at once, also before the service has heard of it.
  await program.stopGateway()
  // With the gateway stopped, the bubble below can come only from her own page. Daniel's copy is
  // awaited after the restart, which shows that the message was kept and sent later.
  await sara.getByTestId('compose-field').fill('Change the blade')
  await sara.keyboard.press('Enter')
  await sara.getByTestId('bubble').filter({ hasText: 'Change the blade' }).waitFor()
  await program.startGateway()
  await daniel.getByTestId('bubble').filter({ hasText: 'Change the blade' }).waitFor()

  // What she hasn't finished waits for her there, and nowhere else.
  await sara.getByTestId('compose-field').fill('And press less')
  // Reloading drops whatever the page held in memory, so the words must come back from where they
  // were kept.
  await sara.reload()
  await expect.poll(() => sara.getByTestId('compose-field').inputValue()).toBe('And press less')

  // What the whole course sees stays empty.
  await sara.evaluate(() => (location.hash = location.hash.replace(/\/students\/\d+/, '')))
  // The address has lost its last part: "#/im/g5/students/7", for instance, becomes "#/im/g5",
  // which is the course itself instead of her talk with one student.
  await sara.getByTestId('no-messages').waitFor()
  // Nor does the key that takes up the last message again find there what she wrote to somebody else.
  await sara.getByTestId('compose-field').press('ArrowUp')
  // Two things could wrongly turn up here: the unfinished "And press less" and the sent "Change
  // the blade".
  expect(await sara.getByTestId('compose-field').inputValue()).toBe('')

  // Nor does it get to see what he was asking when she made him a teacher.
  await daniel.getByTestId('compose-field').fill('Is my mark wrong?')
  const teacher = program.gateway.account('0912 111 1111')!
  const { userPeer } = program.gateway.account('0912 222 2222')!
  const { groupPeer } = teacher.group(gid)
  // The role changes while his question still stands unsent in the field. It is handed back to him
  // in a modal, and the field, which now belongs to a teacher, has to be empty.
  teacher.call(AddUserRole({ groupPeer, userPeer, isAdmin: true, isGuest: false, isModerator: false }))
  await daniel.getByTestId('info-modal').filter({ hasText: 'Is my mark wrong?' }).getByRole('button').click()
  expect(await daniel.getByTestId('compose-field').inputValue()).toBe('')

  // Nobody answers a student who has left, and believes that he reads it.
  teacher.call(KickUser({ groupPeer, user: userPeer, rid: 1n }))
  // The kick came from the gateway, not from her page, so her list has to learn of it by itself.
  await sara.evaluate((id) => (location.hash = `#/im/g${id}/students`), gid)
  await sara.getByTestId('education-studentListView').getByText('دیگر در این دوره نیست').waitFor()
  expect(program.complaints).toEqual([])
})

/** From the last question: the same button has led there. */
async function handIn(page: Page) {
  // On an earlier question this button only goes on to the next one. No confirmation would open
  // then, and the following line would wait in vain.
  await page.getByTestId('form-submitButton').click()
  await page.getByTestId('confirm-modal-confirm-button').click()
}

test('when the time is up, what was typed is handed in by itself, also when the service is away just then', async () => {
  // In these tests a question of q_type 0 is answered in the text field exam-answer, and one of
  // q_type 3 with a file.
  const question = { id: 'q1', q_type: 0, title: 'Why?', score: 5, choices: [], correct_ids: [], sort_key: 1 }
  const { gid, teacher } = await openGroup('EXAM', 'Short exam', { questions: [question], duration_limit: 5 })
  await daniel.getByTestId('exam-start-button').click()
  await daniel.getByTestId('exam-answer').fill('Because of the')
  // Moves the program's time by exactly the limit of five minutes that the exam was given, without
  // a real wait.
  program.passMinutes(5)
  // Nobody looks at the typing itself. The call sends Daniel's page something from the service
  // after the time has moved; a later test names the same call tellTime.
  teacher.call(Typing({ peer: teacher.group(gid).peer, typingType: 'TEXT' }))
  // Stopped right after the time was told, so that the page has to notice the end and keep the
  // answer while nobody can take it. The finish page is awaited only after the restart.
  await program.stopGateway()
  await daniel.getByTestId('info-modal').waitFor()
  await program.startGateway()
  await daniel.getByTestId('exam-finish-page').waitFor({ state: 'attached' })

  await sara.getByTestId('exam-submission-card').click()
  // The answer was never handed in by a press, so finding it on Sara's side shows that the page
  // did it.
  await sara.getByTestId('exam-question-card').filter({ hasText: 'Because of the' }).waitFor()
  expect(program.complaints).toEqual([])
})

test('whoever looks at another conversation when the time is up is told so, and nothing typed is lost', async () => {
  const question = { id: 'q1', q_type: 0, title: 'How?', score: 5, choices: [], correct_ids: [], sort_key: 1 }
  const { gid, teacher } = await openGroup('EXAM', 'An exam left alone', { questions: [question], duration_limit: 5 })
  await daniel.getByTestId('exam-start-button').click()
  await daniel.getByTestId('exam-answer').fill('With a ruler')
  // Leaves the exam with its text typed but not handed in. From here on no exam page is open that
  // could watch the time.
  await daniel.evaluate(() => (location.hash = '#/im'))
  program.passMinutes(5)
  teacher.call(Typing({ peer: teacher.group(gid).peer, typingType: 'TEXT' }))
  // The modal names the exam, since he is looking at something else when it appears.
  await daniel.getByTestId('info-modal').filter({ hasText: 'An exam left alone' }).getByRole('button').click()

  await sara.getByTestId('exam-submission-card').click()
  await sara.getByTestId('exam-submission-modal').getByText('ارسال‌شده').waitFor()
  await sara.getByTestId('exam-question-card').filter({ hasText: 'With a ruler' }).waitFor()
  expect(program.complaints).toEqual([])
})

test('an exam that was begun with the last version is handed in by the next one, wherever its page is', async () => {
  // The id is left out here and added below, so that both questions share the rest.
  const question = { q_type: 0, title: 'Where to?', score: 5, choices: [], correct_ids: [], sort_key: 1 }
  const questions = ['q1', 'q2'].map((id) => ({ ...question, id }))
  const { gid, teacher } = await openGroup('EXAM', 'An exam during updates', { questions, duration_limit: 5 })
  await daniel.getByTestId('exam-start-button').click()
  await daniel.getByTestId('exam-answer').fill('To the river')
  // Goes on to q2, which stays unanswered: the attempt is under way and not handed in.
  await daniel.getByTestId('form-submitButton').click()
  await sara.getByTestId('exam-submission-card').click()
  // The answer must have arrived before the device's copy is deleted below, as the sheet is the
  // only place left to take it from.
  await sara.getByTestId('exam-question-card').filter({ hasText: 'To the river' }).waitFor()
  await daniel.evaluate(() => (location.hash = '#/im'))
  // It kept nothing on the device once the sheet had all answers.
  await daniel.evaluate(() => {
    // Matches keys that begin with "attempt-answers " or "attempts-here" and leaves the others, so
    // he stays logged in. Object.keys makes its list before the loop starts, so removing entries
    // on the way skips none.
    for (const key of Object.keys(localStorage)) if (/^attempt(-answers |s-here)/.test(key)) localStorage.removeItem(key)
  })
  await daniel.reload()
  // The restarted page has to be up before the time moves, so that it hears of the end while it
  // runs.
  await daniel.getByTestId('recent-item').first().waitFor()
  // One minute past the limit of five.
  program.passMinutes(6)
  teacher.call(Typing({ peer: teacher.group(gid).peer, typingType: 'TEXT' }))
  // Her modal has been open since before the reload, and has to change from under way to sent
  // without being opened again.
  await sara.getByTestId('exam-submission-modal').getByText('ارسال‌شده').waitFor()
  await daniel.getByTestId('info-modal').filter({ hasText: 'An exam during updates' }).getByRole('button').click()
  expect(program.complaints).toEqual([])
})

test('an exam is taken once, on whichever device, and what comes after it was handed in changes nothing', async () => {
  const question = { id: 'q1', q_type: 0, title: 'Where?', score: 5, choices: [], correct_ids: [], sort_key: 1 }
  // With submission_limit 1, the second device must join the attempt that is under way, not begin
  // another.
  await openGroup('EXAM', 'An exam for one attempt', { questions: [question], submission_limit: 1 })
  const laptop = await program.open()
  await logIn(laptop, '9122222222')
  // Daniel's page is already at the exam, so the part of his address after the # takes the laptop
  // to the same place.
  await laptop.evaluate((hash) => (location.hash = hash), new URL(daniel.url()).hash)
  // Waits until the laptop shows the exam as not begun. Its button then has to change by itself
  // once Daniel starts on the other device.
  await laptop.getByTestId('exam-start-button').waitFor()
  await daniel.getByTestId('exam-start-button').click()
  await daniel.getByTestId('exam-answer').fill('At the gate')

  // The same attempt goes on there.
  await laptop.getByTestId('exam-start-button').filter({ hasText: 'ادامه' }).click()
  // Offline before anything is typed, so "Too late" stays on the laptop until Daniel has handed in
  // the attempt. The other order could bring it onto the sheet in time.
  await laptop.context().setOffline(true)
  await laptop.getByTestId('exam-answer').fill('Too late')
  await handIn(daniel)
  await sara.getByTestId('exam-submission-card').click()
  const sheet = sara.getByTestId('exam-submission-modal')
  await sheet.getByText('At the gate').waitFor()
  await laptop.context().setOffline(false)
  // The text that no longer counts is shown to him again. Only after this modal is it known that
  // the laptop has heard of the hand-in, so the counts below are taken then.
  await laptop.getByTestId('info-modal').filter({ hasText: 'Too late' }).waitFor()
  expect(await sheet.getByText('At the gate').count()).toBe(1)
  expect(await sara.getByTestId('exam-submission-card').count()).toBe(1)
})

test('whoever is taken out of an exam is told so, and hands in all that he answered after an invitation', async () => {
  const question = { q_type: 0, title: 'Who?', score: 5, choices: [], correct_ids: [], sort_key: 1 }
  const questions = ['q1', 'q2'].map((id) => ({ ...question, id }))
  const { gid, teacher, student } = await openGroup('EXAM', 'An exam that is broken off', { questions })
  const { groupPeer } = teacher.group(gid)
  await daniel.getByTestId('exam-start-button').click()
  await daniel.getByTestId('exam-answer').fill('The architect')
  teacher.call(KickUser({ groupPeer, user: student.userPeer, rid: 2n }))
  // The notice has to come up over an attempt that is under way, without the page being opened
  // again.
  await daniel.getByTestId('attempt-problem').waitFor()
  // Out of the group he can still go on to q2 and write there. It is on this last question, where
  // the button would hand in, that it is disabled.
  await daniel.getByTestId('form-submitButton').click()
  await daniel.getByTestId('exam-answer').fill('The builder')
  expect(await daniel.getByTestId('form-submitButton').isDisabled()).toBe(true)
  teacher.call(InviteUser({ groupPeer, user: student.userPeer, rid: 3n }))
  // The notice has to be gone before the button is pressed: it goes away once the invitation has
  // arrived.
  await daniel.getByTestId('attempt-problem').waitFor({ state: 'detached' })
  await handIn(daniel)
  await sara.getByTestId('exam-submission-card').click()
  // Both answers have to be there, the one typed just before he was taken out and the one typed
  // while he was.
  for (const answer of ['The architect', 'The builder']) await sara.getByTestId('exam-question-card').filter({ hasText: answer }).waitFor()
  expect(program.complaints).toEqual([])
})

test('a file that is on its way keeps nobody from the next question', async () => {
  const question = { title: 'Your plan', score: 5, choices: [], correct_ids: [], sort_key: 1 }
  const questions = [
    { ...question, id: 'q1', q_type: 3 },
    { ...question, id: 'q2', q_type: 0 },
  ]
  // With is_info_first false the form for the student number comes after the questions, so handing
  // in leads there before the finish page.
  const signUp = { info_schema: [{ tag: 'f1', type: 1, title: 'Student number' }], is_info_first: false }
  await openGroup('EXAM', 'An exam with a plan', { questions, ...signUp })
  await daniel.getByTestId('exam-start-button').click()
  // A file made in memory, so no file has to lie on the disk for the test.
  const plan = { name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('Two rooms') }
  await daniel.locator('input[type=file]').setInputFiles(plan)
  // Cut off right after the file was chosen, so that it can't finish its way while he goes on.
  await daniel.context().setOffline(true)
  // Pressed twice it still goes on by one, and hands nothing in.
  await daniel.getByTestId('form-submitButton').dblclick()
  // The text field belongs to q2, so it also shows that the two presses led there and not beyond.
  await daniel.getByTestId('exam-answer').fill('With a window')
  await daniel.context().setOffline(false)
  await handIn(daniel)
  // What the form after the questions asks for is asked until it is there.
  await daniel.getByTestId('exam-sign-up-page').waitFor()
  // Reloaded before the form is filled in: the page has to remember that the questions are done
  // and ask for the number again.
  await daniel.reload()
  // Persian digits, as a Persian keyboard gives them.
  await daniel.getByTestId('exam-signup-form-field-0').locator('input').fill('۹۸۷')
  await daniel.getByTestId('exam-sign-up-send').click()
  await daniel.getByTestId('exam-finish-page').waitFor()
  await sara.getByTestId('exam-submission-card').click()
  for (const answer of ['plan.txt', 'With a window']) await sara.getByTestId('exam-question-card').filter({ hasText: answer }).waitFor()
})

test('an exam that is open can be taken on a computer whose clock is an hour ahead', async () => {
  const question = { id: 'q1', q_type: 0, title: 'When?', score: 5, choices: [], correct_ids: [], sort_key: 1 }
  // The end lies 1,800,000 ms, or 30 minutes, ahead. The laptop's clock is moved by 60, so by its
  // own reckoning the exam was over half an hour ago.
  await openGroup('EXAM', 'An exam that ends before noon', { questions: [question], end_time: Date.now() + 1_800_000 })
  const laptop = await program.open()
  // An init script runs before the page's own scripts, but only from the next load on. Hence the
  // reload below.
  await laptop.addInitScript(() => {
    const now = Date.now
    // now holds the true function from before. Calling Date.now in here would call this
    // replacement again without end.
    Date.now = () => now() + 3_600_000
  })
  await laptop.reload()
  await logIn(laptop, '9122222222')
  await laptop.evaluate((hash) => (location.hash = hash), new URL(daniel.url()).hash)
  await laptop.getByTestId('exam-start-button').click()
  await laptop.getByTestId('exam-answer').fill('Now')
  // Handed in without a network, it says that it is only kept.
  await laptop.context().setOffline(true)
  await handIn(laptop)
  // The page must tell apart what is only kept here from what has been sent: first it says that
  // there is no connection, and once the network is back, that the sheet was sent.
  await laptop.getByTestId('exam-finish-page').getByText('اتصال برقرار نیست').waitFor()
  await laptop.context().setOffline(false)
  await laptop.getByTestId('exam-finish-page').getByText('ارسال‌شده').waitFor()
  await sara.getByTestId('exam-submission-card').click()
  await sara.getByTestId('exam-question-card').filter({ hasText: 'Now' }).waitFor()
})

test('an exam that was begun in time without a network arrives after its end, late for all to see, and its marks reach the student', async () => {
  const question = { title: 'Your plan', score: 10, choices: [], correct_ids: [], sort_key: 1 }
  const questions = [
    { ...question, id: 'q1', q_type: 0 },
    { ...question, id: 'q2', q_type: 3 },
  ]
  // His computer at home is on, and must not hand in a sheet without its answers.
  await logIn(await program.open(), '9122222222')
  // The exam is open for 30 minutes. The time is moved by 120 later, so the sheet arrives long
  // after the end though it was begun and finished before it.
  await openGroup('EXAM', 'An exercise with a photo', { questions, end_time: Date.now() + 1_800_000 })
  // The exam has to be on his phone before the network goes, or there would be nothing to begin.
  await daniel.getByTestId('exam-start-button').waitFor()
  await daniel.context().setOffline(true)
  await daniel.getByTestId('exam-start-button').click()
  await daniel.getByTestId('exam-answer').fill('Two rooms')
  await daniel.getByTestId('form-submitButton').click()
  // A piece of Sara's window makes a true JPEG of 300 by 200 pixels, which a browser can show as a
  // picture.
  const picture = await sara.screenshot({ type: 'jpeg', clip: { x: 0, y: 0, width: 300, height: 200 } })
  await daniel.locator('input[type=file]').setInputFiles({ name: 'hand1.jpg', mimeType: 'image/jpeg', buffer: picture })
  await daniel.getByText('hand1.jpg').waitFor()
  await handIn(daniel)
  // Time passes while he is still offline. Were the network back first, the sheet could arrive in
  // time and never be marked as late.
  program.passMinutes(120)
  await daniel.context().setOffline(false)

  const card = sara.getByTestId('exam-submission-card')
  await card.filter({ hasText: 'پس از پایان وقت رسید' }).click()
  await sara.getByTestId('exam-question-card').filter({ hasText: 'hand1.jpg' }).click()
  // The photo itself has to be shown to her, not just the name of the file.
  await sara.getByTestId('exam-correction-modal').getByRole('button', { name: 'hand1.jpg' }).locator('img').waitFor()
  for (const name of ['hand1.jpg', 'Two rooms']) {
    // The photo's question is open already from the press above, so only the second round has to
    // choose its question.
    if (name === 'Two rooms') await sara.getByTestId('exam-question-card').filter({ hasText: name }).click()
    await sara.getByTestId('exam-score').fill('8')
    await sara.getByTestId('exam-comment').fill('Well said')
    await sara.getByTestId('exam-correction-modal').getByTestId('submit-button').click()
  }
  // She presses neither "Pass" nor "Fail".
  await daniel.getByTestId('exam-finish-button').click()
  await daniel.getByTestId('exam-submission-card').click()
  // The comment stands there twice, once for each question, and Playwright refuses to wait for a
  // text with two matches unless one is picked.
  await daniel.getByTestId('exam-submission-modal').getByText('Well said').first().waitFor()
  expect(program.complaints).toEqual([])
})

test('whoever begins an exam at his computer and goes on in the train loses nothing to the computer', async () => {
  const question = { q_type: 0, title: 'Which way?', score: 5, choices: [], correct_ids: [], sort_key: 1 }
  const questions = ['q1', 'q2'].map((id) => ({ ...question, id }))
  const { gid, teacher } = await openGroup('EXAM', 'An exam that is begun at a desk', { questions, duration_limit: 30 })
  const desk = await program.open()
  await logIn(desk, '9122222222')
  await desk.evaluate((id) => (location.hash = `#/im/g${id}`), gid)
  await desk.getByTestId('exam-start-button').click()
  // Daniel's own page speaks English, so the button that other devices call "ادامه" is "Continue"
  // here.
  await daniel.getByTestId('exam-start-button').filter({ hasText: 'Continue' }).click()
  await daniel.getByTestId('exam-answer').waitFor()
  await desk.getByTestId('exam-answer').fill('By the')
  // Nobody has touched it for minutes.
  await desk.evaluate(() => {
    // Bound to performance, because the browser refuses the function when it is called without its
    // object. The 200,000 ms added make 3 minutes and 20 seconds.
    const now = performance.now.bind(performance)
    performance.now = () => now() + 200_000
  })
  // The phone must have the words from the desk before it goes offline, so that "By the river" is
  // written over them and not beside them.
  await expect.poll(() => daniel.getByTestId('exam-answer').inputValue()).toBe('By the')
  await daniel.context().setOffline(true)
  await daniel.getByTestId('exam-answer').fill('By the river')
  await daniel.getByTestId('form-submitButton').click()
  await daniel.getByTestId('exam-answer').fill('Over the bridge')
  // One minute past the limit of 30. The desk is online and still holds the shorter "By the",
  // while the phone has the full answers and no network.
  program.passMinutes(31)
  const tellTime = () => teacher.call(Typing({ peer: teacher.group(gid).peer, typingType: 'TEXT' }))
  tellTime()
  // The desk has noticed the end before the phone comes back, which is the moment when it could
  // hand in its older words.
  await desk.getByTestId('info-modal').waitFor()
  await daniel.context().setOffline(false)
  // Told again at each look: a single call might pass before the phone is connected again, and it
  // would then not hear of the time.
  const isDone = () => {
    tellTime()
    return daniel.getByTestId('exam-finish-page').count()
  }
  await expect.poll(isDone).toBe(1)

  await sara.getByTestId('exam-submission-card').click()
  // "By the" alone doesn't match "By the river", so the desk's older text can't pass for his
  // answer.
  for (const answer of ['By the river', 'Over the bridge'])
    await sara.getByTestId('exam-question-card').filter({ hasText: answer }).waitFor()
  expect(program.complaints).toEqual([])
})

test('the choices of a question are written one after the other, with the mouse too', async () => {
  // No definition is given, so the exam starts without questions and Sara writes the first.
  await openGroup('EXAM', 'An exam with choices')
  await sara.getByTestId('exam-add-question').click()
  await sara.getByTestId('exam-question-add-or-update-title-input').fill('Which wood bends?')
  const next = sara.getByTestId('add-new-choice-text-input')
  // The only click into the field. After each press on the plus the letters go wherever the focus
  // is, so it has to be back in an empty field.
  await next.click()
  for (const wood of ['Oak', 'Pine']) {
    await sara.keyboard.type(wood)
    await sara.getByTestId('addNewChoicePlusIcon').click()
  }
  await sara.keyboard.type('Ash')
  // The value is exactly "Ash": nothing of "Pine" has stayed, and no letter went elsewhere.
  expect(await next.inputValue()).toBe('Ash')
  await sara.getByTestId('exam-choice-correct').first().click()
  await sara.getByTestId('exam-question-done').click()
  const settings = sara.getByTestId('exam-settings-modal')
  await settings.getByTestId('submit-button').click()
  await settings.waitFor({ state: 'detached' })
})

test('two who change questions of one exam in the same moments keep what each has done, also over a slow line', async () => {
  // A second away, there and back.
  await sara.context().routeWebSocket(/./, (near) => {
    // Once handlers are set, Playwright passes nothing on by itself, so both directions need their
    // own send. Each waits 1000 ms, which makes two seconds for a question and its answer.
    const far = near.connectToServer()
    near.onMessage((message) => void setTimeout(() => far.send(message), 1000))
    far.onMessage((message) => void setTimeout(() => near.send(message), 1000))
  })
  // Only sockets opened after the route was set go through it, so the page has to connect anew.
  await sara.reload()
  const laptop = await program.open()
  await logIn(laptop, '9122222222')
  // The ids become q0 and q1. Below, the rows are chosen by their place: 0 is "Why?" and 1 is
  // "Who?".
  const questions = ['Why?', 'Who?'].map((title, at) => ({
    id: `q${at}`,
    q_type: 0,
    title,
    score: 5,
    choices: [],
    correct_ids: [],
    sort_key: 1,
  }))
  const { gid, teacher, student } = await openGroup('EXAM', 'An exam of two', { questions })
  const { groupPeer } = teacher.group(gid)
  // As an admin, Daniel's account may open the settings too, and the laptop is logged in with it.
  teacher.call(AddUserRole({ groupPeer, userPeer: student.userPeer, isAdmin: true, isGuest: false, isModerator: false }))
  await laptop.evaluate((id) => (location.hash = `#/im/g${id}`), gid)
  const rows = (page: Page) => page.getByTestId('exam-settings-row')
  const open = async (page: Page) => {
    await page.getByTestId('dialog-header').filter({ hasText: 'An exam of two' }).getByTestId('dialog-title').click()
    await page.getByTestId('exam-settings').click()
    await rows(page).first().waitFor()
  }
  const word = async (page: Page, at: number, title: string) => {
    await rows(page).nth(at).getByTestId('PencilIconButton').click()
    await page.getByTestId('exam-question-add-or-update-title-input').fill(title)
    await page.getByTestId('exam-question-done').click()
  }
  const save = async (page: Page) => {
    const dialog = page.getByTestId('exam-settings-modal')
    await dialog.getByTestId('submit-button').click()
    await dialog.waitFor({ state: 'detached' })
  }
  // Both dialogs are open before either saves, so each holds the other's question in its old
  // wording. Saving the whole list as it stands there would undo what the other did.
  await Promise.all([open(sara), open(laptop)])
  await word(sara, 0, 'Why so?')
  await word(laptop, 1, 'Who else?')
  await Promise.all([save(sara), save(laptop)])
  // Opened again after both have saved, so the rows show what came of the two changes together.
  await laptop.getByTestId('exam-settings').click()
  for (const title of ['Why so?', 'Who else?']) await rows(laptop).filter({ hasText: title }).waitFor()
  expect(program.complaints).toEqual([])
})

test('who makes a survey can change a question that he has just added, and delete one that is saved', async () => {
  // Sara's connection still goes through the delay of the test before, as the route is never
  // removed.
  await openGroup('SURVEY', 'Lunch')
  const [dialog, editor] = [sara.getByTestId('survey-settings'), sara.getByTestId('survey-question-editor')]
  const row = (title: string) => dialog.locator('li').filter({ hasText: title })
  // Serves for new and existing questions alike: the editor must be open already, and it is done
  // when the row shows the new title.
  const word = async (title: string) => {
    await sara.getByTestId('survey-question-title').fill(title)
    await editor.getByTestId('submit-button').click()
    await row(title).waitFor()
  }
  const save = async () => {
    await sara.getByTestId('survey-settings-save').click()
    await dialog.waitFor({ state: 'detached' })
  }
  await sara.getByTestId('survey-addQuestion').click()
  await word('Soup?')
  const edit = (title: string) => row(title).getByRole('button', { name: 'ویرایش' }).click()
  await edit('Soup?')
  // Nobody has answered yet.
  await sara.getByTestId('survey-question-type').click()
  await sara.getByRole('option', { name: 'تشریحی' }).click()
  await word('Soup or rice?')
  await sara.getByTestId('survey-newQuestion').click()
  await word('More bread?')
  await save()
  await sara.getByTestId('dialog-header').filter({ hasText: 'Lunch' }).getByTestId('dialog-title').click()
  await sara.getByTestId('survey-open-settings').click()
  await row('Soup or rice?').filter({ hasText: 'تشریحی' }).waitFor()
  await edit('Soup or rice?')
  expect(await sara.getByTestId('survey-question-type').isDisabled()).toBe(true)
  // Leaves the editor without a change, so that the row below it can be reached.
  await sara.keyboard.press('Escape')
  await row('Soup or rice?').getByRole('button', { name: 'حذف' }).click()
  await sara.getByTestId('confirm-modal-confirm-button').click()
  await row('Soup or rice?').waitFor({ state: 'detached' })
  // Deleting took the row out of the dialog; opening the settings once more after this shows
  // whether it is gone from the survey as well.
  await save()
  await sara.getByTestId('survey-open-settings').click()
  // Waits for the question that stays, so that the count below isn't taken from a list that is
  // still empty.
  await row('More bread?').waitFor()
  expect(await row('Soup or rice?').count()).toBe(0)
})
