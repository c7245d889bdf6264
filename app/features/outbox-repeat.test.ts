import { expect, test, vi } from 'vitest'
import type { JsonEnvelope } from '../messages/json'
import { groupPeer } from '../peers/peer'
import { type Data, ids, rows } from './fields'
import { type ItemKind, Outbox, type Queue, Refusal } from './outbox'

// What becomes of an own write that has overwritten something. The service is played here, so that each case has its exact order.

const PEER = groupPeer(1)
const RID = '5'

class Service {
  readonly writes: { data: Data; answer(error?: Error): void }[] = []
  readonly told: string[] = []
  readonly outbox: Outbox
  isIdle = false
  private date = 1000

  constructor(
    public data: Data,
    kind: ItemKind,
    left?: Queue,
  ) {
    this.outbox = new Outbox({
      load: () => (left ? [left] : []),
      save: (_, { changes }) => (this.isIdle = changes.length === 0),
      loadVersions: async () => [],
      saveVersions: async () => {},
      kindsOf: async () => ({ note: kind }),
      whenReady: async () => {},
      newest: async () => ({ dataType: 'note', data: this.data }) as JsonEnvelope,
      write: (_, __, { data }) =>
        new Promise((resolve, reject) => {
          const answer = (error?: Error) => {
            if (error) return reject(error)
            this.hear(data, null)
            resolve(true)
          }
          this.writes.push({ data, answer })
        }),
      ownId: () => 1,
      createId: () => String(this.date++),
      waits: () => {},
      show: async () => {},
      refused: ({ textId }) => this.told.push(textId),
    })
  }

  hear(data: Data, by: number | null) {
    this.outbox.hear(PEER, RID, { data, by, date: this.date++ })
    this.data = data
  }

  change(from: Data, to: Data): void {
    this.outbox.change(PEER, RID, { from, to }).catch(() => {})
  }

  async write(count: number) {
    await vi.waitFor(() => expect(this.writes).toHaveLength(count))
    return this.writes[count - 1]!
  }

  whenIdle = () => vi.waitFor(() => expect(this.isIdle).toBe(true))
}

const untilClosed: ItemKind['admit'] = ({ data }, change) => (data.isClosed ? new Refusal('closed') : change)

test('an answer that was handed in at once stays when somebody else has written at the same moment, even if that is not put back', async () => {
  const service = new Service({ text: '' }, { admit: untilClosed })
  service.change({ text: '' }, { text: 'mine' })
  service.change({ isClosed: null }, { isClosed: true })
  const first = await service.write(1)
  service.hear({ text: '', comment: 'theirs' }, 2)
  first.answer()
  const second = await service.write(2)
  expect(second.data).toEqual({ text: 'mine', isClosed: true, comment: 'theirs' })
  second.answer(new Error('Too many requests'))
  await service.whenIdle()
  expect([service.told, service.writes.length]).toEqual([[], 2])
})

test('what came too late is taken back alone: the marks that others have set in the same list stay', async () => {
  const service = new Service({ marks: [] }, { fields: { marks: rows('id') }, admit: untilClosed })
  service.change({ marks: [] }, { marks: [{ id: 'mine' }] })
  const first = await service.write(1)
  service.hear({ marks: [{ id: 'a' }] }, 2)
  service.hear({ marks: [{ id: 'b' }], isClosed: true }, 3)
  first.answer()
  const second = await service.write(2)
  second.answer()
  await service.whenIdle()
  expect(service.told).toEqual(['closed'])
  expect(service.data).toEqual({ marks: expect.arrayContaining([{ id: 'a' }, { id: 'b' }]), isClosed: true })
  expect(service.data.marks).toHaveLength(2)
})

test('a write that an earlier release has left behind is understood', async () => {
  const before = { text: 'x', tags: ['1'] }
  const data = { text: 'x', tags: ['1', '2'] }
  const write = {
    earlier: [before],
    data,
    steps: [{ change: { tags: { add: ['2'], remove: [] } }, own: 'a' }],
    count: 1,
    heard: [{ data: { text: 'theirs', tags: ['1'] }, by: 2, date: 5 }],
  }
  const changes = [{ id: 'a', from: { tags: ['1'] }, to: { tags: ['1', '2'] } }]
  const left = { peer: PEER, rid: RID, changes, write } as unknown as Queue
  const service = new Service(data, { fields: { tags: ids } }, left)
  const refused: unknown[] = []
  service.outbox.resume((error) => refused.push(error))
  service.hear(data, 1)
  const next = await service.write(1)
  next.answer()
  await service.whenIdle()
  expect([service.data, refused]).toEqual([{ text: 'theirs', tags: ['1', '2'] }, []])
})

test('what a restarted program is told again was there before its write, also where it had forgotten it', async () => {
  const data = { text: 'c', tags: ['1'] }
  const change = { from: { tags: [] }, to: { tags: ['1'] } }
  const write = { earlier: [{ data: { text: 'c' }, by: 2, date: 3 }], data, steps: [], count: 1, heard: [], isRepeated: false }
  const service = new Service(data, { fields: { tags: ids } }, { peer: PEER, rid: RID, changes: [{ id: 'a', ...change }], write })
  for (const [at, text] of ['a', 'b', 'c'].entries()) service.outbox.hear(PEER, RID, { data: { text }, by: 2, date: at + 1 })
  service.hear(data, 1)
  service.outbox.resume(() => {})
  await service.whenIdle()
  expect(service.writes).toEqual([])
})
