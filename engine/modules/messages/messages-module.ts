import type { Group } from '../../model/group'
import type { Message } from '../../model/message'
import type { Peer } from '../../model/peer'
import type { User } from '../../model/user'
import type { Of } from '../../schema/codec'
import type * as updates from '../../schema/updates'
import { CoreModule } from '../container/core-module'

export class MessagesModule extends CoreModule {
  override run(): void {}

  /** A name or picture changed that the dialog list shows. */
  async onUserChanged(_user: User): Promise<void> {}
  async onGroupChanged(_group: Group): Promise<void> {}
  /** A message that only this client knows, such as a new contact's. */
  async addMessage(_peer: Peer, _message: Message): Promise<void> {}

  // Around what was missed while this client was away.
  differenceStarts(): void {}
  differenceEnds(): void {}
  /** All new messages of one conversation in a difference, in one step. */
  async applyNewMessages(_peer: Peer, messages: readonly Of<typeof updates.Message>[]): Promise<void> {
    for (const message of messages) await this.applyUpdate(message)
  }
}
