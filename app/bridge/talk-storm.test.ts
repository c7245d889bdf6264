/*
 * Plays random talk between three accounts on four simulated devices against a gateway in the same
 * process, then compares what the devices show with the gateway's own history. A `Storm` holds the
 * state of one run: its number generator, the places, the texts that must survive and the faults
 * found. It has to go through `begin`, `blow`, `check` and `end` in that order, because the places
 * exist only after `begin` and the comparison needs the calm that `blow` ends with. Differences
 * are collected, not thrown, so one run can report several. Two further tests play fixed sequences
 * around a broken and a slow line.
 */
import { expect, test, vi } from 'vitest'
import { unzipAnswer } from '../../engine/runtime/gzip'
import { GetDifference, LoadHistory, type MessageContainer, SendMessage, TextMessage } from '../../engine/schema'
import { type Gateway, startGateway } from '../../gateway'
import type { UiMessage } from '../messages/message'
import type { UiPeer } from '../peers/peer'
import { Device } from './test-device'
import { clock } from './test-world'

// Three people at four devices talk, over bad lines, in programs that end at any moment. When all is quiet, every device has to show what the
// service holds, and the same numbers. `STORMS=200` plays so many, `SEED=7` begins with this one, and `TRACE=1` tells what happens in them.

const [SARA, DANIEL, MARYAM] = ['09121111111', '09122222222', '09123333333'] as const
const HOUR = 3600_000

/**
 * The peer is a function of the device because a pair looks different from each side: Sara's
 * devices get Daniel, Daniel's gets Sara. 'work' and 'comments' have the same peer, and only
 * `parentId` tells them apart.
 */
interface Place {
  readonly name: 'pair' | 'group' | 'work' | 'comments'
  peer(device: Device): UiPeer
  /** The item under which it is said. */
  readonly parentId?: string
}

/**
 * Without a text, or with an empty one, the kind of the content stands in, so a trace has
 * something to print.
 */
const textOf = ({ content }: Pick<UiMessage, 'content'>): string => ('text' in content && content.text) || content.content
const isSent = ({ state }: UiMessage): boolean => state !== 'pending' && state !== 'error'
const ignore = () => {}

/** All about a message, so that a difference can be read. */
const lineOf = ({ reactions, ...message }: { reactions: (string | number)[][] } & Record<string, unknown>): string =>
  JSON.stringify({ ...message, reactions: reactions.map((one) => one.sort().join()).sort() })

class Storm {
  /**
   * The order counts: 0 and 1 are Sara's, 2 is Daniel's, 3 is Maryam's, and other methods use
   * these indexes. `check` appends the newly logged in devices, so that `end` stops them too.
   */
  readonly devices: Device[]
  /**
   * Empty until `begin`. `flood` takes index 1 as the group and `readComments` index 3 as the
   * comments. 'work' has to come before 'comments', since a search by peer key returns the first
   * match.
   */
  places: readonly Place[] = []
  readonly faults: string[] = []
  /**
   * Shared by `say` and `flood`, so no two texts are equal and `kept` can use them as keys.
   */
  private said = 0
  /** What nobody may lose, and where it was said. */
  private readonly kept = new Map<string, string>()
  /** Conversations of a device in which somebody has read up to a place far from the end: there only the service can count what is left. */
  private readonly guessed = new Set<string>()
  /** How far others had read came with the histories then. An empty battery right after that takes it along until they read on. */
  private wereReset = false
  /** Somebody has taken messages away from his own side alone. */
  private hasHidden = false

  constructor(
    private readonly gateway: Gateway,
    private chance: number,
  ) {
    this.devices = [new Device(gateway, 'phone', SARA), new Device(gateway, 'office', SARA)]
    this.devices.push(new Device(gateway, 'daniel', DANIEL), new Device(gateway, 'maryam', MARYAM))
  }

  /**
   * A linear congruential generator, which makes a seed repeat the same numbers. `Math.imul` keeps
   * the low 32 bits exact where a plain product would be rounded. The lowest 8 bits are dropped
   * because they repeat in short cycles. Seed 1 starts at 7919, becomes 626273788, and after the
   * shift 2446381; modulo 3 that is 1. An additional roll anywhere changes what follows for each
   * seed.
   */
  private roll(below: number): number {
    this.chance = (Math.imul(this.chance, 1103515245) + 12345) & 0x7fffffff
    return (this.chance >>> 8) % below
  }
  /**
   * Needs at least one element, as a remainder by zero is NaN. An element listed twice is drawn
   * twice as often.
   */
  private pick<T>(some: readonly T[]): T {
    return some[this.roll(some.length)]!
  }
  private trace(...what: unknown[]): void {
    if (process.env.TRACE) process.stdout.write(`${clock.now() % HOUR} ${what.join(' ')}\n`)
  }

  /**
   * The groups belong to Sara's phone, and the task is sent there too. The devices start one after
   * another, each logged in before the next begins.
   */
  async begin(): Promise<void> {
    for (const device of this.devices) await device.start()
    await clock.pass(3000)
    const [phone, , daniel, maryam] = this.devices as [Device, Device, Device, Device]
    const [sara, other] = [phone.api.getUid(), daniel.api.getUid()]
    const members = [other, maryam.api.getUid()]
    const group = await clock.wait(phone.do(() => phone.api.createGroup('Talk', null, members, 'group')))
    const work = await clock.wait(phone.do(() => phone.api.createGroup('Work', null, members, 'workgroup')))
    // The id is chosen before sending because it is also the `parentId` of the comments.
    const task = phone.api.createRandomId()
    const json = '{"dataType":"task","data":{"_title":"Stairs","_status":"OPEN"}}'
    phone.do(() => phone.api.sendJsonMessage(work, json, null, task, null, null, null))
    await clock.pass(3000)
    // By then each device has written its login to the disk.
    clock.sleep(60_000)
    // The pair enters the device by itself with `device.do`, so `peer` may also be called from
    // outside, as `check` does.
    this.places = [
      { name: 'pair', peer: (device) => device.do(() => device.api.getUserPeer(device.phone === SARA ? other : sara)) },
      { name: 'group', peer: () => group },
      { name: 'work', peer: () => work },
      { name: 'comments', peer: () => work, parentId: task },
    ]
  }

  /**
   * Maryam has no part in the pair; for her, its `peer` would give a chat with Sara that nobody
   * here follows.
   */
  private placesOf(device: Device): readonly Place[] {
    return this.places.filter(({ name }) => device.phone !== MARYAM || name !== 'pair')
  }

  async blow(steps: number): Promise<void> {
    // Drawn once per storm: trouble comes on average at every 4th, 15th or 30th step, so some
    // storms are rough and others nearly calm.
    const often = this.pick([4, 15, 30])
    for (let step = 0; step < steps; step++) {
      const device = this.pick(this.devices)
      if (device.isOn) device.do(() => this.act(device))
      if (this.roll(often) === 0) await this.trouble(this.pick(this.devices))
      // In about a third of the steps no time passes, so that acts of several devices fall into
      // the same moment. Occasionally a long pause comes instead.
      if (this.roll(3) > 0) await clock.pass(this.pick([0, 1, 20, 300, 1500]))
      else if (this.roll(20) === 0) await clock.pass(this.pick([10_000, 60_000]))
    }
    // An outage lasts up to an hour, so the sleep is as long as the longest one.
    if (this.devices.some(({ isOnline }) => !isOnline)) clock.sleep(HOUR)
    // The lines become quick and open again before the last two minutes, in which the devices
    // catch up. A deaf line needs nothing here: its cut comes within 5.2 seconds.
    for (const device of this.devices) Object.assign(device, { far: 5, isOnline: true })
    await clock.pass(120_000)
  }

  // ---- What people do

  private act(device: Device): void {
    const place = this.pick(this.placesOf(device))
    // One roll chooses the act, and `handle` goes on dividing the same number. If clearing isn't
    // possible, 65 and 66 fall through to it and count as an edit there.
    const chance = this.roll(100)
    if (chance < 35) this.say(device, place)
    else if (chance < 50) this.open(device, this.roll(4) === 0 ? null : place)
    else if (chance < 62) this.read(device)
    else if (chance < 65) this.readComments(device)
    else if (chance < 67 && place.name === 'pair' && !this.wereReset) {
      this.trace(device.name, 'clears the pair')
      // Set before the request goes out, because from now on a reset becomes a mere cut. As
      // clearing in turn stops after a reset, one storm never has a reset together with a cleared
      // pair.
      this.hasHidden = true
      device.api.clearChat(place.peer(device)).catch(ignore)
    } else this.handle(device, place, chance)
  }

  private say(device: Device, { name, peer, parentId }: Place, quote: object | null = null): void {
    const text = `#${++this.said}`
    this.trace(device.name, quote ? 'answers' : 'says', text, name)
    // Noted before sending, so a text counts as said even if the line breaks or the program ends
    // right after. From then on only a deletion for both sides takes it out.
    this.kept.set(text, name)
    device.api.sendTextMessage(peer(device), text, quote as never, parentId, null, parentId !== undefined, null)
  }

  private open(device: Device, place: Place | null): void {
    this.trace(device.name, 'opens', place?.name)
    // Null closes what is open. The peer has to be selected before the list is shown, as the list
    // belongs to the conversation selected.
    device.page.selectDialogPeer(place ? place.peer(device) : null)
    if (place) device.page.conversation.showList()
  }

  /** Something with one of the last messages in sight. */
  private handle(device: Device, to: Place, chance: number): void {
    const { page } = device
    const { conversation } = page
    const peer = conversation.target()?.peer
    const all = conversation.messages.getState().messages.filter(({ content }) => content.content === 'text')
    // In a list shorter than the roll, `at` gives undefined, and nothing happens this time.
    const any = all.at(-1 - this.roll(15))
    const own = all.filter((message) => message.isOut && message.state !== 'error').at(-1 - this.roll(8))
    if (!peer || !any) return
    // `at` is where the open list belongs, while `to` is the place rolled in `act` and matters
    // only for forwarding. For the work group this finds 'work', never 'comments'.
    const at = this.places.find((place) => place.peer(device).key === peer.key)!
    const trace = (what: string, message: UiMessage) => this.trace(device.name, what, textOf(message), at.name)
    // Without an own message the number falls through to a later branch: 70 then hides a message
    // in the pair and answers one in a group.
    if (chance < 74 && own) {
      trace('edits', own)
      // Each edit adds a star, so '#12' becomes '#12*' and then '#12**'. The stars are stripped
      // wherever a text is looked up in `kept`.
      const [before, words] = [textOf(own), `${textOf(own)}*`]
      page.request('editMessage', [peer, own.rid, words], { key: `edit ${own.rid}`, text: words, words, from: [before] }).catch(ignore)
    } else if (chance < 80 && own) {
      trace('deletes', own)
      // Taken out before the request, for otherwise a deletion that works would be reported as a
      // loss.
      this.kept.delete(textOf(own).replace(/\*+$/, ''))
      page.deleteMessage(peer, own.rid, true)
    } else if (chance < 83 && at.name === 'pair') {
      trace('hides', any)
      // `kept` stays as it is, because the other side still has the message and `check` doesn't
      // look for lost texts of the pair.
      this.hasHidden = true
      page.deleteMessage(peer, any.rid, false)
    } else if (chance < 89) this.say(device, at, { peer, rid: any.rid, sender: any.sender, content: any.content })
    else if (!isSent(any)) return
    else if (chance < 94) {
      // Reactions, forwards and pins need a message that is neither pending nor failed; answers,
      // one branch earlier, don't.
      trace('reacts to', any)
      conversation.react(any, this.pick(['👍', '❤'])).catch(ignore)
    } else if (chance < 98) {
      trace(`forwards to ${to.name}`, any)
      page.forwardMessage(to.peer(device), { message: any, peer })
    } else if (at.name !== 'pair' && device.phone === SARA) {
      // Left for 98 and 99, and only for Sara, who created both groups.
      trace('pins', any)
      page.request('pinMessage', [peer, JSON.stringify({ rid: any.rid })]).catch(ignore)
    }
  }

  /** As the list of messages does it for what is in view. */
  private read({ name, page, api }: Device): void {
    const { conversation } = page
    const peer = conversation.target()?.peer
    const state = conversation.messages.getState()
    // Mostly the newest message that is sent, but in one of three cases one up to nine places
    // before it, so that something stays unread.
    const newest = state.messages.filter(isSent).at(this.roll(3) === 0 ? -1 - this.roll(10) : -1)
    // Reading never goes back: a message at or before the date already read is left alone.
    if (!peer || !newest || !page.mayMarkRead(state) || newest.sortDate <= state.readByMeDate) return
    const unreadCount = page.unreadAfter(state, newest.sortDate)
    this.trace(name, 'reads up to', textOf(newest), 'with', unreadCount, 'left')
    // A list that doesn't reach the newest message can't count what follows it, so the counter
    // isn't checked later. Reading on at the real end lifts this. The key has to be built as in
    // `checkLine`.
    this.guessed[page.isNewest(state) ? 'delete' : 'add'](`${name} ${peer.key}`)
    // `sortDate` is a thousandth of the service's date. The rounding is needed because 1.005 *
    // 1000 gives 1004.9999999999999 and not 1005.
    api.readMessages(peer, String(Math.round(newest.sortDate * 1000)), unreadCount)
    conversation.setRead({ readByMeDate: newest.sortDate, unreadCount })
  }

  private async readComments(device: Device): Promise<void> {
    const { page } = device
    const { peer, parentId } = this.places[3]!
    // Comments come from the device's database and not from a list, so the thread needn't be open.
    // Own comments and those already seen are left out.
    const unseen = (await page.MessagesDB(peer(device).key).getThread(parentId!)).filter(({ isSeenByMe, isOut }) => !isSeenByMe && !isOut)
    const rids = unseen.map(({ rid }) => rid)
    this.trace(device.name, 'has seen', rids.length, 'comments')
    if (rids.length > 0) await page.markSeen(peer(device), rids)
  }

  // ---- What happens to them

  private async trouble(device: Device): Promise<void> {
    if (!device.isOn) return
    // Eleven entries: 'cut', 'deaf' and 'end' have two chances each, the others one.
    const kind = this.pick(['cut', 'cut', 'deaf', 'deaf', 'offline', 'end', 'end', 'battery', 'far', 'flood', 'reset'] as const)
    this.trace(device.name, 'has trouble:', kind)
    if (kind === 'cut') device.cut()
    else if (kind === 'far') device.far = this.pick([0, 10, 300, 1500])
    else if (kind === 'flood') this.flood(this.pick([10, 60, 250]))
    else if (kind === 'deaf') {
      device.isDeaf = true
      // Runs outside the device, so it fires even if the program has ended meanwhile, and then
      // cuts the line that is there at that time.
      clock.after(200 + this.roll(5000), () => device.cut())
    } else if (kind === 'offline') {
      // Has to come before the cut, for otherwise a program that reconnects at once would still
      // get a line.
      device.isOnline = false
      device.cut()
      clock.after(this.pick([5000, 60_000, HOUR]), () => Object.assign(device, { isOnline: true }))
    } else if (kind === 'reset' && this.hasHidden) {
      // What was sent right before its conversation was cleared would come back: the service only says once more that it has got it.
      device.cut()
    } else if (kind === 'reset') {
      // It was away for so long that everything is loaded anew.
      this.wereReset = true
      // The failure is laid ready before the cut, so that it meets the request for differences
      // after the next connection.
      this.gateway.failNext('SEQUENCE_EXPIRED', GetDifference.header)
      device.cut()
    } else {
      // What was written in this very moment isn't anywhere yet, and a second later also in the copy that outlives an empty battery.
      if (kind === 'battery') await clock.pass(1000)
      // Between 3 and 32 turns of the event loop, without any simulated time. Work of the
      // databases moves on meanwhile, so the crash hits it at varying points.
      for (let turns = 3 + this.roll(30); turns > 0; turns--) await new Promise((done) => setImmediate(done))
      // The program may have gone off during these turns, as it does when it resets itself.
      if (!device.isOn) return
      // Only the key-value storage falls back by these milliseconds; the databases keep what they
      // have. After a reset nothing is taken back, for the reason given at `wereReset`.
      device.crash(kind === 'battery' && !this.wereReset ? this.pick([1000, 5000, 60_000]) : 0)
      await device.start()
    }
  }

  /** Somebody writes a lot in a moment. */
  private flood(many: number): void {
    const isPair = this.roll(2) === 0
    // Writes through the account at the gateway and not through a device, so Daniel's or Maryam's
    // own device also has to learn of it from the service.
    const who = this.gateway.account(isPair ? DANIEL : MARYAM)
    const peer = isPair ? this.gateway.account(SARA).peer : who.group(this.places[1]!.peer(this.devices[0]!).id).peer
    for (let n = 0; n < many; n++) {
      // The counter gives both the id and the text, such as 57 and '#57'. The texts aren't put
      // into `kept`; the comparison of whole histories covers them.
      const rid = BigInt(++this.said)
      who.call(SendMessage({ peer, rid, message: TextMessage({ text: `#${rid}` }) }))
    }
  }

  // ---- What has to be so in the end

  /** What the service has for somebody, oldest first. */
  private history(phone: string, peer: UiPeer): readonly MessageContainer[] {
    const who = this.gateway.account(phone)
    const to = peer.type === 'group' ? who.group(peer.id).peer : this.gateway.account(phone === SARA ? DANIEL : SARA).peer
    const found: MessageContainer[] = []
    // Begins at the largest signed 64-bit number, later than any date, and goes back page by page.
    for (let date = 2n ** 63n - 1n; ; ) {
      const request = LoadHistory({ peer: to, date, loadMode: 'BACKWARD', limit: 200, loadChildren: true })
      const { history, hasMore } = unzipAnswer(LoadHistory.answer, who.call(request))
      found.push(...history)
      if (!hasMore) break
      // The oldest date so far is where the next page starts. A page with `hasMore` must not be
      // empty, as the minimum of nothing is Infinity, which `BigInt` refuses.
      date = BigInt(Math.min(...history.map((message) => message.date)))
    }
    // Empty messages are dropped, so a device that still shows one differs from what is wanted.
    return found.filter(({ message }) => message.$ !== 'EmptyMessage').sort((a, b) => a.date - b.date)
  }

  /** A line for each message that says all about it. */
  private held(device: Device, { name, parentId }: Place, history: readonly MessageContainer[]): string[] {
    // Comments are those under the one item. The work group shows everything, comments included,
    // while the pair and the group show only what has no parent.
    const isHere = (message: MessageContainer) =>
      parentId ? String(message.parentId) === parentId : name === 'work' || message.parentId === undefined
    return history.filter(isHere).map(({ rid, date, message, senderUid, reactions, quotedMessage, state, modifyDate, seenByMeAt }) => {
      // The lines are compared as JSON text, so the fields here must have the same names and the
      // same order as in `shown`.
      const isOut = senderUid === device.api.getUid()
      const { quotedMessageContent: quoted } = quotedMessage ?? {}
      return lineOf({
        ...{ rid: String(rid), date, text: message.$ === 'TextMessage' ? message.text : '', isEdited: modifyDate !== undefined },
        reactions: reactions.map(({ code, users }) => [code, ...users]),
        quote: quoted?.$ === 'TextMessage' ? quoted.text : '',
        state: isOut && !this.isUntold(name) ? (state ?? '').toLowerCase() : '',
        isUnseen: parentId !== undefined && !isOut && seenByMeAt === undefined,
      })
    })
  }

  private shown(device: Device, { name, peer, parentId }: Place, messages: readonly UiMessage[]): string[] {
    const { api, page } = device
    // Whether an own message counts as delivered or read depends on how far the other side has
    // come, and that is kept with the conversation, not with the message.
    const { receiveDate, readDate } = device.do(() => api.getConversation(peer(device)))
    return messages.map((message) => {
      const { rid, sortDate, content, isOut, isSeenByMe, updateDate, reactions, quote } = message
      return lineOf({
        ...{ rid, date: Math.round(sortDate * 1000), text: content.content === 'text' ? content.text : '', isEdited: updateDate !== null },
        reactions: reactions.map(({ reaction, uids }) => [reaction, ...uids]),
        quote: quote?.content?.content === 'text' ? quote.content.text : '',
        state: isOut && !this.isUntold(name) ? page.getDisplayState(message, api.getUid(), receiveDate, readDate) : '',
        isUnseen: parentId !== undefined && !isOut && !isSeenByMe,
      })
    })
  }

  /** Nobody is told that the other side has read what it had taken away from itself before. */
  private isUntold(name: Place['name']): boolean {
    return name === 'pair' && this.hasHidden
  }

  /** Notes what is wrong, and not what is right. */
  private compare(what: string, is: readonly unknown[], wanted: readonly unknown[]): void {
    // Strings stay as they are and other values become JSON, so lines of messages and whole
    // objects go the same way.
    const [shown, held] = [is, wanted].map((lines) => lines.map((line) => (typeof line === 'string' ? line : JSON.stringify(line))))
    const wrong = shown!.filter((line) => !held!.includes(line)).map((line) => `  shows ${line}`)
    const missing = held!.filter((line) => !shown!.includes(line)).map((line) => `  lacks ${line}`)
    // Order and repetition count here but not in the two lists above. If [a, b] is shown where [b,
    // a] is wanted, the fault has only its heading.
    if (String(shown) !== String(held)) this.faults.push([what, ...wrong.slice(0, 5), ...missing.slice(0, 5)].join('\n'))
  }

  async check(): Promise<void> {
    // Comes first, because the later checks select other conversations and load more, which would
    // replace the lists that had been open throughout.
    for (const device of this.devices) await this.checkOpen(device)
    const fresh = new Map<string, Device>()
    // Copied before the new devices join, since those serve only as a measure and aren't checked
    // themselves.
    const devices = [...this.devices]
    for (const phone of [SARA, DANIEL, MARYAM]) {
      const device = new Device(this.gateway, `new ${phone}`, phone)
      fresh.set(phone, device)
      this.devices.push(await device.start())
    }
    await clock.pass(5000)
    for (const device of devices) {
      for (const place of this.placesOf(device)) {
        // The comments have no line of their own in the list of conversations; they belong to that
        // of the work group.
        if (!place.parentId) this.checkLine(device, fresh.get(device.phone)!, place)
        await this.checkAll(device, place)
      }
    }
    const all = [DANIEL, SARA].flatMap((phone) =>
      this.places.flatMap(({ peer }) => this.history(phone, peer(this.devices[phone === SARA ? 0 : 2]!))),
    )
    // Without the stars of later edits a text is again the one noted in `kept`.
    const texts = new Set(all.map(({ message }) => (message.$ === 'TextMessage' ? message.text.replace(/\*+$/, '') : '')))
    // Both may have cleared the pair.
    this.compare(
      'lost',
      [...this.kept].filter(([text, name]) => name !== 'pair' && !texts.has(text)),
      [],
    )
  }

  end(): void {
    for (const device of this.devices) if (device.isOn) device.crash()
  }

  /** The list that was before somebody's eyes all the time. */
  private async checkOpen(device: Device): Promise<void> {
    const { page } = device
    const state = page.conversation.messages.getState()
    const peer = page.conversation.target()?.peer
    const place = this.places.find((one) => one.peer(device).key === peer?.key)
    if (!place || !peer) return
    // A list may hold only a section of the history, and is measured against just that. With
    // messages from 2000 to 5000 and more to come, one at 6000 isn't missed. Where the list claims
    // to have reached an end, that side is open, and a gap there is a fault.
    const from = page.isBeginning(state) ? 0 : Math.round(state.messages[0]!.sortDate * 1000)
    const to = page.isNewest(state) ? Number.POSITIVE_INFINITY : Math.round(state.messages.at(-1)!.sortDate * 1000)
    const history = this.history(device.phone, peer).filter(({ date }) => from <= date && date <= to)
    this.compare(`${device.name}, open ${place.name}`, this.shown(device, place, state.messages), this.held(device, place, history))
    device.do(() => page.selectDialogPeer(null))
  }

  /** The list of conversations, beside that of a device on which the person has just logged in. */
  private checkLine(device: Device, fresh: Device, { name, peer }: Place): void {
    const { key } = peer(device)
    const isGuessed = this.guessed.has(`${device.name} ${key}`)
    const line = (of: Device) =>
      of.do(() => {
        const { counter, text, fullDate, state } = of.page.getConversation(key)!
        const pin = of.api.getRawJsonPinnedMessage(peer(of))
        // A value that can't be compared becomes `true` on both sides and so never differs. The
        // date counts only if there is a text.
        return { counter: isGuessed || counter, text, date: text && fullDate, state: this.isUntold(name) || state, pin }
      })
    this.compare(`${device.name}, line of ${name}`, [line(device)], [line(fresh)])
    // The counter is also held against the history itself, as both devices could agree on a wrong
    // number. For the work group comments count too.
    const read = Math.round(device.do(() => device.api.getConversation(peer(device))).readByMeDate * 1000)
    const unread = this.history(device.phone, peer(device)).filter(
      ({ senderUid, date }) => senderUid !== device.api.getUid() && date > read,
    )
    if (!isGuessed) this.compare(`${device.name}, unread in ${name}`, [device.page.getConversation(key)?.counter], [unread.length])
  }

  private async checkAll(device: Device, place: Place): Promise<void> {
    const { page } = device
    const { name, parentId } = place
    const peer = place.peer(device)
    const chat = device.do(() => {
      if (parentId) return page.openThread({ peer, parentId })
      page.selectDialogPeer(peer)
      page.conversation.showList()
      return page.conversation
    })
    // The first page has to be there before the ends are asked for. Then it loads in both
    // directions, since a list needn't open at its end.
    await clock.pass(5000)
    for (const [way, isAtEnd] of [
      ['older', page.isBeginning],
      ['newer', page.isNewest],
    ] as const)
      for (let pages = 0; pages < 300 && !isAtEnd(chat.messages.getState()); pages++) {
        // After 300 pages one way it gives up, so a list that never reports its end shows up as a
        // difference instead of running on.
        device.do(() => chat.loadMore(way))
        await clock.pass(1000)
      }
    const { messages } = chat.messages.getState()
    const held = this.held(device, place, this.history(device.phone, peer))
    this.compare(`${device.name}, ${name}`, this.shown(device, place, messages), held)
    // Closed again, so that the next place starts without an open list.
    device.do(() => (parentId ? chat.close() : page.selectDialogPeer(null)))
  }
}

test('whatever happens to people who talk, their devices come to show the same: what the service holds, and what is unread', async () => {
  for (const level of ['debug', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(ignore)
  const { STORMS = 1, SEED = 1 } = process.env
  const failed: string[] = []
  // Both come as text from the environment: `SEED=7` with `STORMS=3` plays 7, 8 and 9. Each storm
  // has a gateway of its own and leaves nothing to the next.
  for (let seed = Number(SEED); seed < Number(SEED) + Number(STORMS); seed++) {
    const gateway = await startGateway({ clock, seed: 'small' })
    const storm = new Storm(gateway, seed * 7919)
    await storm.begin()
    await storm.blow(150)
    await storm.check()
    storm.end()
    await gateway.close()
    const faults = [`Storm ${seed}: ${storm.faults.length} faults`, ...storm.faults].join('\n')
    // Kept until the end, so a storm with faults doesn't stop those after it.
    if (storm.faults.length > 0) failed.push(faults)
    if (process.env.STORMS) process.stdout.write(`${faults}\n`)
  }
  // In lines, to be read.
  expect(failed.join('\n')).toBe('')
}, 3600_000)

test('a group that carries work, opened as the line breaks, is whole soon after there is one again', async () => {
  const gateway = await startGateway({ clock, seed: 'small' })
  const sara = await new Device(gateway, 'phone', SARA).start()
  await clock.pass(3000)
  const group = await clock.wait(sara.do(() => sara.api.createGroup('Work', null, [], 'workgroup')))
  sara.do(() => sara.api.sendTextMessage(group, 'before'))
  await clock.pass(3000)
  const office = await new Device(gateway, 'office', SARA).start()
  await clock.pass(3000)
  // Offline before the cut, so that no new line can open, and the group is selected only when
  // there is none.
  office.isOnline = false
  office.cut()
  office.do(() => office.page.selectDialogPeer(group))
  office.do(() => office.page.conversation.showList())
  await clock.pass(60_000)
  const texts = () => office.page.conversation.messages.getState().messages.map(textOf)
  // Makes sure that the text wasn't on the device already, for otherwise the last expectation
  // would prove nothing.
  expect(texts()).toEqual([])
  office.isOnline = true
  // Nobody tells the program that the line is back; its next attempt merely succeeds. The time has
  // to cover the wait for that attempt and the loading after it.
  await clock.pass(70_000)
  expect(texts()).toContain('before')
  for (const device of [sara, office]) device.crash()
  await gateway.close()
})

test('a chat that is cleared on another device while it opens here says that nothing is left', async () => {
  const gateway = await startGateway({ clock, seed: 'small' })
  const phone = await new Device(gateway, 'phone', SARA).start()
  const office = await new Device(gateway, 'office', SARA).start()
  const daniel = gateway.account(DANIEL)
  for (let rid = 1n; rid <= 30n; rid++)
    daniel.call(SendMessage({ peer: gateway.account(SARA).peer, rid, message: TextMessage({ text: `${rid}` }) }))
  await clock.pass(3000)
  const peer = phone.do(() => phone.api.getUserPeer(daniel.id))
  // Each way now takes a second for the office but 10 milliseconds for the phone, so the clearing
  // reaches the service before what the office asks for on opening.
  office.far = 1000
  office.do(() => office.page.selectDialogPeer(peer))
  await clock.wait(phone.do(() => phone.api.clearChat(peer)))
  await clock.pass(30_000)
  // An empty list alone wouldn't do, as it could still be loading; the page itself has to call it
  // blank.
  expect(office.page.isBlank(office.page.conversation.messages.getState())).toBe(true)
  for (const device of [phone, office]) device.crash()
  await gateway.close()
})
