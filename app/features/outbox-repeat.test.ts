/*
 * Plays the service for one item and drives an outbox against it, with one exact course of events
 * per test. A change goes into the outbox, which hands out a write, and the test decides when that
 * write is answered, cut off or overtaken by somebody else. Whatever the service takes is told to
 * the outbox first and then becomes the stored item, which the outbox reads back when it asks.
 * Tests about a restart hand a saved queue to a new service. The assertions look at what was
 * written, how often, and what the author was told.
 */
import { expect, test, vi } from 'vitest'
import { writeJson } from '../../api/exact-json'
import type { JsonEnvelope } from '../messages/json'
import { groupPeer } from '../peers/peer'
import { type Data, ids, lines, rows, settled } from './fields'
import { type ItemRules, Refusal, type Waiting } from './judge'
import { withoutEdit } from './log'
import { Outbox, type Queue } from './outbox'
import type { KeptVersions } from './versions'

// Single cases, each in its exact order. The service is played here.

const PEER = groupPeer(1)
const RID = '5'

/**
 * One item and one author, whose id is 1. The public fields record what the outbox did, so that a
 * test can compare them afterwards.
 */
class Service {
  readonly writes: {
    data: Data
    isQuiet: boolean
    /**
     * Without an error the write is stored and confirmed. With an error it is rejected, and stored
     * only where `hasArrived` is true, as when the service takes something and the answer fails
     * nevertheless.
     */
    answer(error?: Error, hasArrived?: boolean): void
    /** The line breaks. What this gives lets the write arrive after all. */
    cut(): () => void
  }[] = []
  readonly told: string[] = []
  readonly words: string[] = []
  readonly outbox: Outbox
  /**
   * Follows the queue that was saved last. It stays false until the outbox has saved at least
   * once, so waiting for it also proves that a save took place.
   */
  isIdle = false
  stored = ''
  versions: readonly KeptVersions[] = []
  /**
   * One counter serves for ids and for dates, so no id comes twice within one service, and what is
   * heard later has the later date.
   */
  private date = 1000

  constructor(
    /** As it is stored, with the names of its versions. */
    public item: Data,
    rules: ItemRules,
    left?: Queue,
    versions: readonly KeptVersions[] = [],
  ) {
    this.outbox = new Outbox({
      load: () => (left ? [left] : []),
      save: (_, queue) => {
        this.isIdle = queue.changes.length === 0
        // Kept as text, not as an object, so a test can restart from exactly what would have been
        // on the disk, and can measure its length.
        this.stored = writeJson(queue)
      },
      loadVersions: async () => versions,
      // A save replaces the batch before it, so `versions` holds what was saved last and not
      // everything that was ever saved.
      saveVersions: async (items) => void (this.versions = items),
      rulesOf: async () => ({ note: rules }),
      whenReady: async () => {},
      stored: async () => ({ dataType: 'note', data: this.item }) as JsonEnvelope,
      // The promise stays open until the test calls `answer` or `cut`. In between, others can
      // write, which is how two people meet at the same moment.
      write: (_, __, { data }, isQuiet) =>
        new Promise((resolve, reject) => {
          const answer = (error?: Error, hasArrived = !error) => {
            // The outbox hears its own write before the promise settles. Here `null` stands in the
            // place of the person, while a write that arrives after a cut comes with the id 1,
            // like news from any other person.
            if (hasArrived) this.hear(data, null)
            if (error) reject(error)
            else resolve(true)
          }
          const cut = () => {
            // False is neither a confirmation nor an error: the outbox has to find out by itself
            // whether the write was stored. Calling the returned function later stores the same
            // data, over whatever stands there by then.
            resolve(false)
            return () => this.hear(data, 1)
          }
          // The name of the version is left out here so that tests can compare plain contents.
          // What `answer` and `cut` store still has it.
          this.writes.push({ data: withoutEdit(data), isQuiet, answer, cut })
        }),
      ownId: () => 1,
      createId: () => String(this.date++),
      waits: () => {},
      show: async () => {},
      refused: ({ textId, words }) => {
        this.told.push(textId)
        this.words.push(words)
      },
    })
  }

  hear(data: Data, by: number | null) {
    // The outbox is told before `item` changes, so at the moment of hearing, a look at what is
    // stored would still find the version before.
    this.outbox.hear(PEER, RID, { data, by, date: this.date++ })
    this.item = data
  }

  get data(): Data {
    return withoutEdit(this.item)
  }

  async change(from: Data, to: Data): Promise<void> {
    // A refusal rejects the promise. It is swallowed here because many tests don't wait for the
    // change, and a rejection that nobody handles would fail the run.
    await this.outbox.change(PEER, RID, { from, to }).catch(() => {})
  }

  async write(count: number) {
    // Waits for exactly this many writes. If the outbox has already written once more than
    // expected, this fails too, instead of handing back the wrong one.
    await vi.waitFor(() => expect(this.writes).toHaveLength(count))
    return this.writes[count - 1]!
  }

  whenIdle = () => vi.waitFor(() => expect(this.isIdle).toBe(true))
}

/**
 * Refuses as soon as the item is closed, whoever closed it. That makes it matter in which order
 * the outbox judges a change and the closing of the item.
 */
const untilClosed: ItemRules['admit'] = ({ data }, change) => (data.isClosed ? new Refusal('closed') : change)

test('an answer that was handed in at once stays when somebody else has written at the same moment, even if that is not put back', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const service = new Service({ text: '' }, { admit: untilClosed })
  void service.change({ text: '' }, { text: 'mine' })
  void service.change({ isClosed: null }, { isClosed: true })
  const first = await service.write(1)
  // The first write is already under way and knows nothing of the comment. When it is answered, it
  // replaces the whole item, and the comment is gone until the second write brings it back.
  service.hear({ text: '', comment: 'theirs' }, 2)
  first.answer()
  const second = await service.write(2)
  expect(second.data).toEqual({ text: 'mine', isClosed: true, comment: 'theirs' })
  // Nobody is notified a second time.
  expect([first.isQuiet, second.isQuiet]).toEqual([false, true])
  // Only the putting back fails here. The author's own change is stored already, so there must be
  // no third write and nothing to tell him, just one warning.
  second.answer(new Error('Too many requests'))
  await service.whenIdle()
  expect([service.told, service.writes.length]).toEqual([[], 2])
  expect(warned).toHaveBeenCalledOnce()
  warned.mockRestore()
})

test('a change that was stored, though its answer is an error, is not given back to its author', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const service = new Service({ title: 'a' }, {})
  // Goes to the outbox directly, without the `catch` of `service.change`, so a rejected promise
  // would fail the test at `await done`.
  const done = service.outbox.change(PEER, RID, { from: { title: 'a' }, to: { title: 'b' } })
  ;(await service.write(1)).answer(new Error('Too many requests'), true)
  await done
  expect([service.data, service.writes.length]).toEqual([{ title: 'b' }, 1])
  warned.mockRestore()
})

test('a write that was given up takes nothing along that others did since, should it arrive after all', async () => {
  const service = new Service({ title: 'a' }, {})
  void service.change({ title: 'a' }, { title: 'b' })
  const arrive = (await service.write(1)).cut()
  ;(await service.write(2)).answer()
  await service.whenIdle()
  // The name that the second write gave to the item. The colleague's version refers to it, which
  // shows that it was made on top of that write.
  const { id } = service.item._edit as { id: string }
  service.hear({ title: 'b', note: 'theirs', _edit: { id: 'c', from: id } }, 2)
  // The first write now stores a bare title b and wipes out the note. The third write has to put
  // the note back.
  arrive()
  ;(await service.write(3)).answer()
  await service.whenIdle()
  expect(service.data).toEqual({ title: 'b', note: 'theirs' })
})

test('what came too late is taken back alone: the marks that others have set in the same list stay', async () => {
  const service = new Service({ marks: [], _edit: { id: 'a', from: '' } }, { fields: { marks: rows('id') }, admit: untilClosed })
  void service.change({ marks: [] }, { marks: [{ id: 'mine' }] })
  const first = await service.write(1)
  // Both colleagues start from version a, and so does the own write. The second of them doesn't
  // know the mark of the first, so the stored list loses it, and the item is closed before the own
  // mark arrives.
  service.hear({ marks: [{ id: 'a' }], _edit: { id: 'b', from: 'a' } }, 2)
  service.hear({ marks: [{ id: 'b' }], isClosed: true, _edit: { id: 'c', from: 'a' } }, 3)
  first.answer()
  const second = await service.write(2)
  second.answer()
  await service.whenIdle()
  expect(service.told).toEqual(['closed'])
  // The order of the marks doesn't matter. The length of 2, checked next, excludes the own mark,
  // which was refused because the item was closed by then.
  expect(service.data).toEqual({ marks: expect.arrayContaining([{ id: 'a' }, { id: 'b' }]), isClosed: true })
  expect(service.data.marks).toHaveLength(2)
})

test('a change whose write an earlier release has noted is not written again when it has arrived', async () => {
  const data = { text: 'c', tags: ['1'] }
  const change = { from: { tags: [] }, to: { tags: ['1'] } }
  // The cast to `Queue` below is needed because this write is noted in another shape than the type
  // describes: it holds the data and the last version heard before it, and no name.
  const write = { earlier: [{ data: { text: 'c' }, by: 2, date: 3 }], data, steps: [], count: 1, heard: [], isRepeated: false }
  const left = { peer: PEER, rid: RID, changes: [{ id: 'a', ...change }], write } as unknown as Queue
  const service = new Service(data, { fields: { tags: ids } }, left)
  // Replays three versions with the dates 1, 2 and 3. The third is the one listed under `earlier`,
  // and the own write follows right after it, before the outbox resumes.
  for (const [at, text] of ['a', 'b', 'c'].entries()) service.outbox.hear(PEER, RID, { data: { text }, by: 2, date: at + 1 })
  service.hear(data, 1)
  service.outbox.resume(() => {})
  await service.whenIdle()
  expect(service.writes).toEqual([])
})

test('a thousand ticks without a network need the room of a few', async () => {
  const marks = Array.from({ length: 100 }, (_, id) => ({ id: String(id), isDone: false }))
  const service = new Service({ marks }, { fields: { marks: rows('id') } })
  const done = [service.change({ text: null }, { text: 'on its way' })]
  // This write stays unanswered during the whole loop, so all the ticks have to wait in the queue.
  const first = await service.write(1)
  let from: Data = { marks }
  for (let count = 0; count < 1000; count++) {
    // Ticks one more mark each time: with `count` 0 only the first, with 99 all hundred. The
    // remaining 900 rounds change nothing in the contents.
    const to = { marks: marks.map((one, at) => ({ ...one, isDone: at <= count })) }
    done.push(service.change(from, to))
    from = to
  }
  // Ten times the length of one full list is the limit. A thousand changes kept one by one, each
  // with its list, would be far beyond that.
  expect(service.stored.length).toBeLessThan(10 * writeJson(from).length)
  first.answer()
  // One more write is enough for all the waiting ticks, since `write` accepts no other number.
  const second = await service.write(2)
  second.answer()
  await Promise.all(done)
  expect(service.data).toEqual({ text: 'on its way', marks: marks.map(({ id }) => ({ id, isDone: true })) })
})

test('an item that was closed by an own write whose answer is lost for good is not refused to its author', async () => {
  const changes: Queue['changes'] = [
    { id: 'a', from: { text: '' }, to: { text: 'mine' } },
    { id: 'b', from: { isClosed: null }, to: { isClosed: true } },
  ]
  // The item already has both changes, while the queue still lists them and notes no write. Judged
  // alone, the text would meet a closed item and be refused, so the outbox must recognise that
  // everything is in place.
  const service = new Service({ text: 'mine', isClosed: true }, { admit: untilClosed }, { peer: PEER, rid: RID, changes })
  service.outbox.resume(() => {})
  await service.whenIdle()
  expect([service.told, service.writes]).toEqual([[], []])
})

test('whoever wrote too late is told so, also when his program ends while that is taken back', async () => {
  const before = new Service({ text: '' }, { admit: untilClosed })
  void before.change({ text: '' }, { text: 'mine' })
  const first = await before.write(1)
  before.hear({ text: '', isClosed: true }, 2)
  // Stores the own text without `isClosed`, because the write was made before the closing was
  // heard. Hence the second write, which is to take the text back and close the item again.
  first.answer()
  await before.write(2)

  // The second write was never answered, so the new program has just the stored item, the queue
  // and the saved versions to go by. From them it must repeat the taking back and still tell the
  // author why.
  const service = new Service(before.item, { admit: untilClosed }, JSON.parse(before.stored) as Queue, before.versions)
  service.outbox.resume(() => {})
  const second = await service.write(1)
  second.answer()
  await service.whenIdle()
  expect([service.data, service.told]).toEqual([{ text: '', isClosed: true }, ['closed']])
})

test('what somebody does right after a restart is written, too, when the write before it turns out to have arrived', async () => {
  const write = { id: 'w', count: 1 }
  const changes = [{ id: 'a', from: {}, to: { text: 'a' } }]
  const service = new Service({}, {}, { peer: PEER, rid: RID, changes, write })
  service.outbox.resume(() => {})
  // Runs in the same go as `resume` and the `hear` after it, with no `await` between them. The new
  // change is thus in the queue before it is known that write w has arrived.
  void service.change({ text: 'a' }, { text: 'ab' })
  service.hear({ text: 'a', _edit: { id: 'w', from: '' } }, 1)
  expect((await service.write(1)).data).toEqual({ text: 'ab' })
})

test('what a colleague took back all at once stays away when an own write has overwritten that', async () => {
  const service = new Service({}, { fields: { tags: ids } })
  service.hear({ tags: ['1'] }, 3)
  service.hear({ tags: ['1', '2', '3', '4', '5', '6'] }, 2)
  // This write takes along all six tags. While it is under way the colleague goes back to tag 1,
  // and the answer then stores the six again, so the second write has to remove five of them.
  void service.change({}, { text: 'mine' })
  const first = await service.write(1)
  service.hear({ tags: ['1'] }, 2)
  first.answer()
  expect((await service.write(2)).data).toEqual({ tags: ['1'], text: 'mine' })
})

test.each<[what: string, next: Omit<Waiting, 'id'>, left: number]>([
  ['goes on where that ended', { from: { title: 'b', mark: 1 }, to: { title: 'c', mark: 2 } }, 1],
  ['begins with what somebody else has written', { from: { title: 'x', mark: 1 }, to: { title: 'c', mark: 2 } }, 2],
  ['is about a part of it', { from: { title: 'b' }, to: { title: 'c' } }, 2],
  ['is about something else', { from: { title: 'b', note: '' }, to: { title: 'c', note: 'd' } }, 2],
  ['nobody is to be told of', { from: { title: 'b', mark: 1 }, to: { title: 'c', mark: 2 }, isQuiet: true }, 2],
  ['was made by somebody who knew more', { from: { title: 'b', mark: 1 }, to: { title: 'c', mark: 2 }, knew: 1 }, 2],
])('a change joins the one that waits before it only where it goes on with that: one that %s', async (_, next, left) => {
  const service = new Service({ title: 'a' }, {})
  // Keeps the line busy, so the changes that follow stay in the queue, where they can be joined.
  void service.change({ text: null }, { text: 'on its way' })
  await service.write(1)
  void service.change({ title: 'a', mark: null }, { title: 'b', mark: 1 })
  void service.outbox.change(PEER, RID, next)
  // One change is on its way, the others wait. A joined pair makes 1 + 1 = 2 entries, a pair kept
  // apart 1 + 2 = 3.
  expect(JSON.parse(service.stored).changes).toHaveLength(1 + left)
})

test('of an item that is to be deleted nothing is written any more, and nobody waits for it', async () => {
  const service = new Service({ title: 'a' }, {})
  const done = [service.change({ title: 'a' }, { title: 'b' })]
  const first = await service.write(1)
  done.push(service.change({ title: 'b' }, { title: 'c' }))
  // The second id has no changes at all. Forgetting it must work just as well.
  for (const rid of [RID, 'unchanged']) service.outbox.forget(PEER, rid)
  await Promise.all(done)
  first.answer()
  // A write that must not come can't be waited for, so some real time passes before the count is
  // checked.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect([service.isIdle, service.writes.length]).toEqual([true, 1])
})

test('what was deleted leaves no earlier version behind, and takes those of nothing else along', async () => {
  const service = new Service({}, {})
  for (const rid of [RID, '6']) service.outbox.hear(PEER, rid, { data: { title: 'secret' }, by: 2, date: 1 })
  const left = async (rids?: readonly string[]) => {
    await service.outbox.forgetVersions(PEER, rids)
    await service.outbox.whenSaved()
    // Shows the last batch saved. An item that was forgotten is still saved, with 0 versions, so
    // that the stored copy is overwritten. An item that was not touched doesn't appear.
    return service.versions.map(({ key, versions }) => [key, versions.length])
  }
  await service.outbox.whenSaved()
  // The two calls run one after the other: the first forgets one item, the second, without a list,
  // what remains.
  expect([await left([RID]), await left()]).toEqual([[[`${PEER.key} ${RID}`, 0]], [[`${PEER.key} 6`, 0]]])
})

test('a task that was hidden from somebody, and comes with its words when the group is loaded anew, keeps them when he changes it', async () => {
  const service = new Service({}, {})
  service.hear({ is_withheld: true, mark: 0 }, 2)
  // Set directly, without `hear`, so the outbox learns of the title only through `reload`.
  service.item = { title: 'a', mark: 0 }
  await service.outbox.reload(PEER, RID, () => ({ data: service.item, by: 2, date: 1 }))
  void service.change({ mark: 0 }, { mark: 1 })
  expect((await service.write(1)).data).toEqual({ title: 'a', mark: 1 })
})

test('once a conversation was loaded anew, its items are changed as they came, not as they were last heard', async () => {
  const service = new Service({ title: 'a' }, {})
  service.hear({ title: 'b' }, 2)
  service.outbox.outdate(PEER)
  // Changed behind the back of the outbox. The write can contain title c only if the outbox asks
  // for what is stored instead of building on title b.
  service.item = { title: 'c' }
  void service.change({ mark: null }, { mark: 1 })
  expect((await service.write(1)).data).toEqual({ title: 'c', mark: 1 })
})

test.each([
  ['writes without a name', {}],
  ['carries along the name of the version that it read', { _edit: { id: 'start', from: '' } }],
])('what another program has covered, whose editor was opened before, is done again by whoever did it, where it %s', async (_, name) => {
  const words: ItemRules['words'] = ({ title }) => String(title ?? '')
  const service = new Service({ title: 'a', note: 'one', count: 1, ...name }, { fields: { note: lines }, words })
  void service.change({ note: 'one', title: 'a' }, { note: 'one\nmine', title: 'mine' })
  ;(await service.write(1)).answer()
  await service.whenIdle()
  // The colleague's program had read the item before the own change, and writes it back whole. It
  // also turns the number 1 into a string and adds a field, which must not hide that the old note
  // has come back.
  service.hear({ title: 'theirs', note: 'one', count: '1', text: 'in another language', ...name }, 2)
  const second = await service.write(2)
  // The line is added again, but the title is left to the colleague, and its author is told his
  // own words instead.
  expect(second).toMatchObject({ data: { title: 'theirs', note: 'one\nmine' }, isQuiet: true })
  second.answer()
  await service.whenIdle()
  expect(service.words).toEqual(['mine'])
  // By now he has seen it, and wants it gone.
  service.hear({ title: 'theirs', note: 'one', count: 1 }, 2)
  await new Promise((done) => setTimeout(done, 20))
  expect([service.writes.length, service.data.note]).toEqual([2, 'one'])
})

test('a change that the service has just taken is not drawn back by older news of the same item', async () => {
  const rules = { note: { fields: { tags: ids } } }
  const item = (data: Data) => ({ dataType: 'note', data }) as JsonEnvelope
  const service = new Service({ place: '5', tags: ['1'] }, rules.note)
  // Asks what a person sees when the given data, which may be out of date, is to be drawn.
  const shown = (data: Data) => service.outbox.shown(rules, PEER, RID, item(data)).data
  void service.change({ place: '5' }, { place: '2' })
  const first = await service.write(1)
  // The older data lacks the tags, yet they are shown: they come from the newer state that the
  // outbox knows.
  expect(shown({ place: '5' })).toEqual({ place: '2', tags: ['1'] })
  first.answer()
  await service.whenIdle()
  // The conversation still works through a page of its history.
  expect(shown({ place: '5' })).toEqual({ place: '2', tags: ['1'] })
  void service.change({ tags: ['1'] }, { tags: ['1', '2'] })
  expect(shown({ place: '5' })).toEqual({ place: '2', tags: ['1', '2'] })
  // The colleague's place wins, as the own change of place is done with. The tag still waits in
  // the queue, so it stays on top of his list.
  service.hear({ place: '3', tags: ['1'] }, 2)
  expect(shown({ place: '5' })).toEqual({ place: '3', tags: ['1', '2'] })
})

test('what the service has noted itself, when something was handed in, makes nobody believe that it came too late', async () => {
  const rules: ItemRules = { fields: { end: settled }, admit: untilClosed }
  const first = new Service({ text: '' }, rules)
  void first.change({ text: '' }, { text: 'mine', isClosed: true, end: 5 })
  await first.write(1)
  // The answer is lost with the program.
  const stored = { text: 'mine', isClosed: true, end: 9 }
  first.hear(stored, 1)
  const second = new Service(stored, rules, JSON.parse(first.stored))
  // The callback counts as telling the author, so a single call of it fails the test.
  second.outbox.resume(() => second.told.push('refused'))
  await second.whenIdle()
  expect([second.told, second.writes]).toEqual([[], []])
})

// Somebody has worked for an hour without a network.
test.each<[what: string, from: Data, to: Data, news: Data, left: Data, told: string[]]>([
  ['a title that a colleague has changed, too', { title: 'a' }, { title: 'mine' }, { title: 'b' }, { title: 'b' }, ['mine']],
  ['lines beside those of a colleague', { note: 'a' }, { note: 'a\nmine' }, { note: 'a\nb' }, { note: 'a\nmine\nb' }, []],
  ['the same line', { note: 'a\nz' }, { note: 'mine\nz' }, { note: 'b' }, { note: 'b' }, ['mine']],
  ['a title, and a mark', { title: 'a', mark: 1 }, { title: 'mine', mark: 2 }, { title: 'b', mark: 1 }, { title: 'b', mark: 2 }, ['mine']],
  [
    'one step that has another name by now, and ticks',
    { steps: [{ title: 'a' }, { title: 'z' }] },
    { steps: [{ title: 'mine' }, { title: 'z', isDone: true }] },
    { steps: [{ title: 'b' }, { title: 'z' }] },
    { steps: [{ title: 'b' }, { title: 'z', isDone: true }] },
    ['mine'],
  ],
  ['what a colleague has written just so', { title: 'a' }, { title: 'b' }, { title: 'b' }, { title: 'b' }, []],
])('no text takes the place of one that its author never saw: %s', async (_, from, to, news, left, told) => {
  const words: ItemRules['words'] = (to, from) => {
    // Gathers title, note and step titles of both sides and keeps those that are new. From steps
    // a, z to mine, z this gives "mine". Marks and ticks hold no words, so they are never
    // reported.
    const [is, was] = [to, from].map(({ title, note, steps = [] }) => [title, note, ...(steps as Data[]).map((step) => step.title)])
    return is!.filter((text) => text && !was!.includes(text)).join('\n')
  }
  // The service starts with the colleague's news already stored, while the change still names the
  // state of an hour ago as its `from`.
  const service = new Service(news, { fields: { note: lines, steps: rows('title', {}, true) }, words })
  const done = service.outbox.change(PEER, RID, { from, to })
  // Where the item should end up just as the colleague left it, no write is expected, and waiting
  // for one would fail.
  if (JSON.stringify(left) !== JSON.stringify(news)) (await service.write(1)).answer()
  await done
  expect([service.data, service.words.filter(Boolean)]).toEqual([left, told])
})
