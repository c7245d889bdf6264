import { CoreModule } from '../container/core-module'

export class WalletModule extends CoreModule {
  override run(): void {}
}
