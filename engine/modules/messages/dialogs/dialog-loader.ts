import { contentFromApi } from '../../../model/content/factory'
import { peerFromApi, uniqueId } from '../../../model/peer'
import { growingPause } from '../../../runtime/actors/backoff'
import { unzipAnswer } from '../../../runtime/gzip'
import { asError, logWarning } from '../../../runtime/log'
import { type Dialog, DialogsCount, LoadDialogs } from '../../../schema'
import { ModuleActor } from '../../container/module-actor'
import { DEFAULT_OPTIMIZATIONS as optimizations } from '../../container/optimizations'
import { onDialogsLoaded } from '../applied/receipts'
import type { LoadedDialog } from './dialog-list'

const PAGE = 10
const RETRY_MS = 1000
const LONGEST_RETRY_MS = 60_000
const LOADED = 'dialogs_history_loaded_1'
const INITED = 'dialogs_history_inited_1'

export const loadedDialog = (dialog: Dialog): LoadedDialog => ({
  peer: peerFromApi(dialog.peer),
  unreadCount: dialog.unreadCount,
  sortDate: dialog.sortDate,
  rid: dialog.rid,
  date: dialog.date,
  senderId: dialog.senderUid,
  content: contentFromApi(dialog.message),
  isRead: dialog.state === 'READ',
  isReceived: dialog.state === 'RECEIVED',
  firstUnreadDate: dialog.firstUnreadDate,
  lastReadAt: dialog.lastReadAt,
})

/** Loads the whole list of conversations once, after the first login. Later the updates keep it current. */
export class DialogHistoryActor extends ModuleActor<never> {
  private known = new Set<bigint>()
  private total = -1
  private failures = 0

  override onStart() {
    const { preferences, startup, notifications, messages } = this.modules
    this.known = new Set(messages.dialogs.list.all.keys())
    messages.dialogs.tellEmpty()
    if (preferences.getBool(LOADED, false)) return startup.milestone({ type: 'Loaded', load: 'dialogs' })
    notifications.hold()
    this.tell(0, 1)
    void this.load()
  }

  onReceive(): void {}

  /** A page that fails is asked for again: without its chats the program is of no use. */
  private async load(): Promise<void> {
    for (;;) {
      try {
        if (this.total < 0) {
          this.total = (await this.request(DialogsCount({}))).value
          if (this.total > 1) this.tell(this.known.size, this.total)
        }
        if (await this.loadPage()) return
        this.failures = 0
      } catch (failure) {
        const ms = growingPause(RETRY_MS, LONGEST_RETRY_MS, this.failures++)
        logWarning('DialogsHistory', `A page of dialogs did not load, trying again in ${ms} ms: ${asError(failure).message}`)
        return void this.schedule(() => void this.load(), ms)
      }
    }
  }

  /** Says whether that was all. */
  private async loadPage(): Promise<boolean> {
    const { preferences, startup, updates } = this.modules
    const answer = await this.request(LoadDialogs({ minDate: -1, limit: PAGE, optimizations, skipUIds: [...this.known], zip: true }))
    const { dialogs, users, groups, userPeers, groupPeers } = unzipAnswer(LoadDialogs.answer, answer)
    await this.turn(updates.storeUsersAndGroups(users, groups))
    await this.turn(updates.loadMissingPeers(userPeers, groupPeers))
    const loaded = dialogs.map(loadedDialog)
    const before = this.known.size
    for (const { peer } of loaded) this.known.add(uniqueId(peer))
    onDialogsLoaded(this.modules, loaded)
    // A page that brings nothing new would come again for ever.
    if (this.known.size === before || this.known.size === this.total) {
      this.finish()
      return true
    }
    preferences.putBool(LOADED, false)
    preferences.putBool(INITED, true)
    startup.milestone({ type: 'Loaded', load: 'dialogs' })
    this.tell(this.known.size, this.total)
    return false
  }

  private finish(): void {
    const { preferences, startup, listeners, notifications, groups } = this.modules
    const wanted = [...groups.store.values()].filter(({ groupType }) => groupType === 'CHANNEL' || groupType === 'NETWORK')
    void groups.requestFullGroups(wanted.map(({ gid }) => gid))
    preferences.putBool(LOADED, true)
    preferences.putBool(INITED, true)
    startup.milestone({ type: 'Loaded', load: 'dialogs' })
    this.tell(this.total, this.total)
    listeners.notifyEvent(null, { kind: 'dialogsloadcomplete' })
    notifications.release()
  }

  private tell(value: number, maximum: number): void {
    this.modules.listeners.notifyEvent(null, { kind: 'dialogsloadprogress', value, maximum })
  }
}
