import { CoreModule } from '../container/core-module'

export class CallsModule extends CoreModule {
  override run(): void {}
}
