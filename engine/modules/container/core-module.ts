import type { Peer } from '../../model/peer'
import type { GroupOutPeer, OutPeer, UserOutPeer } from '../../schema'
import type { Call } from '../../schema/codec'
import type { Modules } from './modules'
import { groupOutPeer, known, outPeer, userOutPeer } from './peers'
import type { Update } from './update'

/**
 * What would do harm later is given up after this: to delete a group also takes what others have written since, to end all other logins those
 * that are new, and somebody whose money found no connection may have paid from another device.
 */
export const AT_ONCE_MS = 30_000

/**
 * A part of what the engine does. All modules of an account are created first, then run, each time in a fixed order: a constructor may
 * use modules that stand before it, `run` may use all.
 */
export abstract class CoreModule {
  constructor(protected readonly modules: Modules) {}

  run(): void {}

  /** Takes an update whose turn has come; the promise ends when it is applied. Null: not one of mine. */
  applyUpdate(_update: Update): Promise<unknown> | null {
    return null
  }

  /** Takes an update that stands outside the order, such as typing; `date` is when it was sent. */
  applyWeakUpdate(_update: Update, _date: number): boolean {
    return false
  }

  /** Without a time-out it waits as long as it takes. Fails with an RpcException. */
  protected request<A>(call: Call<A>, timeoutMs?: number, signal?: AbortSignal): Promise<A> {
    return this.modules.api.request(call, timeoutMs, signal)
  }

  /** For requests whose answer nobody needs. Failures are logged. */
  protected tell(call: Call<unknown>, signal?: AbortSignal): void {
    this.modules.api.request(call, 0, signal).catch(() => {})
  }

  // These throw when the peer isn't stored: the operation cannot be carried out.
  protected outPeer(peer: Peer): OutPeer {
    return known(outPeer(this.modules, peer))
  }
  protected userOutPeer(uid: number): UserOutPeer {
    return known(userOutPeer(this.modules, uid))
  }
  protected groupOutPeer(gid: number): GroupOutPeer {
    return known(groupOutPeer(this.modules, gid))
  }
}
