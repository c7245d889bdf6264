import { type Peer, peerText, samePeer } from '../../model/peer'
import { asError, logDebug, logWarning } from '../../runtime/log'
import { CoreModule } from '../container/core-module'
import type { Update } from '../container/update'
import { Call, type CallEvents } from './call'
import type { CallVM } from './call-vm'
import { pageMedia } from './media'

const TAG = 'CallManagerActor'

/** Shows and sounds what becomes of the call at hand. */
export interface CallProvider {
  /** A call of either direction is at hand; an incoming one rings. */
  onCallStarted(callId: bigint): void
  onCallEnded(callId: bigint): void
  /** What the caller hears until somebody answers. */
  startRingback(): void
  stopRingback(): void
  stopRingtone(): void
}

/** Voice and video calls. Several may come in; one at a time is at hand. */
export class CallsModule extends CoreModule implements CallEvents {
  private readonly vms = new Map<bigint, CallVM>()
  private readonly calls = new Map<bigint, Call>()
  /** How often the service has rung for a call. */
  private readonly attempts = new Map<bigint, number>()
  /** Calls made or answered on this device. */
  private readonly answered = new Set<bigint>()
  private active: Call | null = null
  /** On its way out, or about to be answered. Nobody else rings meanwhile. */
  private placed: Call | null = null
  private isRingingBack = false

  /** What is known of a call, also when it is over. */
  getCall(callId: bigint): CallVM | null {
    return this.vms.get(callId) ?? null
  }

  /**
   * Comes to the call's id when the others' devices ring. Ends the call at hand, but for one that rings from there: that is answered.
   */
  async doCall(peer: Peer, withVideo = false): Promise<bigint> {
    logDebug(TAG, `doCall (${peerText(peer)})`)
    if (!this.modules.configuration.callsEnabled) throw new Error('Calls are switched off')
    const theirs = this.ringingFrom(peer)
    if (theirs) return this.take(theirs)
    const call = this.newCall()
    const before = this.placed
    this.placed = call
    this.active?.end()
    before?.end()
    try {
      await call.place(peer, withVideo)
    } catch (failure) {
      call.end()
      throw failure
    } finally {
      if (this.placed === call) this.placed = null
      // Where this one has failed.
      if (call.isOver) this.showNext()
    }
    const crossing = this.ringingFrom(peer)
    if (crossing && this.givesWayTo(crossing)) {
      call.end()
      return this.take(crossing)
    }
    this.answered.add(call.id)
    this.calls.set(call.id, call)
    this.show(call)
    // A quick answer may be here already.
    if (call.vm?.state.get() === 'RINGING') {
      this.isRingingBack = true
      this.modules.platform.calls?.startRingback()
    }
    return call.id
  }

  answerCall(callId: bigint): void {
    logDebug(TAG, `doAnswerCall (${callId})`)
    if (this.answered.has(callId)) return
    this.answered.add(callId)
    this.calls.get(callId)?.answer()
    if (this.active?.id === callId) this.modules.platform.calls?.stopRingtone()
  }

  /** Hangs up, or turns down a call that wasn't answered. */
  endCall(callId: bigint): void {
    logDebug(TAG, `doEndCall (${callId})`)
    const call = this.calls.get(callId)
    if (this.answered.has(callId)) call?.end()
    else call?.decline()
  }

  /** The page goes: whoever is in a call with it would wait for the service to miss it. */
  endAll(): void {
    this.placed?.end()
    for (const call of [...this.calls.values()]) call.end()
  }

  muteCall(callId: bigint): void {
    this.calls.get(callId)?.setAudioEnabled(false)
  }
  unmuteCall(callId: bigint): void {
    this.calls.get(callId)?.setAudioEnabled(true)
  }

  /** Fails when there is no camera, or none that may be used. */
  async setVideoEnabled(callId: bigint, isEnabled: boolean): Promise<void> {
    await this.calls.get(callId)?.setVideoEnabled(isEnabled)
  }

  override applyWeakUpdate(update: Update): boolean {
    if (update.$ !== 'IncomingCall' && update.$ !== 'CallHandled') return false
    if (!this.modules.configuration.callsEnabled) return true
    if (update.$ === 'IncomingCall') void this.onIncomingCall(update.callId, update.attemptIndex ?? 0)
    // Another device of this user took it, or there is nothing left to answer.
    else if (!this.answered.has(update.callId)) this.calls.get(update.callId)?.end()
    return true
  }

  onConnected(call: Call): void {
    logDebug(TAG, `onCallAnswered (${call.id})`)
    if (this.active !== call) return
    this.stopRingback()
    this.modules.platform.calls?.stopRingtone()
  }

  onEnded(call: Call): void {
    logDebug(TAG, `onCallEnded (${call.id})`)
    this.calls.delete(call.id)
    if (this.active !== call) return
    this.active = null
    this.modules.platform.calls?.onCallEnded(call.id)
    this.stopRingback()
    this.showNext()
  }

  private async onIncomingCall(callId: bigint, attempt: number): Promise<void> {
    logDebug(TAG, `onIncomingCall (${callId})`)
    if (this.calls.has(callId) || (this.attempts.get(callId) ?? -1) >= attempt) return
    this.attempts.set(callId, attempt)
    const call = this.newCall()
    this.calls.set(callId, call)
    try {
      await call.ring(callId)
      if (call.isOver) return
      if (call.vm) this.vms.set(callId, call.vm)
      // Two who call each other at once.
      if (this.active && this.givesWayTo(call)) this.take(call)
      else this.showNext()
    } catch (failure) {
      logWarning(TAG, `The call #${callId} cannot be answered: ${asError(failure).message}`)
      call.end()
    }
  }

  private isRinging(call: Call): boolean {
    return call.vm?.state.get() === 'RINGING' && !this.answered.has(call.id)
  }

  private ringingFrom(peer: Peer): Call | undefined {
    return [...this.calls.values()].find((call) => this.isRinging(call) && samePeer(call.vm!.peer, peer))
  }

  /** Of two calls that cross, that of the lower uid stays: both sides know this without a word. */
  private givesWayTo({ vm }: Call): boolean {
    const own = this.active?.vm
    if (vm?.peer.peerType !== 'PRIVATE' || this.modules.auth.myUid < vm.peer.peerId) return false
    return !own || (own.isOutgoing && own.state.get() === 'RINGING' && samePeer(own.peer, vm.peer))
  }

  /** Answers a call in place of the one at hand. */
  private take(call: Call): bigint {
    this.placed = call
    if (this.active !== call) this.active?.end()
    this.placed = null
    if (this.active !== call) this.show(call)
    this.answerCall(call.id)
    return call.id
  }

  /** Whoever has called meanwhile rings now. */
  private showNext(): void {
    const next = !this.active && !this.placed && [...this.calls.values()].find((call) => this.isRinging(call))
    if (next) this.show(next)
  }

  private newCall(): Call {
    return new Call(this.modules, this.modules.platform.media ?? pageMedia(), this)
  }

  private show(call: Call): void {
    this.active = call
    if (call.vm) this.vms.set(call.id, call.vm)
    this.modules.platform.calls?.onCallStarted(call.id)
  }

  private stopRingback(): void {
    if (this.isRingingBack) this.modules.platform.calls?.stopRingback()
    this.isRingingBack = false
  }
}
