import { CoreModule } from '../container/core-module'

export class EventBusModule extends CoreModule {
  override run(): void {}
}
