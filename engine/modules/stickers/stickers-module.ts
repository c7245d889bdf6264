import { CoreModule } from '../container/core-module'

export class StickersModule extends CoreModule {
  override run(): void {}
}
