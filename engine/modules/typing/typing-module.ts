import type { Peer } from '../../model/peer'
import type { Cancellable } from '../../runtime/actors/system'
import { StopTyping, Typing } from '../../schema'
import { CoreModule } from '../container/core-module'
import { outPeer } from '../container/peers'
import type { Update } from '../container/update'
import { entry } from '../values/entry'
import { sameList, ValueModel } from '../values/value-model'

const NOTICE_EVERY_MS = 3000
const OWN_STOP_MS = 4000
const OTHERS_STOP_MS = 7000

/** Who is writing, here and there. */
export class TypingModule extends CoreModule {
  private lastNotice = Number.NEGATIVE_INFINITY
  private telling = new AbortController()
  private stop: Cancellable | null = null

  private readonly privates = new Map<number, ValueModel<boolean>>()
  private readonly groups = new Map<number, ValueModel<readonly number[]>>()
  /** By "gid_uid", gid 0 for private chats: when nothing more is heard, the person has stopped. */
  private readonly expiries = new Map<string, Cancellable>()

  /** Whether this person is writing to the own user. */
  privateTyping(uid: number): ValueModel<boolean> {
    return entry(this.privates, uid, () => new ValueModel(false))
  }
  /** The uids of those who are writing in the group. */
  groupTyping(gid: number): ValueModel<readonly number[]> {
    return entry(this.groups, gid, () => new ValueModel<readonly number[]>([], sameList()))
  }

  /** The own user is writing. Called at every key, told now and then. */
  onTyping(peer: Peer): void {
    const { clock } = this.modules.surroundings
    if (clock.steady() - this.lastNotice < NOTICE_EVERY_MS) return
    this.lastNotice = clock.steady()
    const out = outPeer(this.modules, peer)
    if (!out) return
    this.tellNow(Typing({ peer: out, typingType: 'TEXT' }))
    this.stop?.cancel()
    this.stop = this.modules.system.after(OWN_STOP_MS, () => this.tellNow(StopTyping({ peer: out, typingType: 'TEXT' })))
  }

  /** A message of the own user goes out; that says enough. */
  onMessageSent(): void {
    this.telling.abort()
    this.stop?.cancel()
    this.lastNotice = Number.NEGATIVE_INFINITY
  }

  /** Who has sent a message no longer writes it. */
  onMessageReceived({ peerType, peerId }: Peer, senderUid: number): void {
    this.setTyping(peerType === 'GROUP' ? peerId : 0, senderUid, false)
  }

  override applyWeakUpdate(update: Update): boolean {
    if (update.$ !== 'Typing' && update.$ !== 'TypingStop') return false
    const { peer, uid, typingType } = update
    const gid = peer.type === 'GROUP' ? peer.id : 0
    const isKnown = this.modules.users.get(uid) !== null && (gid === 0 || this.modules.groups.get(gid) !== null)
    const isHere = peer.type === 'PRIVATE' || peer.type === 'GROUP'
    if (isHere && isKnown && typingType === 'TEXT') this.setTyping(gid, uid, update.$ === 'Typing')
    return true
  }

  private setTyping(gid: number, uid: number, isTyping: boolean): void {
    const key = `${gid}_${uid}`
    this.expiries.get(key)?.cancel()
    if (isTyping)
      this.expiries.set(
        key,
        this.modules.system.after(OTHERS_STOP_MS, () => this.setTyping(gid, uid, false)),
      )
    // Nothing to take back from somebody who wasn't writing.
    else if (!this.expiries.delete(key)) return
    if (gid === 0) {
      this.privateTyping(uid).change(isTyping)
      return
    }
    const model = this.groupTyping(gid)
    const others = model.get().filter((other) => other !== uid)
    if (!isTyping) model.change(others)
    else if (others.length === model.get().length) model.change([...others, uid])
  }

  private tellNow(call: Parameters<TypingModule['tell']>[0]): void {
    this.telling.abort()
    this.telling = new AbortController()
    this.tell(call, this.telling.signal)
  }
}
