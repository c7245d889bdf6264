import type { ApiUpdateBox } from '../../runtime/net/broker'
import { GetReferencedEntitites, type Group, type GroupOutPeer, type User, type UserOutPeer } from '../../schema'
import { parseUpdateByHeader } from '../../schema/codec'
import type { Modules } from './modules'
import type { Update } from './update'

/** What modules need of the update sequence. */
export interface Updates {
  run(): void
  /** A box from the service, or one that a module made from the answer to its own request. */
  onUpdateReceived(box: ApiUpdateBox): void
  /** Applies a change that this client caused itself, in its place in the sequence; ends when it is applied. */
  applyLocalUpdate(seq: number, state: Uint8Array | undefined, update: Update): Promise<void>
  /** Ends when everything up to this number is applied. */
  waitForSeq(seq: number): Promise<void>
  /** Stores users and groups that something else names; known ones stay as they are. */
  storeUsersAndGroups(users: readonly User[], groups: readonly Group[]): Promise<void>
  /** Loads those that aren't stored yet. */
  loadMissingPeers(users: readonly UserOutPeer[], groups: readonly GroupOutPeer[]): Promise<void>
}

/** Applies what comes as it comes; stands in until the sequence orders it and fills its holes. */
export class PlainUpdates implements Updates {
  private last: Promise<unknown> = Promise.resolve()

  constructor(private readonly modules: Modules) {}

  run(): void {}

  onUpdateReceived(box: ApiUpdateBox): void {
    if (!('update' in box)) return
    const update = parseUpdateByHeader(box.updateHeader, box.update).value as Update
    if (box.$ === 'WeakUpdate' || box.$ === 'WeakFatUpdate') {
      const { typing, presence, eventBus, calls } = this.modules
      for (const module of [typing, presence, eventBus, calls]) if (module.applyWeakUpdate(update, box.date)) return
      return
    }
    this.last = this.last.then(async () => {
      if (box.$ === 'FatSeqUpdate') await this.storeUsersAndGroups(box.users, box.groups)
      await this.apply(update)
    })
  }

  async applyLocalUpdate(_seq: number, _state: Uint8Array | undefined, update: Update): Promise<void> {
    await this.apply(update)
  }

  async waitForSeq(): Promise<void> {
    await this.last
  }

  async storeUsersAndGroups(users: readonly User[], groups: readonly Group[]): Promise<void> {
    this.modules.users.storeUsers(users)
    this.modules.groups.storeGroups(groups)
  }

  async loadMissingPeers(userPeers: readonly UserOutPeer[], groupPeers: readonly GroupOutPeer[]): Promise<void> {
    const users = userPeers.filter(({ uid }) => !this.modules.users.get(uid))
    const groups = this.modules.groups.findMissing(groupPeers)
    if (users.length + groups.length === 0) return
    const answer = await this.modules.api.request(GetReferencedEntitites({ users, groups }))
    await this.storeUsersAndGroups(answer.users, answer.groups)
  }

  private async apply(update: Update): Promise<void> {
    const { conductor, messages, users, groups, contacts, stickers, settings } = this.modules
    conductor.notifyUpdate(update)
    for (const module of [messages, users, groups, contacts, stickers, settings]) {
      const applied = module.applyUpdate(update)
      if (applied) return void (await applied)
    }
  }
}
