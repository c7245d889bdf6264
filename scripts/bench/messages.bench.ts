import type { Dialog } from '../../engine/model/dialog'
import { userPeer } from '../../engine/model/peer'
import type { Modules } from '../../engine/modules/container/modules'
import { dialogFilter } from '../../engine/modules/messages/dialogs/list-filter'
import { TestEngine } from '../../engine/modules/test-engine'
import { setLogHandler } from '../../engine/runtime/log'
import { DisplayListSource } from '../../engine/runtime/storage/display-list'
import { TestClock } from '../../engine/runtime/test-surroundings'
import { User } from '../../engine/schema'
import { SendMessage } from '../../engine/schema/messages'
import { Peer, TextMessage } from '../../engine/schema/structs'
import { Message } from '../../engine/schema/updates'
import { startGateway } from '../../gateway'
import type { Row } from './run'

const [SARA, DANIEL] = ['09121111111', '09122222222'] as const
const LINE = 'about as long as what people write to each other.'

let rid = 1_000_000n

/** Updates of new messages, one each in conversations with different people. Comes to the milliseconds for one. */
async function perMessage(modules: Modules, chats: number, rounds: number): Promise<number> {
  const { messages, users } = modules
  const uids = Array.from({ length: chats }, (_, n) => 100_000 + n)
  users.storeUsers(uids.map((id) => User({ id, accessHash: 1n, name: `Person ${id}`, createdDate: 0 })))
  const arrive = async (uid: number) => {
    const date = 1_800_000_000_000 + Number(++rid)
    const update = Message({ peer: Peer({ type: 'PRIVATE', id: uid }), senderUid: uid, date, rid, message: TextMessage({ text: LINE }) })
    await messages.applyUpdate({ ...update, updateDate: date })
  }
  for (const uid of uids) await arrive(uid)
  if (messages.dialogs.list.count() < chats) throw new Error('Some chats are missing')
  // As the main screen watches it.
  const lists = new DisplayListSource<Dialog, Dialog>(messages.dialogs.list, { convert: (dialog) => dialog })
  let shown = 0
  const show = () => void shown++
  lists.subscribe(show, { filter: dialogFilter(modules, { mode: 'HOME', includeSpecial: true }) })
  const start = performance.now()
  for (let n = 0; n < rounds; n++) await arrive(uids[(n * 7919) % chats]!)
  const spent = performance.now() - start
  lists.unsubscribe(show)
  if (shown !== rounds + 1) throw new Error(`The list was shown ${shown} times`)
  return spent / rounds
}

export async function rows(): Promise<Row[]> {
  setLogHandler(() => {})
  const clock = new TestClock()
  const gateway = await startGateway({ clock, seed: 'small' })
  const [sara, daniel] = [gateway.account(SARA), gateway.account(DANIEL)]
  for (let n = 0; n < 10_000; n++) {
    const [from, to] = n % 2 ? [sara, daniel] : [daniel, sara]
    from.call(SendMessage({ peer: to.peer, rid: BigInt(10_000 + n), message: TextMessage({ text: `${n}: ${LINE}` }) }))
  }
  const engine = await new TestEngine(gateway, { clock }).logIn(SARA)
  try {
    await clock.pass(1000)
    const peer = userPeer(daniel.id)
    let loaded = 0
    let isDone = false
    engine.modules.conductor.addListener({
      onEvent: (_, event) => {
        if (event.kind === 'messageload') loaded += event.messages.length
        if (event.kind === 'loadcomplete') isDone = true
      },
    })
    const start = performance.now()
    engine.modules.messages.loadMoreHistory(peer, { mode: 'BACKWARD' }, true, 1n)
    await clock.until(() => isDone)
    const seconds = (performance.now() - start) / 1000
    if (loaded < 10_000) throw new Error(`Only ${loaded} messages came`)

    const few = await perMessage(engine.modules, 20, 2000)
    const many = await perMessage(engine.modules, 2000, 2000)
    return [
      {
        name: 'messages: 10,000 of history into the engine',
        value: `${seconds.toFixed(2)} s`,
        note: 'pages of 20, through the gateway in the same thread',
      },
      {
        name: 'messages: a new one in a list of 2,000 dialogs',
        value: `${many.toFixed(2)} ms`,
        beside: `${few.toFixed(2)} ms in a list of 20`,
        note: 'stored, counted, and shown in its place',
      },
    ]
  } finally {
    engine.stop()
    await gateway.close()
    setLogHandler(null)
  }
}
