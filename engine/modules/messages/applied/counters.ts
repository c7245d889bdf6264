import type { Dialog } from '../../../model/dialog'
import type { GroupType } from '../../../model/enums'
import { uniqueId } from '../../../model/peer'
import type { ListView } from '../../../runtime/storage/list-engine'
import type { Modules } from '../../container/modules'

const APART = new Set<GroupType>(['ORGAN', 'MAILBOX', 'SHOWCASE', 'NOTE', 'OTHER'])

interface Share {
  readonly total: number
  readonly showcase: number
  readonly mailbox: number
}
const NOTHING: Share = { total: 0, showcase: 0, mailbox: 0 }

/** What is unread in all conversations together. Follows the dialog list, one change at a time. */
export class Counters implements ListView<Dialog> {
  private readonly shares = new Map<bigint, Share>()
  private sum = NOTHING

  constructor(private readonly modules: Modules) {}

  changed(dialogs: readonly Dialog[]): void {
    for (const dialog of dialogs) this.set(uniqueId(dialog.peer), this.shareOf(dialog))
    this.publish()
  }

  removed(ids: readonly bigint[]): void {
    for (const id of ids) this.set(id, NOTHING)
    this.publish()
  }

  fill(): void {
    this.shares.clear()
    this.sum = NOTHING
    this.changed([...this.modules.messages.dialogs.list.all.values()])
  }

  private set(id: bigint, share: Share): void {
    const before = this.shares.get(id) ?? NOTHING
    this.sum = {
      total: this.sum.total - before.total + share.total,
      showcase: this.sum.showcase - before.showcase + share.showcase,
      mailbox: this.sum.mailbox - before.mailbox + share.mailbox,
    }
    if (share === NOTHING) this.shares.delete(id)
    else this.shares.set(id, share)
  }

  private shareOf({ peer, unreadCount }: Dialog): Share {
    if (unreadCount === 0) return NOTHING
    const group = peer.peerType === 'GROUP' ? this.modules.groups.get(peer.peerId) : null
    const type = group?.groupType
    const counts = (type === undefined || !APART.has(type)) && this.modules.settings.isNotificationsEnabled(peer)
    return {
      total: counts ? unreadCount : 0,
      showcase: type === 'SHOWCASE' ? unreadCount : 0,
      mailbox: type === 'MAILBOX' && !group?.parentId ? unreadCount : 0,
    }
  }

  private publish(): void {
    const { globalState } = this.modules
    globalState.setGlobalCounter(this.sum.total)
    globalState.showcaseCounter.change(this.sum.showcase)
    globalState.mailboxCounter.change(this.sum.mailbox)
  }
}
