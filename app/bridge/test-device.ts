import { vi } from 'vitest'
import type { Operations } from '../../api'
import type { Messenger } from '../../engine/facade/messenger'
import type { OpenSocket } from '../../engine/runtime/net/socket'
import { testConfig, testSurroundings } from '../../engine/runtime/test-surroundings'
import type { Gateway } from '../../gateway'
import { clock, Disk, elsewhere, Run } from './test-world'

/** The program as a page loads it: each time all of its modules anew. */
async function loadProgram() {
  vi.resetModules()
  // First what a crash has taken from the storage: nothing may have been read there.
  const [{ pageStorage }, { takeBackLost }] = [await import('../../api/page-storage'), await import('../../api/second-copy')]
  const { createMessenger } = await import('../../engine/facade/messenger')
  await takeBackLost()
  return {
    pageStorage,
    createMessenger,
    ...(await import('../../api')),
    ...(await import('../../api/lasting')),
    ...(await import('../../engine/runtime/storage/provider')),
    ...(await import('../texts')),
    ...(await import('../start/session')),
    ...(await import('../chat/conversation')),
    ...(await import('../chat/dialogs')),
    ...(await import('../chat/chat')),
    ...(await import('../chat/message-list')),
    ...(await import('../chat/seen')),
    ...(await import('../messages/database')),
    ...(await import('../own-requests')),
    ...(await import('./events')),
  }
}

/** A device with the program on it, somebody who is logged in, and a line that may be slow, deaf or cut. */
export class Device {
  api!: Operations
  page!: Awaited<ReturnType<typeof loadProgram>>
  isOn = false
  isOnline = true
  /** What is sent arrives, but nothing comes back over the present line. */
  isDeaf = false
  /** Milliseconds to the service. */
  far = 10
  private run!: Run
  private messenger!: Messenger
  private readonly disk = new Disk()
  private readonly lines = new Set<() => void>()

  constructor(
    private readonly gateway: Gateway,
    readonly name: string,
    readonly phone: string,
  ) {}

  /** What happens on the device has to begin here. */
  do<T>(what: () => T): T {
    return this.run.do(what)
  }

  start(): Promise<this> {
    const run = new Run(this.disk)
    this.run = run
    return run.do(async () => {
      const page = await loadProgram()
      this.page = page
      this.messenger = page.createMessenger(
        {
          ...testConfig(this.gateway),
          logHandler: () => {},
          whenStored: () => page.whenStored(),
        },
        {
          surroundings: { ...testSurroundings({ clock }), storage: page.pageStorage },
          openSocket: this.openSocket,
          fetchText: () => Promise.reject(new Error('Tests name the endpoint')),
          fetch,
          restart: () => void this.reset(run),
        },
      )
      this.api = this.messenger.operations
      page.applyOperations(this.api)
      page.setTexts({ locale: 'en', appName: '', messages: {} }, 'en')
      if (!this.api.isLoggedIn()) {
        await clock.wait(this.api.requestSms(this.phone))
        await clock.wait(this.api.sendCode(this.gateway.loginCode))
      }
      page.startSession()
      this.api.onAppVisible()
      this.isOn = true
      return this
    })
  }

  /** The program ends where it stands. With an empty battery the last milliseconds of the storage are lost, too. */
  crash(lost = 0): void {
    this.isOn = false
    this.run.end()
    this.cut()
    this.messenger.stop()
    if (lost > 0) this.disk.lose(lost)
  }

  /** The present line breaks. */
  cut(): void {
    for (const cut of [...this.lines]) cut()
    this.isDeaf = false
  }

  /** The storage has to be emptied; the program starts anew. */
  private async reset({ databases, storage }: Run): Promise<void> {
    this.isOn = false
    const { emptyInterface, isLasting } = this.page
    const names = (await databases.databases()).flatMap(({ name }) => name ?? [])
    emptyInterface(storage, false)
    this.crash()
    for (const name of names) if (!isLasting(name, false)) databases.deleteDatabase(name)
    await clock.settle()
    await elsewhere(() => this.start())
  }

  private openSocket: OpenSocket = (address, client) => {
    if (!this.isOnline) throw new Error('no network')
    const { run } = this
    const last = { up: 0, down: 0 }
    let isOpen = true
    const carry = (way: 'up' | 'down', what: () => void) => {
      last[way] = Math.max(last[way], clock.steady() + this.far)
      elsewhere(() => clock.after(last[way] - clock.steady(), what))
    }
    const tell = (what: () => void) => carry('down', () => isOpen && !run.isOver && run.do(what))
    const socket = elsewhere(() =>
      this.gateway.openSocket(address, {
        opened: () => tell(() => client.opened()),
        received: (bytes) => this.isDeaf || tell(() => client.received(bytes)),
        closed: () => tell(() => cut()),
      }),
    )
    const cut = () => {
      if (!isOpen) return
      isOpen = false
      this.lines.delete(cut)
      elsewhere(() => socket.close())
      if (!run.isOver) run.do(() => client.closed())
    }
    this.lines.add(cut)
    return { send: (bytes) => carry('up', () => socket.send(bytes)), close: cut }
  }
}
