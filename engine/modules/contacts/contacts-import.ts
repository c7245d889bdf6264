/*
 * Reads the device's phone book through the platform, sends numbers that are new or renamed in
 * batches, and gives the accounts behind known numbers the name from the book. A map from number
 * to name hash, kept in key-value storage, decides what still has to be sent, so an unchanged book
 * leads to no import request. Nothing happens before start(); after it, checkSync() runs one pass
 * at a time: collect() fills the queue and send() empties it. Users in an answer are stored before
 * the renaming, which needs to find them by their number.
 */
import { logDebug, logError } from '../../runtime/log'
import type { JsKeyValueStorage } from '../../runtime/storage/key-value'
import { ImportContacts, PhoneToImport } from '../../schema'
import { decode, encode, i64, list, str, struct } from '../../schema/codec'
import * as updates from '../../schema/updates'
import type { Modules } from '../container/modules'
import { DEFAULT_OPTIMIZATIONS as optimizations } from '../container/optimizations'
import type { PhoneLinks } from './phone-links'

const TAG = 'ContactsImport'
const BATCH = 50

const PhoneBookState = struct('PhoneBookState', { texts: list(str(1)), phones: list(i64(2)), hashes: list(i64(3)) })

interface Entry {
  readonly phone: bigint
  readonly name: string
  readonly surname: string | undefined
}

/** Sends the device's phone book to the service, which answers with those who have an account; then keeps their names alike. */
export class ContactsImport {
  private readonly stored: JsKeyValueStorage
  /** The name under which each number was sent, as a hash. */
  private readonly sent: Map<bigint, bigint>
  /**
   * Keyed by number: a number met twice before it is sent goes out once, under the name met last.
   */
  private readonly queued = new Map<bigint, Entry>()
  private started = false
  private running = false

  constructor(
    private readonly modules: Modules,
    private readonly links: PhoneLinks,
  ) {
    this.stored = modules.provider.keyValue('book_import')
    this.sent = readState(this.stored.get(0))
  }

  start(): void {
    if (this.started) return
    this.started = true
    void this.checkSync()
  }

  async checkSync(): Promise<void> {
    if (!this.started || this.running) return
    this.running = true
    try {
      await this.collect()
      // Ends even when the service keeps failing, because send() takes its batch out of the queue
      // before asking. With 71 entries it sends 50, then 21.
      while (this.queued.size > 0) await this.send([...this.queued.values()].slice(0, BATCH))
    } catch (failure) {
      logError(TAG, failure)
    }
    this.running = false
    // Reported after a failure too, and on a platform without a phone book, where collect() finds
    // nothing.
    this.modules.startup.milestone({ type: 'Loaded', load: 'phoneBook' })
  }

  private async collect(): Promise<void> {
    for (const { name, surname, phones } of (await this.modules.platform.phoneBook?.()) ?? []) {
      for (const { number: phone } of phones) {
        const hash = this.sent.get(phone)
        // A number sent earlier may belong to a known user, so the name is compared at once,
        // without waiting for an import.
        if (hash !== undefined) this.rename(phone, name, surname)
        // An unknown number has no hash and so differs from every name; a changed name differs
        // from the stored hash. Both are queued.
        if (hash !== nameHash(name, surname)) this.queued.set(phone, { phone, name, surname })
      }
    }
  }

  private async send(batch: readonly Entry[]): Promise<void> {
    // A batch that fails isn't repeated in this run: the next reading of the phone book finds it again.
    for (const { phone } of batch) this.queued.delete(phone)
    try {
      const phones = batch.map(({ phone, name, surname }) => PhoneToImport({ phoneNumber: phone, name, surname }))
      const answer = await this.modules.api.request(ImportContacts({ phones, optimizations }))
      // Set once the answer is there. After a failed request the old hashes stay, and that is how
      // the next reading recognises these entries as unsent.
      for (const { phone, name, surname } of batch) this.sent.set(phone, nameHash(name, surname))
      this.stored.put(0, writeState(this.sent))
      await this.modules.updates.storeUsersAndGroups(answer.users, [])
      await this.modules.updates.loadMissingPeers(answer.userPeers, [])
      const uids = [...answer.users.map(({ id }) => id), ...answer.userPeers.map(({ uid }) => uid)]
      logDebug(TAG, `Import success with ${uids.length} new contacts`)
      if (uids.length > 0 && answer.seq !== undefined) {
        await this.modules.updates.applyLocalUpdate(answer.seq, answer.state, updates.ContactsAdded({ uids }))
      }
      // Comes after the users were stored, since the number leads to a uid through the links, and
      // the uid to a model.
      for (const { phone, name, surname } of batch) this.rename(phone, name, surname)
    } catch (failure) {
      logDebug(TAG, 'Import failure')
      logError(TAG, failure)
    }
  }

  /** Gives somebody the name from the phone book. */
  private rename(phone: bigint, name: string, surname: string | undefined): void {
    const uid = this.links.uidOf(phone)
    const model = uid === null || uid === this.modules.auth.myUid ? null : this.modules.users.findModel(uid)
    // Nobody known, the own user, or a name that is already right: no request is made. A missing
    // surname counts as an empty one, so the two don't set off an edit.
    if (!model || (model.name.get() === name && (model.surname.get() ?? '') === (surname ?? ''))) return
    this.modules.users.editName(model.uid, name, surname).catch((failure) => logError(TAG, failure))
  }
}

/** The same as it was stored by every earlier version. */
export function nameHash(...texts: (string | null | undefined)[]): bigint {
  // Each text that is there multiplies the hash by 37 and adds its own sum; null and undefined are
  // skipped. For 'a' alone: 37 * 17 + 97 = 726.
  let hash = 17n
  for (const text of texts) {
    if (text == null) continue
    let sum = 0
    // Math.imul and "| 0" keep the sum a signed 32-bit number, over UTF-16 units: 'ab' gives 31 *
    // 97 + 98 = 3105. Any other arithmetic would change the hashes of longer names, and the stored
    // ones would no longer match.
    for (let at = 0; at < text.length; at++) sum = (Math.imul(31, sum) + text.charCodeAt(at)) | 0
    hash = BigInt.asIntN(64, 37n * hash + BigInt(sum))
  }
  return hash
}

const writeState = (sent: ReadonlyMap<bigint, bigint>): Uint8Array =>
  encode(PhoneBookState, PhoneBookState({ phones: [...sent.keys()], hashes: [...sent.values()] }))

/**
 * Numbers and hashes are two lists paired by position. If their lengths differ, or the bytes can't
 * be decoded, the map starts empty and the whole phone book counts as unsent.
 */
function readState(bytes: Uint8Array | null): Map<bigint, bigint> {
  if (!bytes) return new Map()
  try {
    const { phones, hashes } = decode(PhoneBookState, bytes)
    return new Map(phones.length === hashes.length ? phones.map((phone, at) => [phone, hashes[at]!]) : [])
  } catch (failure) {
    logError(TAG, failure)
    return new Map()
  }
}
