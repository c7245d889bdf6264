import type { ActorHandle } from '../../runtime/actors/system'
import { logWarning } from '../../runtime/log'
import type { ApiUpdateBox } from '../../runtime/net/broker'
import type { Group, GroupOutPeer, User, UserOutPeer } from '../../schema'
import { encode } from '../../schema/codec'
import { SeqUpdate } from '../../schema/sync'
import { EmptyUpdate } from '../../schema/updates'
import { CoreModule } from '../container/core-module'
import { typeOfUpdate, type Update } from '../container/update'
import { applyWeakUpdate, loadMissingPeers, readUpdate, storeUsersAndGroups } from './apply'
import { SequenceActor, type SequenceMessage } from './sequence'

/** Keeps the account's data current: everything the service changes comes in here. */
export class UpdatesModule extends CoreModule {
  private sequence!: ActorHandle<SequenceMessage>

  override run(): void {
    this.sequence = this.modules.system.actorOf('actor/updates', () => new SequenceActor(this.modules))
    const { events, globalState } = this.modules
    events.subscribe('new_session', () => this.sequence.send({ type: 'Reconnected' }))
    // From here on something may be missed, and nobody takes what is known for all there is until the difference has come.
    const { isSyncing } = globalState
    isSyncing.change(true)
    events.subscribe('connecting_state_changed', ({ connecting }) => {
      if (connecting) isSyncing.change(true)
      else this.sequence.send({ type: 'Reconnected' })
    })
  }

  /** A box from the service, or one that a module made from the answer to its own request. */
  onUpdateReceived(box: ApiUpdateBox) {
    switch (box.$) {
      case 'SeqUpdate':
      case 'FatSeqUpdate':
        return this.sequence.send({ type: 'Box', box })
      case 'SeqUpdateTooLong':
        return this.sequence.send({ type: 'Invalidate' })
      case 'WeakFatUpdate':
      case 'WeakUpdate': {
        const update = readUpdate(box)
        if (!update) return
        if (box.$ === 'WeakFatUpdate') void storeUsersAndGroups(this.modules, box.users, box.groups)
        return applyWeakUpdate(this.modules, update, box.date)
      }
      case 'CombinedUpdate':
        // Never asked for. What it holds comes with the difference, which the hole it leaves will load.
        return logWarning('Updates', 'Ignored CombinedUpdate')
    }
  }

  /** Applies a change that this client caused itself, in its place in the sequence; ends when it is applied. */
  async applyLocalUpdate(seq: number, state: Uint8Array | undefined, update: Update): Promise<void> {
    const type = typeOfUpdate(update)
    const body = encode(type, update)
    const box = SeqUpdate({ seq, state: state ?? new Uint8Array(), updateHeader: type.header, update: body, date: update.updateDate })
    this.onUpdateReceived(box)
    await this.waitForSeq(seq)
  }

  /** Applies a change that this client caused itself at once, whatever waits before it; its number only has to count as done. */
  async applyAhead({ seq, state, date }: { seq: number; state: Uint8Array; date: number }, update: Update): Promise<void> {
    await this.sequence.ask({ type: 'ApplyNow', update })
    this.onUpdateReceived(SeqUpdate({ seq, state, updateHeader: EmptyUpdate.header, update: new Uint8Array(), date }))
  }

  /** Ends when everything up to this number is applied. */
  waitForSeq(seq: number): Promise<void> {
    return this.sequence.ask({ type: 'WaitFor', seq })
  }

  /** Stores users and groups that something else names; known ones stay as they are. */
  storeUsersAndGroups(users: readonly User[], groups: readonly Group[]): Promise<void> {
    return storeUsersAndGroups(this.modules, users, groups)
  }

  /** Loads those that aren't stored yet. */
  loadMissingPeers(users: readonly UserOutPeer[], groups: readonly GroupOutPeer[]): Promise<void> {
    return loadMissingPeers(this.modules, users, groups)
  }
}
