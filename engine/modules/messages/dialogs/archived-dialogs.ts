import { logDebug } from '../../../runtime/log'
import { RpcException } from '../../../runtime/net/broker'
import { LoadArchived } from '../../../schema'
import type { Of } from '../../../schema/codec'
import type { Modules } from '../../container/modules'
import { DEFAULT_OPTIMIZATIONS as optimizations } from '../../container/optimizations'

const TAG = 'ArchivedDialogsActor'

type Page = Of<typeof LoadArchived.answer>
interface Waiting {
  readonly resolve: (page: Page) => void
  readonly reject: (failure: unknown) => void
}

/** Pages through the archived conversations. One caller waits at a time; a newer one takes the place of the older. */
export class ArchivedDialogs {
  private waiting: Waiting | null = null
  /** The load under way. An older one that answers after a fresh start concerns nobody. */
  private running: object | null = null
  private nextOffset: Uint8Array | undefined
  /** Without a next offset the service would begin again. */
  private isOver = false

  constructor(private readonly modules: Modules) {}

  load(fromStart: boolean): Promise<Page> {
    this.waiting?.reject(new RpcException(TAG, 0, 'callback replaced', false))
    return new Promise((resolve, reject) => {
      this.waiting = { resolve, reject }
      if (fromStart) {
        this.nextOffset = undefined
        this.isOver = false
      }
      if (fromStart || !this.running) void this.run()
    })
  }

  private async run(): Promise<void> {
    const run = {}
    this.running = run
    try {
      if (this.isOver) return this.end()?.resolve(LoadArchived.answer({}))
      logDebug(TAG, 'Loading archived dialogs')
      const { api, updates } = this.modules
      const page = await api.request(LoadArchived({ nextOffset: this.nextOffset, limit: 20, optimizations }))
      await updates.storeUsersAndGroups(page.users, page.groups)
      await updates.loadMissingPeers(page.userPeers, page.groupPeers)
      if (this.running !== run) return
      this.nextOffset = page.nextOffset
      this.isOver = !page.nextOffset?.length
      logDebug(TAG, 'Archived dialogs loaded')
      this.end()?.resolve(page)
    } catch (failure) {
      if (this.running === run) this.end()?.reject(failure)
    }
  }

  private end(): Waiting | null {
    const { waiting } = this
    this.waiting = null
    this.running = null
    return waiting
  }
}
