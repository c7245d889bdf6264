import type { Cancellable } from '../../runtime/actors/system'
import { RpcException } from '../../runtime/net/broker'
import type { Call } from '../../schema/codec'
import { AT_ONCE_MS, CoreModule } from '../container/core-module'

/** Money. The service does all of it and nothing is kept here, so the operations on it are its requests. */
export class WalletModule extends CoreModule {
  override request<A>(call: Call<A>): Promise<A> {
    return super.request(call)
  }

  /**
   * Sends money. A bank may take its time, and after a short break of the line the service is asked again for the same payment. Without a
   * connection for longer than that it is taken back: what became of it can be asked by its id.
   */
  pay<A>(call: Call<A>): Promise<A> {
    const { isConnecting } = this.modules.globalState
    const end = new AbortController()
    let due: Cancellable | null = null
    let follow = (_: boolean) => {}
    const givenUp = new Promise<never>((_, reject) => {
      const giveUp = () => {
        end.abort()
        reject(new RpcException('TIMEOUT', 500, 'There was no connection', true))
      }
      follow = (isLost) => {
        due?.cancel()
        due = isLost ? this.modules.system.after(AT_ONCE_MS, giveUp) : null
      }
      isConnecting.subscribe(follow, true)
    })
    return Promise.race([super.request(call, undefined, end.signal), givenUp]).finally(() => {
      isConnecting.unsubscribe(follow)
      due?.cancel()
    })
  }
}
