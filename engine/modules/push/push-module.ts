import { CoreModule } from '../container/core-module'

export class PushModule extends CoreModule {
  override run(): void {}
}
