import { SeqUpdate } from '../../../schema'
import { encode, type RecordType } from '../../../schema/codec'
import { EmptyUpdate, MessageDelete } from '../../../schema/updates'
import type { Modules } from '../../container/modules'
import type { Update } from '../../container/update'

interface Answer {
  readonly seq: number
  readonly state: Uint8Array
}

// What the own user has caused is applied as soon as the service has answered, whatever number the answer bears: it may be late, and
// the sequence passes over numbers that it has done.

/** The service has an own message. */
export async function applySent(modules: Modules, answer: Answer, update: Update): Promise<void> {
  await modules.updates.applyNow(update)
  inPlace(modules, answer, EmptyUpdate, EmptyUpdate({}))
}

/** Once more in its place: until then the message itself may still come, from an answer that got lost. */
export async function applyDeleted(modules: Modules, answer: Answer, update: ReturnType<typeof MessageDelete>): Promise<void> {
  await modules.updates.applyNow({ ...update, updateDate: 0 })
  inPlace(modules, answer, MessageDelete, update)
}

function inPlace<V>({ updates }: Modules, { seq, state }: Answer, type: RecordType<V, never> & { header: number }, update: V): void {
  updates.onUpdateReceived(SeqUpdate({ seq, state, updateHeader: type.header, update: encode(type, update), date: 0 }))
}
