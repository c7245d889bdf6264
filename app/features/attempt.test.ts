/*
 * Drives an Attempt through a scripted world, to check when it saves, hands in, waits or gives
 * answers back. The helper begin holds the sheet, the clock, the kept answers and the files; its
 * write shows the changed sheet to the attempt before it resolves, and closes it where an end time
 * is given. Tests act on the attempt, switch circumstances on the clock, and let time go by with
 * pass, which calls look for each second. An end time is also how handedIn tells handing in from
 * mere saving.
 */
import { expect, test, vi } from 'vitest'
import { Attempt, type AttemptAnswer, type AttemptSheet, type AttemptWorld, LONG_PATIENCE, PATIENCE } from './attempt'
import { Refusal } from './judge'

// What is refused on purpose.
for (const name of ['warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})

const START = 1_000_000
const MINUTE = 60_000

/** An attempt of one minute on one device, and the service behind it. */
function begin(given: Partial<AttemptWorld> & { kept?: readonly AttemptAnswer[] | null } = {}) {
  // The default stands in for undefined only. A given null stays null, which means that nobody has
  // taken part on this device.
  let { kept = [] } = given
  let sheet: AttemptSheet = { answers: [], isOpen: true, deadline: START + MINUTE }
  const clock = { now: START, isKnown: true, isCurrent: true, isAttended: true }
  const files = new Map<string, { resolve(): void; reject(error: Error): void; sent: Promise<void> }>()
  const world = {
    load: () => kept,
    save: (next) => void (kept = next),
    now: () => clock.now,
    isTimeKnown: () => clock.isKnown,
    isCurrent: () => clock.isCurrent,
    isAttended: () => clock.isAttended,
    // An own change shows at once.
    write: vi.fn(async (answers: readonly AttemptAnswer[], _seen: readonly AttemptAnswer[], endTime: number | null) =>
      see({ answers, ...(endTime !== null && { isOpen: false }) }),
    ),
    sendFile(file: File) {
      const file_ = {} as { resolve(): void; reject(error: Error): void }
      const sent = new Promise<void>((resolve, reject) => Object.assign(file_, { resolve, reject }))
      sent.catch(() => {})
      // The count is taken before the file is added, so ids tell the order of sending: 'plan 0'
      // first, and the same file sent again is 'plan 1'.
      const f_id = `${file.name} ${files.size}`
      files.set(f_id, { ...file_, sent })
      return f_id
    },
    // An id that was not sent in this test, such as 'earlier', counts as arrived.
    whenFileSent: (f_id: string) => files.get(f_id)?.sent ?? Promise.resolve(),
    deleteFile: vi.fn(),
    whileOnline: async (work) => work,
    timeIsUp: vi.fn(),
    tellDeleted: vi.fn(),
    ...given,
  } satisfies AttemptWorld
  const attempt = new Attempt(world)
  // Changes are laid over the last sheet, so a test names only what differs. Null goes through as
  // it is, for a sheet that is gone, and leaves the remembered one alone.
  const see = (changes: Partial<AttemptSheet> | null) => attempt.see(changes && (sheet = { ...sheet, ...changes }))
  see({})
  /** Goes on in time, as the clock does: second by second. */
  const pass = async (milliseconds: number) => {
    // Small steps matter: one jump would skip the looks in between, and with them the save after
    // PATIENCE and the moment at which the time runs out.
    for (const end = clock.now + milliseconds; clock.now < end; ) {
      clock.now = Math.min(end, clock.now + 1000)
      attempt.look()
      await Promise.resolve()
    }
    // A timer runs only after the waiting promise callbacks, so writes that look has started are
    // through before a test checks them.
    await new Promise((done) => setTimeout(done))
  }
  return { attempt, world, clock, files, see, pass, sheet: () => sheet, kept: () => kept, state: attempt.store.getState }
}

const handedIn = ({ world }: Pick<ReturnType<typeof begin>, 'world'>) =>
  vi.mocked(world.write).mock.calls.filter(([, , endTime]) => endTime !== null)

test('what is answered on two devices comes together, and turning a page without an answer sends nothing', async () => {
  const { attempt, world, see, state, kept, pass } = begin()
  attempt.answer({ q_id: 'one', text: 'written here' })
  expect(kept()).toHaveLength(1)
  see({ answers: [{ q_id: 'two', text: 'written there' }] })
  attempt.turn('two')
  const both = [
    { q_id: 'two', text: 'written there' },
    { q_id: 'one', text: 'written here' },
  ]
  // The sheet's own answer comes first, because withAnswers starts from what is saved. The second
  // argument is the sheet as it was before this write.
  expect(world.write).toHaveBeenCalledExactlyOnceWith(both, [both[0]], null)
  expect(state()).toMatchObject({ answers: both, at: 'two' })
  attempt.turn('one')
  // The other device has written at the same moment, and doesn't know of it yet.
  see({ answers: [both[0]!] })
  // The sheet lacks 'one' here, but it was typed less than 5000 ms ago and so still stands over
  // it. The 6000 ms below end that.
  expect(state().answers).toEqual(both)
  see({ answers: both })
  await pass(6000)
  // The sheet has it now: what the other device makes of it counts.
  expect(kept()).toEqual([])
  see({ answers: [both[0]!, { q_id: 'one', text: 'corrected there' }] })
  expect(state().answers[1]).toEqual({ q_id: 'one', text: 'corrected there' })
  expect(world.write).toHaveBeenCalledTimes(1)
})

test('an answer that another device has replaced is not written again, also right after it was given here', async () => {
  const { attempt, world, see, state, kept, pass } = begin()
  attempt.answer({ q_id: 'one', text: 'short' })
  attempt.turn('two')
  see({ answers: [{ q_id: 'one', text: 'a longer one from there' }] })
  // 'short' was handed over with the write, so it is no longer kept for a restart, even while it
  // still shows for being fresh.
  expect(kept()).toEqual([])
  attempt.answer({ q_id: 'two', c_id: 'a' })
  attempt.turn('three')
  expect(vi.mocked(world.write).mock.lastCall?.[0]).toEqual([
    { q_id: 'one', text: 'a longer one from there' },
    { q_id: 'two', c_id: 'a' },
  ])
  await pass(6000)
  expect(state().answers[0]?.text).toBe('a longer one from there')
})

test('what was written before a restart is there again, and goes along with the next answer', () => {
  const { attempt, world, state } = begin({ kept: [{ q_id: 'one', text: 'before' }] })
  expect(state()).toMatchObject({ answers: [{ q_id: 'one', text: 'before' }], at: 'one' })
  attempt.answer({ q_id: 'two', c_id: 'a' })
  attempt.turn('two')
  expect(vi.mocked(world.write).mock.lastCall?.[0]).toHaveLength(2)
})

test('an attempt whose sheet is still being loaded waits for it', () => {
  const { world, kept } = begin({ kept: [{ q_id: 'one', text: 'before' }] })
  const attempt = new Attempt(world)
  attempt.see(null)
  // A missing sheet counts as deleted only after one was there. Otherwise the kept answers would
  // be thrown away at each start.
  expect([attempt.isEnded, kept()?.length]).toEqual([false, 1])
})

test.each([
  ['with words of its own, at once', {}, true, 0],
  ['without, after the one on which the person may be writing', {}, false, PATIENCE],
  ['without a connection that it had before', { isCurrent: false }, true, 0],
])('a device hands in when the time is up: %s', async (_, circumstances, hasWords, wait) => {
  const exam = begin()
  if (hasWords) exam.attempt.answer({ q_id: 'one', text: 'half a sen' })
  await exam.pass(MINUTE - 1000)
  // Set one second before the end, when the device has long been up to date once. Own words then
  // suffice to hand in, even if the connection is gone.
  Object.assign(exam.clock, circumstances)
  expect([handedIn(exam), exam.attempt.isEnded]).toEqual([[], false])
  await exam.pass(1000)
  expect(exam.world.timeIsUp).toHaveBeenCalledTimes(1)
  if (wait) {
    await exam.pass(wait - 1000)
    expect(handedIn(exam)).toHaveLength(0)
    await exam.pass(1000)
  }
  // The end time is the earlier of now and the deadline, so a device that waited ten seconds more
  // still hands in as of START + MINUTE.
  expect(handedIn(exam).map(([answers, , endTime]) => [answers, endTime])).toEqual([
    [hasWords ? [{ q_id: 'one', text: 'half a sen' }] : [], START + MINUTE],
  ])
  await exam.pass(MINUTE)
  expect([handedIn(exam).length, exam.attempt.isEnded]).toEqual([1, true])
  expect(exam.world.timeIsUp).toHaveBeenCalledTimes(1)
})

test('a device on which nobody has answered hands in nothing while it can not know what another one did', async () => {
  const exam = begin()
  exam.clock.isCurrent = false
  await exam.pass(2 * MINUTE)
  // It was up to date when begin showed it the sheet, so the time does run out here. Without own
  // words, though, look also wants it to be up to date at the moment of handing in.
  expect(handedIn(exam)).toHaveLength(0)
})

test('a device on which he never took part ends nothing: the one with his answers may have no network yet', async () => {
  const exam = begin({ kept: null })
  await exam.pass(60 * MINUTE)
  expect([handedIn(exam).length, exam.kept()]).toEqual([0, null])
  expect(exam.world.timeIsUp).not.toHaveBeenCalled()
  // Until he goes on with it there.
  exam.attempt.join()
  // The deadline passed 59 minutes ago, far more than PATIENCE, so the first look after joining
  // hands in. Closing then saves null again.
  await exam.pass(1000)
  expect([handedIn(exam).length, exam.kept()]).toEqual([1, null])
})

test('a computer at which nobody sits lets him finish elsewhere without a network, and has its own words in the sheet by then', async () => {
  const exam = begin()
  exam.attempt.answer({ q_id: 'one', text: 'half a sen' })
  await exam.pass(PATIENCE)
  expect(exam.world.write).toHaveBeenCalledExactlyOnceWith([{ q_id: 'one', text: 'half a sen' }], [], null)
  exam.clock.isAttended = false
  // Ten seconds have gone by already, so this stops one second short of the deadline plus
  // LONG_PATIENCE.
  await exam.pass(MINUTE + LONG_PATIENCE - PATIENCE - 1000)
  expect(handedIn(exam)).toHaveLength(0)
  // By then nothing else comes, and the examiner waits.
  await exam.pass(1000)
  expect(handedIn(exam)).toHaveLength(1)
})

test('it hands in as soon as he is back at it', async () => {
  const exam = begin()
  exam.attempt.answer({ q_id: 'one', text: 'all' })
  exam.clock.isAttended = false
  // One minute past the deadline is more than PATIENCE but far less than LONG_PATIENCE, so only
  // his return can set it off.
  await exam.pass(2 * MINUTE)
  exam.clock.isAttended = true
  await exam.pass(1000)
  expect(handedIn(exam)).toHaveLength(1)
})

test.each([
  ['the time is only guessed', { isKnown: false }],
  ['it may have been handed in elsewhere long ago', { isCurrent: false }],
])('nothing ends while %s', async (_, circumstances) => {
  const exam = begin({ kept: [{ q_id: 'one', text: 'so far' }] })
  Object.assign(exam.clock, circumstances)
  // A new start, which has heard nothing yet.
  const again = begin({ kept: exam.kept(), isTimeKnown: () => exam.clock.isKnown, isCurrent: () => exam.clock.isCurrent })
  await again.pass(2 * MINUTE)
  expect(again.world.timeIsUp).not.toHaveBeenCalled()
  // look has stopped before comparing the time, so isOver is still false and the answer is taken,
  // although the deadline is a minute past.
  again.attempt.answer({ q_id: 'one', text: 'so far, and on' })
  expect(again.state().answers[0]?.text).toBe('so far, and on')
  Object.assign(exam.clock, { isKnown: true, isCurrent: true })
  await again.pass(1000)
  expect(handedIn(again)).toHaveLength(1)
})

test('what both devices still hold is saved shortly before the end', async () => {
  const { attempt, world, pass } = begin()
  attempt.answer({ q_id: 'one', text: 'almost' })
  await pass(MINUTE - PATIENCE)
  // Ten seconds without a new answer already bring on the save. When the last ten seconds begin,
  // nothing is unsaved, so it stays at one write.
  expect(world.write).toHaveBeenCalledExactlyOnceWith([{ q_id: 'one', text: 'almost' }], [], null)
})

test('an end that is put off gives more time', async () => {
  const exam = begin()
  await exam.pass(MINUTE)
  expect(exam.state().isOver).toBe(true)
  // Has to come before the next answer, which would be dropped while isOver is set. It also lets
  // the clock hand in again.
  exam.see({ deadline: START + 2 * MINUTE })
  expect(exam.state().isOver).toBe(false)
  exam.attempt.answer({ q_id: 'one', text: 'go on' })
  await exam.pass(MINUTE)
  expect(handedIn(exam)).toHaveLength(1)
  expect(exam.world.timeIsUp).toHaveBeenCalledTimes(2)
})

test('the sheet names a file before it has arrived, so a restart loses none; handing in waits for it', async () => {
  const exam = begin()
  exam.attempt.attach('plan', new File([], 'plan'))
  expect(exam.sheet().answers).toEqual([{ q_id: 'plan', f_id: 'plan 0' }])
  const done = exam.attempt.handIn()
  await exam.pass(1000)
  expect(handedIn(exam)).toHaveLength(0)
  expect(exam.state().isBusy).toBe(true)
  exam.files.get('plan 0')!.resolve()
  expect(await done).toBe(true)
  expect(handedIn(exam)).toHaveLength(1)
})

test('a file that is refused is taken out again, and tried once more before anything is handed in', async () => {
  const exam = begin()
  exam.see({ answers: [{ q_id: 'plan', f_id: 'earlier' }] })
  exam.attempt.attach('plan', new File([], 'plan'))
  exam.files.get('plan 0')!.reject(new Error('refused'))
  await exam.pass(1000)
  // The earlier file is named again, while the refused one is remembered for another try.
  expect(exam.sheet().answers).toEqual([{ q_id: 'plan', f_id: 'earlier' }])
  const done = exam.attempt.handIn()
  // handIn sends the remembered file again before it first waits, so 'plan 1' exists by now.
  exam.files.get('plan 1')!.reject(new Error('refused'))
  expect(await done).toBe(false)
  expect(exam.state()).toMatchObject({ at: 'plan', failure: { questionId: 'plan' }, isBusy: false })
  exam.attempt.attach('plan', new File([], 'smaller'))
  exam.attempt.detach('plan')
  // This file never arrives, but the sheet no longer names it, so the last handIn doesn't wait for
  // it.
  expect(exam.world.deleteFile).toHaveBeenCalledWith('smaller 2')
  exam.attempt.attach('plan', new File([], 'right'))
  exam.files.get('right 3')!.resolve()
  expect(await exam.attempt.handIn()).toBe(true)
  expect(exam.sheet().answers).toEqual([{ q_id: 'plan', f_id: 'right 3' }])
})

test('a file that is on its way when the time is up holds nothing up', async () => {
  const exam = begin()
  exam.attempt.attach('plan', new File([], 'plan'))
  void exam.attempt.handIn()
  await exam.pass(MINUTE)
  // handIn waits for the files or for the end, whichever is first. As it is busy, look doesn't
  // start a second one.
  expect(handedIn(exam).map(([answers]) => answers)).toEqual([[{ q_id: 'plan', f_id: 'plan 0' }]])
})

test('what is written here after it was handed in elsewhere is refused, so that its writer can read it', async () => {
  const { attempt, world, see, kept } = begin()
  attempt.answer({ q_id: 'one', text: 'too late' })
  see({ answers: [{ q_id: 'one', text: 'in time' }], isOpen: false })
  // No end time: the sheet is closed already, and this write only brings the late words to where
  // they are refused.
  expect(world.write).toHaveBeenCalledExactlyOnceWith([{ q_id: 'one', text: 'too late' }], [{ q_id: 'one', text: 'in time' }], null)
  expect(kept()).toBeNull()
  expect(attempt.isEnded).toBe(true)
})

test('so is what was written after a change that only then turns out to be too late', async () => {
  const { attempt, world, see } = begin()
  let refuse = (_: Refusal) => {}
  vi.mocked(world.write).mockImplementationOnce((answers) => {
    see({ answers })
    return new Promise((_, reject) => (refuse = reject))
  })
  attempt.answer({ q_id: 'one', text: 'on its way' })
  attempt.turn('two')
  attempt.answer({ q_id: 'two', text: 'not yet' })
  refuse(new Refusal('reason'))
  // One turn is enough for the failed write to drop 'one'. Otherwise it would still be held as
  // fresh and be written once more below.
  await Promise.resolve()
  see({ answers: [], isOpen: false })
  expect(vi.mocked(world.write).mock.lastCall?.[0]).toEqual([{ q_id: 'two', text: 'not yet' }])
})

test('what was written in an attempt that is deleted, or was never taken, stays in sight', () => {
  const { attempt, world, see, kept } = begin()
  attempt.answer({ q_id: 'one', text: 'a page' })
  attempt.answer({ q_id: 'two', c_id: 'a' })
  see(null)
  see(null)
  // The answers are read before the attempt lets go of them, and the second null finds no sheet
  // that could be lost.
  expect(world.tellDeleted).toHaveBeenCalledExactlyOnceWith([
    { q_id: 'one', text: 'a page' },
    { q_id: 'two', c_id: 'a' },
  ])
  expect(kept()).toBeNull()
  expect(attempt.isEnded).toBe(true)
})

test.each([
  ['nothing is lost', new Error('TOO_LONG'), [{ q_id: 'one', text: 'all of it' }]],
  ['unless its writer was told already', new Refusal('reason'), []],
])('answers that the service refuses stay here: %s', async (_, error, left) => {
  const { attempt, world, see, kept, state } = begin()
  attempt.answer({ q_id: 'one', text: 'all of it' })
  vi.mocked(world.write).mockImplementationOnce(async (answers) => {
    // The sheet looks closed for a moment, then the change is taken back. As the attempt is busy,
    // it must not close on this, or its answers would be gone before the refusal arrives.
    see({ answers, isOpen: false })
    await Promise.resolve()
    see({ answers: [], isOpen: true })
    throw error
  })
  expect(await attempt.handIn()).toBe(false)
  expect(kept()).toEqual(left)
  expect(state().answers).toEqual(left)
})
