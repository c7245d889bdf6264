import { CoreModule } from '../container/core-module'

export class FilesModule extends CoreModule {
  override run(): void {}
}
