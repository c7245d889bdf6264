import { CoreModule } from '../container/core-module'

export class SecurityModule extends CoreModule {
  override run(): void {}
}
