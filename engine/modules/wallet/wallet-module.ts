import type { Call } from '../../schema/codec'
import { AT_ONCE_MS, CoreModule } from '../container/core-module'

/** Money. The service does all of it and nothing is kept here, so the operations on it are its requests. */
export class WalletModule extends CoreModule {
  override request<A>(call: Call<A>): Promise<A> {
    return super.request(call)
  }

  /** Sends money. What became of it can be asked by its id. */
  pay<A>(call: Call<A>): Promise<A> {
    return super.request(call, AT_ONCE_MS)
  }
}
