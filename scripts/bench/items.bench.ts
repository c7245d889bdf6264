/*
 * Measures an Outbox in three scenarios: hearing and showing the changes of colleagues, getting an
 * own change through among a thousand others, and the heap that is kept for many versions. A
 * generator makes chains of task versions, and a Device plays both the service and the page around
 * one outbox. The scenarios run one after the other, each with a new Device, and each ends in one
 * row. Its callbacks supply the figures and the control: saves add to a count of characters, and a
 * write stays open until the scenario answers it.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { type Json, parseJson, writeJson } from '../../api/exact-json'
import { asText, type Data, lines, rows as listOf, orNone } from '../../app/features/fields'
import { Outbox } from '../../app/features/outbox'
import type { JsonEnvelope } from '../../app/messages/json'
import { groupPeer } from '../../app/peers/peer'
import { milliseconds, type Row } from './row'

// What it costs a device that many people change tasks: each holds 80 steps and a page of text.

const PEER = groupPeer(1)
const RULES = { task: { fields: { steps: orNone(asText(listOf('title', {}, true))), description: lines } } }
const COLLEAGUE = 2

const task = (): Data => ({
  title: 'Move to the new house',
  description: 'سلام، جلسه فردا ساعت ده است؟\n'.repeat(60),
  steps: writeJson(Array.from({ length: 80 }, (_, at) => ({ title: `Step ${at}`, checked: false }))),
})

/** A colleague ticks one step after the other, and each version comes as text, like everything from the service. */
function* versions(count: number): Generator<Data> {
  let data = task()
  for (let at = 0; at < count; at++) {
    // The place wraps after 80 steps, so version 0 ticks Step 0 and version 80 unticks it again.
    const steps = (parseJson(data.steps as string) as { checked: boolean }[]).map((step, place) =>
      place === at % 80 ? { ...step, checked: !step.checked } : step,
    )
    // Each version names the one before it: version 3 has the id e3 and comes from e2.
    data = { ...data, steps: writeJson(steps as unknown as Json), _edit: { id: `e${at}`, from: at > 0 ? `e${at - 1}` : '' } }
    yield parseJson(writeJson(data)) as Data
  }
}

/**
 * There is one newest version for all rids, so stored() answers with whatever was heard last,
 * whichever task that was for.
 */
class Device {
  newest = task()
  stored = 0
  /** Ends the write that is under way. */
  answer = () => {}
  readonly outbox = new Outbox({
    load: () => [],
    save: () => {},
    loadVersions: async () => [],
    saveVersions: async (items) => void (this.stored += writeJson(items as unknown as Json).length),
    rulesOf: async () => RULES,
    whenReady: async () => {},
    stored: async () => ({ dataType: 'task', data: this.newest }) as JsonEnvelope,
    write: (_, rid, { data }) =>
      new Promise((resolve) => {
        // The own write is heard before the promise resolves, so newest already holds the written
        // data when the outbox goes on.
        this.answer = () => {
          this.hear(rid, parseJson(writeJson(data)) as Data, null)
          resolve(true)
        }
      }),
    ownId: () => 1,
    createId: () => Math.random().toString(36),
    waits: () => {},
    refused: () => {},
    show: async () => {},
  })
  private date = 1000

  /**
   * The default is only for a missing argument; the null of an own write passes through. Dates
   * rise by one, so no two changes of a device share one.
   */
  hear(rid: string, data: Data, by: number | null = COLLEAGUE): void {
    this.outbox.hear(PEER, rid, { data, by, date: this.date++ })
    this.newest = data
  }
}

const megabytes = (bytes: number): string => `${(bytes / 1e6).toFixed(1)} MB`
const turn = () => new Promise((done) => setTimeout(done))

export async function* rows(): AsyncGenerator<Row> {
  // The flag works for contexts that are made after it is set, which is why gc is fetched from a
  // new one.
  setFlagsFromString('--expose_gc')
  const collect = runInNewContext('gc') as () => void

  const backlog = new Device()
  const all = [...versions(10)]
  let start = performance.now()
  for (const data of all) {
    for (let rid = 0; rid < 100; rid++) {
      backlog.hear(`${rid}`, { ...data })
      backlog.outbox.shown(RULES, PEER, `${rid}`, { dataType: 'task', data: backlog.newest } as JsonEnvelope)
    }
  }
  await backlog.outbox.whenSaved()
  yield {
    name: '1,000 changes of colleagues to 100 tasks, heard and shown',
    value: milliseconds(performance.now() - start),
    note: `${megabytes(backlog.stored)} stored`,
  }

  const busy = new Device()
  void busy.outbox.change(PEER, '1', { from: { title: busy.newest.title! }, to: { title: 'Move' } })
  await turn()
  const others = [...versions(1000)]
  start = performance.now()
  // These versions all carry the old title, so the check for 'Move' below holds only if the own
  // change outlives them.
  for (const data of others) busy.hear('1', data)
  for (let writes = 0; busy.outbox.isWaiting('1'); writes++) {
    if (writes === 10) throw new Error('The change is never done')
    busy.answer()
    await turn()
  }
  if (busy.newest.title !== 'Move') throw new Error('The change is lost')
  yield {
    name: 'An own change among 1,000 others to one task',
    value: milliseconds(performance.now() - start),
    note: `${megabytes(busy.stored)} stored`,
  }

  collect()
  const before = process.memoryUsage().heapUsed
  const long = new Device()
  for (let rid = 0; rid < 100; rid++) for (const data of versions(60)) long.hear(`${rid}`, data)
  await long.outbox.whenSaved()
  collect()
  yield {
    name: 'Memory for the versions of 100 tasks that were changed 60 times',
    value: megabytes(process.memoryUsage().heapUsed - before),
  }
  // Using the device after the measurement keeps it reachable; otherwise collect() could free the
  // very versions that are to be weighed.
  if (!long.outbox) throw new Error('Nothing is measured')
}
