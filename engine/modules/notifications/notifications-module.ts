import { CoreModule } from '../container/core-module'

export class NotificationsModule extends CoreModule {
  override run(): void {}
}
