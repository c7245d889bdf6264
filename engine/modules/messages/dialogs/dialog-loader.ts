import { contentFromApi } from '../../../model/content/factory'
import { peerFromApi, uniqueId } from '../../../model/peer'
import { growingPause } from '../../../runtime/actors/backoff'
import { unzipAnswer } from '../../../runtime/gzip'
import { asError, logWarning } from '../../../runtime/log'
import { type Dialog, DialogsCount, LoadDialogs } from '../../../schema'
import type { Of } from '../../../schema/codec'
import { ModuleActor } from '../../container/module-actor'
import { DEFAULT_OPTIMIZATIONS as optimizations } from '../../container/optimizations'
import { onDialogsLoaded } from '../applied/receipts'
import type { LoadedDialog } from './dialog-list'

const PAGE = 10
const RETRY_MS = 1000
const LONGEST_RETRY_MS = 60_000
/** So often the service is asked again for conversations that it counts and doesn't give. */
const TRIES = 3
const LOADED = 'dialogs_history_loaded_1'
const INITED = 'dialogs_history_inited_1'
/** Those that have come so far, while some are missing. */
const HELD = 'dialogs_history_held'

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

type Page = Of<typeof LoadDialogs.answer>

/** Loads the whole list of conversations once, after the first login. Later the updates keep it current. */
export class DialogHistoryActor extends ModuleActor<never> {
  /** Those that were loaded. Others may be in the list already, since somebody has written there: of them only that is known. */
  private known: ReadonlySet<bigint> = new Set<bigint>()
  private total = -1
  private failures = 0

  override onStart() {
    const { preferences, startup, notifications, messages } = this.modules
    this.known = new Set((preferences.getString(HELD) || null)?.split(',').map(BigInt))
    messages.dialogs.tellEmpty()
    if (preferences.getBool(LOADED, false)) return startup.milestone({ type: 'Loaded', load: 'dialogs' })
    notifications.hold()
    this.tell(0, 1)
    void this.load()
  }

  onReceive(): void {}

  /** A page that fails is asked for again: without its chats the program is of no use. */
  private async load(): Promise<void> {
    try {
      if (this.total < 0) {
        this.total = (await this.request(DialogsCount({}))).value
        if (this.total > 1) this.tell(this.known.size, this.total)
      }
      await this.loadPages()
    } catch (failure) {
      const ms = growingPause(RETRY_MS, LONGEST_RETRY_MS, this.failures++)
      logWarning('DialogsHistory', `A page of dialogs did not load, trying again in ${ms} ms: ${asError(failure).message}`)
      this.schedule(() => void this.load(), ms)
    }
  }

  /** The service is already asked for the next page while one is stored. */
  private async loadPages(): Promise<void> {
    const { preferences, startup } = this.modules
    let next = this.ask(this.known)
    for (;;) {
      const page = await next
      const held = new Set([...this.known, ...page.dialogs.map(({ peer }) => uniqueId(peerFromApi(peer)))])
      // A page that brings nothing new would come again for ever.
      const isLast = held.size === this.known.size || held.size === this.total
      if (isLast && held.size < this.total && this.failures < TRIES) throw new Error('The service leaves out conversations')
      if (!isLast) next = this.ask(held)
      await this.store(page)
      this.known = held
      this.failures = 0
      if (isLast) return this.finish()
      preferences.putString(HELD, [...held].join())
      preferences.putBool(LOADED, false)
      preferences.putBool(INITED, true)
      startup.milestone({ type: 'Loaded', load: 'dialogs' })
      this.tell(held.size, this.total)
    }
  }

  private ask(held: ReadonlySet<bigint>): Promise<Page> {
    const page = this.request(LoadDialogs({ minDate: -1, limit: PAGE, optimizations, skipUIds: [...held], zip: true })).then((answer) =>
      unzipAnswer(LoadDialogs.answer, answer),
    )
    // Nobody waits for it any more when the page before it can't be stored.
    page.catch(() => {})
    return page
  }

  private async store({ dialogs, users, groups, userPeers, groupPeers }: Page): Promise<void> {
    const { updates } = this.modules
    await this.turn(updates.storeUsersAndGroups(users, groups))
    await this.turn(updates.loadMissingPeers(userPeers, groupPeers))
    onDialogsLoaded(this.modules, dialogs.map(loadedDialog))
  }

  private finish(): void {
    const { preferences, startup, listeners, notifications, groups } = this.modules
    const wanted = [...groups.store.values()].filter(({ groupType }) => groupType === 'CHANNEL' || groupType === 'NETWORK')
    void groups.requestFullGroups(wanted.map(({ gid }) => gid))
    // Where there should be some and none came, the next start asks anew.
    preferences.putString(HELD, null)
    preferences.putBool(LOADED, this.known.size > 0 || this.total === 0)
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
