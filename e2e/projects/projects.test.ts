/*
 * Lets two people work on one board and compares what each page shows after every kind of change,
 * with the gateway stopped for a while and with single requests refused. The tests form a chain:
 * the first makes the project Garden and its list Plan, and the later ones go on with the same
 * pages, dialogs and list. Run alone, the second or third would find nothing to work on. The last
 * puts a task in through the gateway and not by hand.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SendMessage, UpdateMessage } from '../../engine/schema/messages'
import { jsonMessage } from '../../gateway/contents'
import { isChromium, openPair, type Program, startProgram } from '../program'

// One person plans on the board, the other sees each step on a phone.

let program: Program
let sara: Page
let daniel: Page

beforeAll(async () => {
  program = await startProgram()
  ;[sara, daniel] = await openPair(program)
})
afterAll(() => program?.close())

const lane = (page: Page, name: string) => page.getByTestId(`project-list-${name}`)
/**
 * The title is part of the test id, so a renamed task has to be looked up by its new name.
 */
const card = (page: Page, name: string) => page.getByTestId(`project-task-${name}`)

test('tasks are written, moved, finished and discussed, and are there after a restart without the service', async () => {
  await sara.getByTestId('create-group-button').click()
  await sara.getByTestId('group-type-project').click()
  await sara.getByTestId('createGroup-groupName').fill('Garden')
  await sara.keyboard.press('Enter')
  await sara.getByTestId('createGroup-contact').filter({ hasText: 'Daniel' }).click()
  await sara.getByTestId('create-group-confirm-button').click()

  await sara.getByTestId('addItemButton').click()
  const first = sara.locator('[data-lane]')
  // The project begins with a list of its own, which is renamed here and not added.
  await first.getByTestId('list-dots').click()
  await sara.getByRole('menuitem').first().click()
  await sara.getByTestId('newListTitle').fill('Plan')
  await sara.keyboard.press('Enter')
  await lane(sara, 'Plan').waitFor()
  for (const title of ['Dig', 'Plant']) {
    await lane(sara, 'Plan').getByTestId('addTaskToList').click()
    await sara.getByTestId('taskModalTitleField').fill(title)
    // One unticked step for each task: the 0/1 looked for after the change of status comes from
    // here.
    await sara.getByTestId('checkListTitle').fill('Buy tools')
    await sara.getByTestId('saveTaskModal').click()
    await card(sara, title).waitFor()
  }

  await daniel.getByTestId('recent-item').filter({ hasText: 'Garden' }).click()
  // Gives the ids in the order of the page, so one comparison covers both which cards are there
  // and how they are sorted.
  const titles = () => daniel.locator('[data-rid]').evaluateAll((cards) => cards.map((one) => (one as HTMLElement).dataset.testid))
  // Plant was written second and stands first, so new tasks go to the top.
  await expect.poll(titles).toEqual(['project-task-Plant', 'project-task-Dig'])
  if (isChromium(sara)) {
    // Three pixels below the upper edge of Plant is where Dig is dropped, so it lands above it and
    // not below.
    await card(sara, 'Dig').dragTo(card(sara, 'Plant'), { targetPosition: { x: 20, y: 3 } })
    await expect.poll(titles).toEqual(['project-task-Dig', 'project-task-Plant'])

    // The same by keyboard, there and back.
    for (const way of ['move-down', 'move-up']) {
      await card(sara, 'Dig').getByRole('button').first().focus()
      await sara.keyboard.press('Shift+F10')
      await sara.getByTestId(way).press('Enter')
      await expect
        .poll(titles)
        .toEqual(way === 'move-up' ? ['project-task-Dig', 'project-task-Plant'] : ['project-task-Plant', 'project-task-Dig'])
    }
  } else {
    // Who drives other browsers can't drop anything, nor open a menu by keyboard.
    await card(sara, 'Dig').click({ button: 'right' })
    await sara.getByTestId('move-up').click()
    await expect.poll(titles).toEqual(['project-task-Dig', 'project-task-Plant'])
  }

  await card(sara, 'Dig').click({ button: 'right' })
  await sara.getByTestId('context-menu-status-done').click()
  // Daniel's page is the one to check: it shows that the status has gone through the service and
  // not just changed on Sara's screen.
  await card(daniel, 'Dig').getByTestId('status-done').waitFor()
  // The change of status has left the checklist alone.
  await expect.poll(() => card(daniel, 'Dig').innerText()).toContain('0/1')

  await card(daniel, 'Dig').click()
  await daniel.getByTestId('comments').click()
  await daniel.getByTestId('thread').getByRole('textbox').fill('The ground is frozen')
  await daniel.keyboard.press('Enter')
  await card(sara, 'Dig').click()
  await sara.getByTestId('comments').click()
  await sara.getByTestId('thread').getByText('The ground is frozen').waitFor()

  // With the gateway stopped, whatever shows after the reload must come from what the device has
  // kept.
  await program.stopGateway()
  await daniel.reload()
  await card(daniel, 'Dig').getByTestId('status-done').waitFor()
  // The next tests need the gateway again, so it is started before this one ends.
  await program.startGateway()
  expect(program.complaints).toEqual([])
})

test('a task that the service refuses is open again with all that was written', async () => {
  // The first test leaves Sara's task dialog open, and it would cover the button for a new task.
  await sara.getByTestId('close-modal').click()
  // Writing a task sends a message, while changing one updates it, so the two refusals in this
  // test name different requests.
  program.gateway.failNext('NO_PERMISSION', SendMessage.header)
  await lane(sara, 'Plan').getByTestId('addTaskToList').click()
  await sara.getByTestId('taskModalTitleField').fill('Water')
  await sara.getByTestId('task-modal-description-field').fill('Twice a day')
  await sara.getByTestId('checkListTitle').fill('Buy a can')
  await sara.getByTestId('saveTaskModal').click()
  await sara.getByTestId('snackbar').waitFor()
  await expect.poll(() => sara.getByTestId('task-modal-description-field').inputValue()).toBe('Twice a day')
  await sara.getByTestId('saveTaskModal').click()
  // The checklist has come through the refusal too: 0/1 in Persian digits, from the one step
  // written before it.
  await card(sara, 'Water').filter({ hasText: '۰/۱' }).waitFor()

  await card(sara, 'Water').click()
  program.gateway.failNext('NO_PERMISSION', UpdateMessage.header)
  await sara.getByTestId('taskModalTitleField').fill('Water the roses')
  // The list may already hold entries from the refusal above, so growth is measured and not a
  // fixed number.
  const before = program.complaints.length
  await sara.getByTestId('saveTaskModal').click()
  await expect.poll(() => program.complaints.length).toBeGreaterThan(before)
  // The field held this text before saving as well. Only after the complaint has arrived does
  // finding it again tell anything.
  await expect.poll(() => sara.getByTestId('taskModalTitleField').inputValue()).toBe('Water the roses')
  await sara.getByTestId('saveTaskModal').click()
  await card(sara, 'Water the roses').waitFor()

  // So is a new list.
  program.gateway.failNext('NO_PERMISSION', SendMessage.header)
  await sara.getByTestId('add-list').click()
  await sara.getByTestId('newListTitle').fill('Autumn')
  await sara.keyboard.press('Enter')
  await sara.getByTestId('snackbar').waitFor()
  await expect.poll(() => sara.getByTestId('newListTitle').inputValue()).toBe('Autumn')
  // Earlier it would count as the second of a double one.
  await sara.waitForTimeout(400)
  await sara.keyboard.press('Enter')
  await lane(sara, 'Autumn').waitFor()
})

test('whoever scrolls on in a long checklist goes on writing where he was', async () => {
  // The number of the project is taken from the address, as in g12, since it was made by hand in
  // the first test. Sara's page must still be on it.
  const gid = Number(/g(\d+)/.exec(sara.url())![1])
  const own = program.gateway.account('0912 111 1111')!
  const listId = await sara.locator('[data-lane]').first().getAttribute('data-lane')
  const steps = Array.from({ length: 200 }, (_, at) => ({ title: `step ${at}`, checked: false }))
  // The checklist is a string of JSON inside the data, which is turned into JSON once more when it
  // is sent.
  const data = { _title: 'Harvest', _list_id: listId, _checklist: JSON.stringify(steps) }
  own.call(SendMessage({ peer: own.group(gid).peer, rid: 7n, message: jsonMessage(JSON.stringify({ dataType: 'task', data })) }))
  await card(sara, 'Harvest').click()
  // Matches step 2 and also step 2 and rest, but neither step 20 nor step 200. The space is needed
  // because the text grows while the same field is looked for.
  const step = sara.getByRole('textbox', { name: /^step 2( |$)/ })
  await step.click()
  await sara.keyboard.press('End')
  await sara.mouse.wheel(0, 4000)
  // Typing waits until step 90 is drawn, so step 2 is far out of view by then.
  await sara.getByTestId('checklist-90').waitFor()
  // The keys go to whatever has the focus, and nothing is clicked again. If scrolling had removed
  // the field of step 2, they would be lost.
  await sara.keyboard.type(' and rest')
  await expect.poll(() => step.inputValue()).toBe('step 2 and rest')
  await sara.getByTestId('saveTaskModal').click()
})
