import type { Call } from '../../schema/codec'
import { CoreModule } from '../container/core-module'

/** Money. The service does all of it and nothing is kept here, so the operations on it are its requests. */
export class WalletModule extends CoreModule {
  override request<A>(call: Call<A>): Promise<A> {
    return super.request(call)
  }
}
