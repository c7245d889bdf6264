import { CoreModule } from '../container/core-module'

export class SearchModule extends CoreModule {
  override run(): void {}

  /** All contacts, in the order in which they are shown. */
  onContactsChanged(_uids: readonly number[]): void {}
}
