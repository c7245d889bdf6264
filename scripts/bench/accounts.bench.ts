/*
 * Fills a large and a small account in one started program, opens a page for each, and yields a
 * row of comparison for each step. A step goes through `measure`, which runs it on both pages,
 * takes the least work each needed and hands the pair to `compared`. A `Side` joins the page of
 * the owner with writes that the colleague makes straight through the gateway. The steps build on
 * each other: many rely on the conversation or dialog that an earlier one left open, so they can't
 * be reordered freely.
 */
import { SendMessage, TextMessage, UpdateMessage } from '../../engine/schema'
import type { Account } from '../../gateway'
import { jsonMessage } from '../../gateway/contents'
import { entryData, type Filled, fillAccount, LARGE, SMALL, sheetData, taskData } from './accounts'
import { logIn, startProgram, type Viewer } from './program'
import { compared, type Row } from './row'

// What a large account costs beside one of a hundredth, in the processor time of the page as it ships. Both do each step at the same time,
// so that whatever else the machine does disturbs both.

export const titles = ['large', 'small']

const AIM = 1.5
/**
 * The default for steps with a `before`; `way.turns` overrides it.
 */
const TURNS = 3
/** Of what needs no preparation, and is soon done. */
const MORE_TURNS = 5

/**
 * The first of each pair is the field of `Filled` with the group's id, and picks the extra steps
 * at the end of the loop; the second only goes into the names of rows.
 */
const KINDS = [
  ['project', 'project'],
  ['oldProject', 'project that lies in its archive'],
  ['form', 'form'],
  ['ledger', 'ledger'],
  ['survey', 'survey'],
] as const

/**
 * Both sides draw from this one counter, so no two writes of a run get the same number from it.
 */
let lastRid = 1000n
const item = (dataType: string, data: object) => jsonMessage(JSON.stringify({ dataType, data }))

interface Side extends Viewer {
  filled: Filled
  /** Writes as the colleague. */
  write(group: number, message: Parameters<typeof SendMessage>[0]['message'], parentId?: bigint): void
  /**
   * `at` may exceed the number of tasks: it wraps around.
   */
  changeTask(at: number, title: string): void
  goTo(place: string): Promise<void>
}

function sideOf(viewer: Viewer, filled: Filled, own: Account, colleague: Account): Side {
  const { page } = viewer
  // Group 0 stands for the private conversation with the owner, since the colleague is the one who
  // writes.
  const peerOf = (group: number) => (group === 0 ? own.peer : colleague.group(group).peer)
  return {
    ...viewer,
    filled,
    write: (group, message, parentId) =>
      void colleague.call(SendMessage({ peer: peerOf(group), rid: ++lastRid, message, ...(parentId && { parentId }) })),
    changeTask(at, title) {
      const place = at % filled.tasks.length
      // List and sort key are those the task was filled with, so only its title changes and it
      // keeps its place.
      const updatedMessage = item('task', taskData(title, filled.list, place))
      const change = { peer: peerOf(filled.project), rid: filled.tasks[place]!, updatedMessage, setParentId: false, withoutAct: true }
      colleague.call(UpdateMessage(change))
    },
    // A new hash moves within the running page and doesn't load it again, so what the page holds
    // in memory stays.
    goTo: (place) => page.evaluate((hash) => void (location.hash = hash), `#/im/${place}`),
  }
}

export async function* rows(): AsyncGenerator<Row> {
  const filled: Filled[] = []
  // Large goes first and small second. `sides` keeps this order, and `measure` and `titles` count
  // on it. The marks 1 and 2 keep the phone numbers of the two apart in the one store.
  const program = await startProgram(({ scene }) => void filled.push(fillAccount(scene, LARGE, 1), fillAccount(scene, SMALL, 2)))
  try {
    const { gateway } = program
    const open = async (one: Filled) => sideOf(await program.open(), one, gateway.account(one.phone), gateway.account(one.colleague.phone))
    const sides = await Promise.all(filled.map(open))

    interface Way {
      turns?: number
      /** What has to stand before each turn, and isn't counted. */
      before?: (side: Side) => unknown
      /** The page counts from here on. */
      isReload?: boolean
      /** The end of the step counts, and not that of all the work that follows it. */
      isBrief?: boolean
    }
    /** One step on both sides. Without an aim it has to grow with the account. */
    async function measure(name: string, aim: number | undefined, work: (side: Side, turn: number) => unknown, way: Way = {}) {
      const times = sides.map(async (side) => {
        const spent: number[] = []
        for (let turn = 0; turn < (way.turns ?? (way.before ? TURNS : MORE_TURNS)); turn++) {
          await side.step(name, async () => {
            await way.before?.(side)
            // Without a `before`, later turns start from the rest that ended the turn before them.
            if (way.before || turn === 0) await side.whenQuiet()
            const start = way.isReload ? 0 : await side.worked()
            await work(side, turn)
            const end = await side.worked()
            await side.whenQuiet()
            // With a start of 100, an `end` of 130 and 180 once all is quiet, a brief step counts
            // 30 and another 80. Even a brief one waits for quiet first, so that its remaining
            // work doesn't fall into the next turn.
            spent.push((way.isBrief ? end : await side.worked()) - start)
          })
        }
        return Math.min(...spent) // whatever else the machine does only adds to it
      })
      const [many, few] = (await Promise.all(times)) as [number, number]
      return compared(name, many, few, aim)
    }

    const home = ({ goTo, filled }: Side) => goTo(`u${filled.colleague.id}`)
    const closed =
      (dialog: string) =>
      async ({ page }: Side): Promise<void> => {
        // Escape is pressed only if the dialog shows; otherwise it could close something else that
        // has to stay open.
        if (await page.getByTestId(dialog).isVisible()) await page.keyboard.press('Escape')
      }
    const text = (words: string) => TextMessage({ text: words })

    // One turn only: after it the page is logged in.
    yield await measure('The first login', undefined, (side) => logIn(side, side.filled.phone, gateway.demo.code), { turns: 1 })
    const reload = async ({ page }: Side) => {
      await page.reload()
      await page.getByTestId('recent-item').first().waitFor()
    }
    yield await measure('A reload, until the conversations show', AIM, reload, { before: home, isReload: true, isBrief: true })
    yield await measure('A reload, until all is at rest', AIM, reload, { before: home, isReload: true })

    // Going home first makes each turn a real switch; setting the same hash again would do
    // nothing.
    yield await measure('Switching to a conversation', AIM, ({ goTo, filled }) => goTo(`g${filled.talk}`), { before: home })
    const talk =
      (place: (side: Side) => number) =>
      async (side: Side, turn: number): Promise<void> => {
        for (let n = 0; n < 10; n++) {
          side.write(place(side), text(`Turn ${turn}, ${n}`))
          // Else what comes together is drawn together, the more the quicker the gateway is.
          await side.page.waitForTimeout(100)
        }
      }
    yield await measure(
      'Ten messages that arrive in it',
      AIM,
      talk(({ filled }) => filled.talk),
    )
    // The large conversation from the step before is still open, while these go to the private one
    // with the owner.
    yield await measure(
      'Ten messages that arrive elsewhere',
      AIM,
      talk(() => 0),
    )
    yield await measure('Its members', AIM, ({ page }) => page.getByTestId('dialog-title').click(), { before: closed('dialog-info-modal') })
    // `closed` runs before a turn and not after the last, so the dialog is still open here.
    for (const { page } of sides) await page.keyboard.press('Escape')
    yield await measure('Typing twenty letters', AIM, async ({ page }) => {
      await page.getByTestId('compose-field').pressSequentially('as quick as one type', { delay: 30 })
    })
    yield await measure(
      'Searching for a person',
      AIM,
      ({ page }) => page.getByTestId('search-input').pressSequentially('colle', { delay: 30 }),
      {
        before: ({ page }) => page.getByTestId('search-input').fill(''),
      },
    )
    for (const { page } of sides) await page.getByTestId('search-input').fill('')

    for (const [kind, name] of KINDS) {
      const visit = ({ goTo, filled }: Side) => goTo(`g${filled[kind]}`)
      yield await measure(`The first visit to the ${name}, which loads all`, undefined, visit, { before: home, turns: 1 })
      // Home comes before the reload because a reload keeps the hash: otherwise the page would
      // start in the very group whose opening is to be measured.
      const anew = async (side: Side) => {
        await home(side)
        await reload(side)
      }
      yield await measure(`Opening the ${name} after a start`, AIM, visit, { before: anew })
      yield await measure(`Opening the ${name} again`, AIM, visit, { before: home })
      if (kind === 'project') {
        yield await measure('A changed task', AIM, ({ changeTask }, turn) => changeTask(0, `Turn ${turn}`))
        yield await measure('A comment', AIM, ({ write, filled }, turn) => write(filled.project, text(`Turn ${turn}`), filled.tasks[0]))
        // In the small account 100 changes fall on 30 tasks, so change 99 goes to task 9; in the
        // large one they reach 100 different tasks.
        yield await measure('A hundred changed tasks', AIM, ({ changeTask }, turn) => {
          for (let n = 0; n < 100; n++) changeTask(n, `Turn ${turn}, ${n}`)
        })
      }
      if (kind === 'ledger') {
        yield await measure('An entry', AIM, ({ write, filled }, turn) => write(filled.ledger, item('transaction', entryData(turn))))
      }
      if (kind === 'form') {
        // The button for the list of sheets is reached through the group's information, which
        // stays open below the list for the next steps.
        for (const { page } of sides) await page.getByTestId('dialog-title').click()
        yield await measure('The list of sheets', AIM, ({ page }) => page.getByTestId('open-formSubmissionsModal').click(), {
          before: closed('form-submissions'),
        })
        yield await measure('A sheet while their list is open', AIM, ({ write, filled }, turn) =>
          write(filled.form, item('wg_form', sheetData(turn))),
        )
        // The word is part of each sheet that `sheetData` makes, so the number of sheets that
        // contain it grows with the account.
        yield await measure(
          'Searching the sheets',
          AIM,
          ({ page }) => page.getByTestId('form-submissions-search').pressSequentially('جلسه', { delay: 30 }),
          {
            before: ({ page }) => page.getByTestId('form-submissions-search').fill(''),
          },
        )
        // Out of the field, the list and the group's information.
        for (const { page } of sides) for (let layer = 0; layer < 3; layer++) await page.keyboard.press('Escape')
      }
    }
  } finally {
    // Runs also when a step throws or the reader of the rows stops early, as ending a generator at
    // a `yield` runs its `finally`.
    await program.close()
  }
}
