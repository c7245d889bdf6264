import { type Avatar, sameAvatar } from '../../../model/avatar'
import type { Content } from '../../../model/content/content'
import type { ContentSummary } from '../../../model/content/summary'
import { changeDialog, type Dialog, type DialogValues, decodeDialog, encodeDialog, makeDialog, raiseDate } from '../../../model/dialog'
import type { Group } from '../../../model/group'
import type { Message } from '../../../model/message'
import { groupPeer, type Peer, uniqueId, userPeer } from '../../../model/peer'
import { displayName, type User } from '../../../model/user'
import { logDebug } from '../../../runtime/log'
import type { JsListEngine } from '../../../runtime/storage/list-engine'
import type { Modules } from '../../container/modules'
import { summaryFor } from '../../notifications/wanted'
import { DialogGrouping, parentOf } from './grouping'

const TAG = 'DialogsActor'

/** One conversation of the service's list, as it is loaded at the first start. */
export interface LoadedDialog {
  readonly peer: Peer
  readonly unreadCount: number
  readonly sortDate: number
  readonly rid: bigint
  readonly date: number
  readonly senderId: number
  readonly content: Content
  readonly isRead: boolean
  readonly isReceived: boolean
  readonly firstUnreadDate: number | undefined
  readonly lastReadAt: number | undefined
}

type PeerDescription = Pick<
  DialogValues & { dialogAvatar: Avatar | undefined },
  'dialogTitle' | 'dialogAvatar' | 'bot' | 'groupType' | 'parentId' | 'accessInParent' | 'shortName'
>

interface TopMessage {
  readonly rid: bigint
  readonly date: number
  readonly sortDate: number
  readonly senderId: number
  readonly content: Content
  readonly pending: boolean
}

/** The list of conversations. Nothing else writes it. */
export class DialogList {
  readonly list: JsListEngine<Dialog>
  private toldEmpty: boolean | null = null

  constructor(private readonly modules: Modules) {
    const entity = {
      id: (dialog: Dialog) => uniqueId(dialog.peer),
      sort: (dialog: Dialog) => dialog.sortDate,
      storedSort: (dialog: Dialog) => dialog.originalEngineSort,
      encode: encodeDialog,
      decode: decodeDialog,
    }
    const grouping = new DialogGrouping(({ peer }) => !modules.settings.isNotificationsEnabled(peer))
    this.list = modules.provider.listEngine('dialogs_1', entity, grouping)
  }

  get(peer: Peer): Dialog | null {
    return this.list.getValue(uniqueId(peer))
  }

  /**
   * A message that may be the newest one of its conversation. `force` shows it in any case. What is on its way gives place to any message
   * of the service.
   */
  onMessage(peer: Peer, message: Message, force = false): void {
    const { rid, date, sortDate, senderId, content } = message
    this.show(peer, { rid, date, sortDate, senderId, content, pending: false }, force)
  }

  /** A message of the own user that is on its way. It stands just before its time, so that the service's date is never too old. */
  onPending(peer: Peer, { rid, date, content }: { rid: bigint; date: number; content: Content }): void {
    const senderId = this.modules.auth.myUid
    this.show(peer, { rid, date: date - 1, sortDate: date - 1, senderId, content, pending: true }, false)
  }

  private show(peer: Peer, top: TopMessage, force: boolean) {
    const description = this.describe(peer)
    if (!description) return logDebug(TAG, 'unknown peer desc')
    const known = this.get(peer)
    const summary = summaryFor(this.modules, peer, top.content)
    if (!known && summary.silent) return logDebug(TAG, 'is silent in')
    // A line without a message keeps its place, which a fast clock may have given to one that was refused.
    const mayReplace = force || known?.rid === 0n || (!top.pending && known?.pending)
    // Its own date: a child may have lifted it.
    if (known && !mayReplace && known.originalEngineSort > top.sortDate) return logDebug(TAG, 'too old')
    // The marks may have come before the conversation stood here.
    const { unreadCount, outReadDate, outReceiveDate } = this.modules.messages.chats.state(peer)
    const dialog = makeDialog({
      peer,
      ...description,
      ...lineOf(summary),
      rid: top.rid,
      date: top.date,
      senderId: top.senderId,
      pending: top.pending,
      // What is on its way bears the date of this computer's clock, which may be fast.
      sortDate: known && !known.pending && summary.silent ? known.originalEngineSort : top.sortDate,
      unreadCount,
      mentioned: known?.mentioned ?? false,
      knownReadDate: raiseDate(known?.knownReadDate, outReadDate || undefined),
      knownReceiveDate: raiseDate(known?.knownReceiveDate, outReceiveDate || undefined),
    })
    this.store(dialog, !known)
  }

  /** The message that is shown is gone and no other one is known. */
  clear(peer: Peer): void {
    const empty = { messageType: 'NONE', text: '', relatedUid: 0, date: 0, rid: 0n, senderId: 0 } as const
    this.change(peer, { ...empty, unseenCount: 0, mentioned: false, pending: false })
  }

  remove(peer: Peer): void {
    const known = this.get(peer)
    if (!known) return
    this.list.removeItem(uniqueId(peer))
    this.touchParent(known)
    this.tellEmpty()
  }

  /** A conversation without messages, such as a group just made. */
  create(peer: Peer) {
    if (this.get(peer)) return
    const description = this.describe(peer)
    if (!description) return logDebug(TAG, 'unknown peer desc')
    this.store(makeDialog({ peer, ...description, messageType: 'TEXT' }), true)
  }

  /** Those that are in the list already stay as they are. */
  addLoaded(loaded: readonly LoadedDialog[]): void {
    const dialogs = loaded.flatMap(({ content, isRead, isReceived, ...values }) => {
      const description = this.get(values.peer) ? null : this.describe(values.peer)
      if (!description) return []
      const knownReadDate = isRead ? values.date : undefined
      const knownReceiveDate = isRead || isReceived ? values.date : undefined
      const { unreadCount } = this.modules.messages.chats.state(values.peer)
      const line = lineOf(summaryFor(this.modules, values.peer, content))
      return makeDialog({ ...values, unreadCount, ...description, ...line, knownReadDate, knownReceiveDate })
    })
    this.list.addOrUpdateItems(dialogs)
    this.modules.search.onDialogsChanged(dialogs)
    this.tellEmpty()
  }

  onContentChanged(peer: Peer, rid: bigint, content: Content): void {
    if (this.get(peer)?.rid === rid) this.change(peer, lineOf(summaryFor(this.modules, peer, content)))
  }

  onUnread(peer: Peer, unreadCount: number): void {
    this.change(peer, { unreadCount, ...(unreadCount === 0 && { mentioned: false }) })
  }

  setMentioned(peer: Peer, mentioned: boolean): void {
    if (this.get(peer)?.mentioned !== mentioned) this.change(peer, { mentioned })
  }

  /** The other side has read, or only received, what is older. */
  raise(peer: Peer, date: number, isRead: boolean): void {
    const known = this.get(peer)
    if (!known) return
    const knownReceiveDate = raiseDate(known.knownReceiveDate, date)
    const knownReadDate = isRead ? raiseDate(known.knownReadDate, date) : known.knownReadDate
    if (knownReceiveDate !== known.knownReceiveDate || knownReadDate !== known.knownReadDate) {
      this.change(peer, { knownReadDate, knownReceiveDate })
    }
  }

  onUserChanged(user: User): void {
    this.refresh(userPeer(user.uid))
  }
  onGroupChanged(group: Group): void {
    this.refresh(groupPeer(group.gid))
  }

  private refresh(peer: Peer): void {
    const known = this.get(peer)
    const description = known && this.describe(peer)
    if (!known || !description) return
    const { dialogAvatar, ...plain } = description
    const next = changeDialog(known, description)
    const isSame = (Object.keys(plain) as (keyof typeof plain)[]).every((name) => known[name] === next[name])
    if (isSame && sameAvatar(known.dialogAvatar, dialogAvatar)) return
    this.list.addOrUpdateItem(next)
    if (known.parentId !== next.parentId) this.touchParent(known)
    this.modules.search.onDialogsChanged([next])
  }

  private change(peer: Peer, changes: Partial<DialogValues>): void {
    const known = this.get(peer)
    if (known) this.list.addOrUpdateItem(changeDialog(known, changes))
  }

  private store(dialog: Dialog, isNew: boolean): void {
    this.list.addOrUpdateItem(dialog)
    if (!isNew) return
    this.modules.search.onDialogsChanged([dialog])
    this.tellEmpty()
  }

  /** A child has left: its parent counts anew. */
  private touchParent(child: Dialog): void {
    const parent = parentOf(child, this.list.all)
    if (parent) this.list.addOrUpdateItem(parent)
  }

  /** Another chat is muted than before, so parents count others of their children. */
  countAnew(): void {
    const before = new Set(this.list.all.values())
    this.list.regroup()
    this.list.addOrUpdateItems([...this.list.all.values()].filter((dialog) => !before.has(dialog)))
  }

  tellEmpty(): void {
    const empty = this.list.isEmpty()
    if (empty === this.toldEmpty) return
    this.toldEmpty = empty
    this.modules.startup.milestone({ type: 'Empty', list: 'dialogs', empty })
  }

  private describe({ peerType, peerId }: Peer): PeerDescription | null {
    if (peerType === 'PRIVATE') {
      const user = this.modules.users.get(peerId)
      if (!user) return null
      const own = { groupType: 'OTHER', parentId: undefined, accessInParent: false, shortName: undefined } as const
      return { dialogTitle: displayName(user), dialogAvatar: user.avatar, bot: user.isBot, ...own }
    }
    const group = peerType === 'GROUP' ? this.modules.groups.get(peerId) : null
    if (!group) return null
    const { title, avatar, groupType, parentId, accessInParent = false, shortName } = group
    return { dialogTitle: title, dialogAvatar: avatar, bot: false, groupType, parentId, accessInParent, shortName }
  }
}

const lineOf = ({ contentType, text, relatedUid }: ContentSummary) => ({ messageType: contentType, text, relatedUid })
