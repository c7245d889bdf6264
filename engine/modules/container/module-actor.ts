import type { Peer } from '../../model/peer'
import { Actor } from '../../runtime/actors/actor'
import type { GroupOutPeer, OutPeer, UserOutPeer } from '../../schema'
import type { Call } from '../../schema/codec'
import type { CoreEventOf, CoreEventType } from './core-event-bus'
import type { Modules } from './modules'
import { groupOutPeer, outPeer, userOutPeer } from './peers'

/** An actor of a module: answers to its requests and the events it follows come to it as its own messages. */
export abstract class ModuleActor<Message> extends Actor<Message> {
  constructor(protected readonly modules: Modules) {
    super()
  }

  /** As `CoreModule.request`, with the answer in this actor's turn. */
  protected request<A>(call: Call<A>, timeoutMs?: number, signal?: AbortSignal): Promise<A> {
    return this.turn(this.modules.api.request(call, timeoutMs, signal))
  }

  protected subscribe<Type extends CoreEventType>(type: Type, handle: (event: CoreEventOf<Type>) => void): void {
    this.modules.events.subscribe(type, (event) => this.self.run(() => handle(event)))
  }

  // Null when the peer isn't stored.
  protected outPeer(peer: Peer): OutPeer | null {
    return outPeer(this.modules, peer)
  }
  protected userOutPeer(uid: number): UserOutPeer | null {
    return userOutPeer(this.modules, uid)
  }
  protected groupOutPeer(gid: number): GroupOutPeer | null {
    return groupOutPeer(this.modules, gid)
  }
}
