import { parseJson } from '../../../api/exact-json'
import { answersForAdmins } from '../../../api/form-answers'
import { list, record } from '../../../api/read'
import { decodeGroup, encodeGroup, type Group, makeGroup } from '../../model/group'
import { groupPeer } from '../../model/peer'
import { asError, logWarning } from '../../runtime/log'
import { type KeyValueEngine, ViewModelCollection } from '../../runtime/storage/key-value-engine'
import * as api from '../../schema'
import { CoreModule } from '../container/core-module'
import type { Modules } from '../container/modules'
import type { Update } from '../container/update'
import { empty } from '../messages/applied/changes'
import { groupChange } from './group-changes'
import { type GroupVM, makeGroupVM } from './group-vm'

const TAG = 'Groups'

/** The fields of a form whose answers only administrators get. */
function fieldsOfAdmins(ext: api.MapValue | undefined): string {
  const form = ext?.items.find(({ key }) => key === 'meta-schema')?.value
  if (form?.$ !== 'StringValue') return ''
  try {
    return [...answersForAdmins(list(parseJson(form.text)).map(record))].join()
  } catch (failure) {
    logWarning(TAG, `A form is unreadable: ${asError(failure).message}`)
    return ''
  }
}

/**
 * Whether somebody who was put out led a group that carries work: much of that is for administrators alone, and he can't be told what.
 * Without its details nobody here knows; then he has never opened it, and loses nothing that he has read.
 */
const hasLostLead = (before: Group, next: Group): boolean =>
  next.groupType !== 'GROUP' &&
  next.groupType !== 'CHANNEL' &&
  (before.full ? before.canEditAdmins && !next.canEditAdmins : before.isMember)

/** Every group, channel and network this client has met. */
export class KnownGroups extends CoreModule {
  readonly store: KeyValueEngine<Group>
  private readonly models: ViewModelCollection<Group, GroupVM>
  /** Details asked for since the start; each group's are loaded once. */
  private readonly requested = new Set<number>()
  /** For each answer on its way the updates that came meanwhile: it may be older than these. */
  private readonly loads = new Set<Map<number, Update[]>>()

  constructor(modules: Modules) {
    super(modules)
    this.store = modules.provider.keyValueEngine('groups', { id: (group) => group.gid, encode: encodeGroup, decode: decodeGroup })
    this.models = new ViewModelCollection(this.store, (group) => makeGroupVM(group, modules.auth.myUid))
  }

  override run(): void {
    const { events } = this.modules
    events.subscribe('peer_chat_opened', ({ peer }) => peer.peerType === 'GROUP' && this.requestFullGroups([peer.peerId]))
    events.subscribe('peer_info_opened', ({ peer }) => peer.peerType === 'GROUP' && this.requestFullGroups([peer.peerId]))
  }

  get(gid: number): Group | null {
    return this.store.getValue(gid)
  }
  /** Throws for a group unknown here. */
  model(gid: number): GroupVM {
    return this.models.get(gid)
  }
  findModel(gid: number): GroupVM | null {
    return this.models.tryGet(gid)
  }

  /** Known groups stay as they are: the updates tell what changes about them. */
  storeGroups(groups: readonly api.Group[]): void {
    const fresh = groups.filter(({ id }) => !this.get(id)).map((group) => makeGroup(group))
    this.store.addOrUpdateItems(fresh)
    for (const group of fresh) this.modules.listeners.notifyEvent(groupPeer(group.gid), { kind: 'groupadd', group })
  }

  /** Those that aren't stored. A deleted group that is named again has come back. */
  findMissingGroups(groups: readonly api.GroupOutPeer[]): api.GroupOutPeer[] {
    return groups.filter(({ groupId }) => {
      const group = this.get(groupId)
      if (group?.isDeleted) this.store.addOrUpdateItem(makeGroup({ ...group.record, isDeleted: false }, group.full))
      return !group
    })
  }

  override applyUpdate(update: Update): Promise<unknown> | null {
    const change = groupChange(update, this.modules.auth.myUid)
    return change && this.change(change, update)
  }

  private async change({ gid, change, isShown }: NonNullable<ReturnType<typeof groupChange>>, update: Update): Promise<void> {
    if (update.$ === 'GroupParentIdChanged' && !this.get(gid)) await this.loadGroup(gid)
    for (const load of this.loads) load.get(gid)?.push(update)
    const group = this.get(gid)
    if (!group) return
    this.announce(group, update)
    const next = change(group)
    this.store.addOrUpdateItem(next)
    if (update.$ !== 'GroupVerifiedInfoChanged') {
      this.modules.listeners.notifyEvent(groupPeer(gid), { kind: 'groupchange', group: next })
    }
    if (update.$ === 'GroupMemberChanged' && update.isMember) {
      void this.onJoined(group)
      // Nor was anything told that was written or deleted there meanwhile, so its history begins anew.
      if (!group.isMember) await this.modules.messages.history(groupPeer(gid)).ask({ type: 'Reset' })
    }
    if (next.isMember) {
      if (await this.isReadOtherwise(group, next)) await this.modules.messages.history(groupPeer(gid)).ask({ type: 'Reset' })
    } else if (hasLostLead(group, next)) empty(this.modules, groupPeer(gid), 'shut')
    if (isShown) await this.modules.messages.onGroupChanged(next)
  }

  /**
   * Whether the own user may read more there now, or less: the service tells nothing of what was written before. What others said to the
   * administrators is loaded by whoever has become one, and who is none any more keeps only his own. Some answers in a form are for
   * administrators, until its fields say otherwise.
   */
  private async isReadOtherwise(before: Group, { gid, groupType, canEditAdmins, ext }: Group): Promise<boolean> {
    if (canEditAdmins === before.canEditAdmins)
      return groupType === 'FORM' && !canEditAdmins && ext !== before.ext && fieldsOfAdmins(ext) !== fieldsOfAdmins(before.ext)
    // Who reads what in groups that carry work the service alone knows.
    if (groupType !== 'GROUP') return groupType !== 'CHANNEL'
    try {
      return !(await this.request(api.LoadAdminSettings({ groupPeer: this.groupOutPeer(gid) }))).settings.showMessagesToMembers
    } catch (failure) {
      logWarning(TAG, `The settings of group #${gid} did not load: ${asError(failure).message}`)
      return false
    }
  }

  private announce(group: Group, update: Update): void {
    const { events } = this.modules
    const peer = groupPeer(group.gid)
    if (update.$ === 'GroupOwnerChanged') events.post({ type: 'group_owner_changed', peer, newOwnerId: update.userId })
    if (update.$ !== 'GroupMemberRoleChanged') return
    const { userId: uid, isAdmin, isGuest } = update
    const wasAdmin = group.members.find((member) => member.uid === uid)?.isAdmin
    if (isAdmin && wasAdmin === false) events.post({ type: 'group_user_admin_role_hanged', peer, uid, isAdmin })
    events.post({ type: 'group_member_role_changed', peer, uid, isAdmin, isGuest })
  }

  private async loadGroup(groupId: number): Promise<void> {
    try {
      await this.modules.updates.loadMissingPeers([], [api.GroupOutPeer({ groupId, accessHash: 0n })])
    } catch (failure) {
      logWarning(TAG, `Group #${groupId} did not load: ${asError(failure).message}`)
    }
  }

  private async onJoined(group: Group): Promise<void> {
    const { gid, groupType, full, isMember } = group
    // The service doesn't tell non-members of changes, so what is known may be old.
    if (!isMember) await this.reload(group)
    this.modules.presence.followAgain(gid)
    // Of these the lists show details at once, which the service tells members only.
    const showsDetails = groupType === 'ORGAN' || groupType === 'NETWORK' || groupType === 'CHANNEL'
    if (full || showsDetails) await this.requestFullGroups([gid])
  }

  private async reload({ gid }: Group): Promise<void> {
    this.requested.delete(gid)
    try {
      const [group] = await this.load([gid], async () => {
        const answer = await this.request(api.GetReferencedEntitites({ groups: [this.groupOutPeer(gid)] }))
        return answer.groups.filter(({ id }) => id === gid).map((record) => makeGroup(record))
      })
      if (!group) return
      this.modules.listeners.notifyEvent(groupPeer(gid), { kind: 'groupchange', group })
      await this.modules.messages.onGroupChanged(group)
    } catch (failure) {
      logWarning(TAG, `Group #${gid} did not load: ${asError(failure).message}`)
    }
  }

  /** Loads members, rights and the rest, once for each group; unknown groups are left out. */
  async requestFullGroups(gids: readonly number[]): Promise<void> {
    const wanted = new Set(gids.filter((gid) => this.get(gid) && !this.isComplete(gid) && !this.requested.has(gid)))
    if (wanted.size === 0) return
    for (const gid of wanted) this.requested.add(gid)
    try {
      const loaded = await this.load([...wanted], async () => {
        const { groups } = await this.request(api.LoadFullGroups({ groups: [...wanted].map((gid) => this.groupOutPeer(gid)) }))
        // By id: the service may leave a group out, and nobody may get another group's members and rights.
        const known = groups.filter(({ id }) => wanted.has(id))
        const complete = await Promise.all(known.map((full) => (full.isAsyncMembers ? this.withOwnMember(full) : full)))
        return complete.flatMap((full) => {
          const group = this.get(full.id)
          return group ? makeGroup(group.record, full) : []
        })
      })
      for (const { gid } of loaded) wanted.delete(gid)
    } catch (failure) {
      logWarning(TAG, `Details of groups did not load: ${asError(failure).message}`)
    }
    // The next time these are wanted they are asked for again.
    for (const gid of wanted) this.requested.delete(gid)
  }

  private isComplete(gid: number): boolean {
    const group = this.get(gid)
    if (!group?.full) return false
    return !group.isAsyncMembers || !group.isMember || group.members.some(({ uid }) => uid === this.modules.auth.myUid)
  }

  /** Large groups list nobody, but whether the own user is a guest there decides what they are offered. */
  private async withOwnMember(full: api.GroupFull): Promise<api.GroupFull> {
    if (!this.get(full.id)?.isMember) return full
    const { myUid } = this.modules.auth
    try {
      const { members } = await this.request(api.LoadMembers({ group: this.groupOutPeer(full.id), limit: 1, userIds: [myUid] }))
      return { ...full, members: members.filter(({ uid }) => uid === myUid) }
    } catch (failure) {
      logWarning(TAG, `The own role in group #${full.id} did not load: ${asError(failure).message}`)
      return full
    }
  }

  private async load(gids: readonly number[], ask: () => Promise<Group[]>): Promise<Group[]> {
    const missed = new Map(gids.map((gid) => [gid, [] as Update[]]))
    this.loads.add(missed)
    try {
      const again = (group: Group, update: Update) => groupChange(update, this.modules.auth.myUid)?.change(group) ?? group
      const loaded = (await ask()).map((group) => (missed.get(group.gid) ?? []).reduce(again, group))
      this.store.addOrUpdateItems(loaded)
      return loaded
    } finally {
      this.loads.delete(missed)
    }
  }
}
