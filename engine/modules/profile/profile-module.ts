import { CoreModule } from '../container/core-module'

export class ProfileModule extends CoreModule {
  override run(): void {}
}
