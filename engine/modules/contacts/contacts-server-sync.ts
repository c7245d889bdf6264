/*
 * Holds the set of contact uids and compares it with the service by a hash, taking over the
 * service's list when the two differ. Local additions and removals change the set at once, store
 * it and start another comparison; a change that arrives during one makes its answer outdated and
 * leads to a further round. The shown list is derived from the set and the stored users, in a task
 * planned after the change, so the set may hold people whom the list leaves out. Each uid also has
 * a flag in the preferences and in its model, changed together with the set.
 */
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { sameAvatar } from '../../model/avatar'
import type { ContactItem } from '../../model/contacts'
import { displayName } from '../../model/user'
import { growingPause } from '../../runtime/actors/backoff'
import { logDebug, logError, logVerbose } from '../../runtime/log'
import type { JsListEngine } from '../../runtime/storage/list-engine'
import { GetContacts } from '../../schema'
import { BinaryInput, BinaryOutput } from '../../schema/binary'
import type { Modules } from '../container/modules'
import { DEFAULT_OPTIMIZATIONS as optimizations } from '../container/optimizations'
import type { PhoneLinks } from './phone-links'

const TAG = 'ContactsServerSync'
const STORED = 'contact_list'
/**
 * The bounds of the pause after a failed comparison: 15 seconds and ten minutes.
 */
const TRY_AGAIN_MS = 15_000
const LONGEST_MS = 600_000

/** Keeps the contact list as the service has it. */
export class ContactsServerSync {
  /**
   * Includes deleted users and those whose data isn't loaded. They have to stay, as the hash is
   * made from this set and must match the service's list.
   */
  private readonly uids: Set<number>
  private syncing = false
  /** The list changed while it was being compared. */
  private invalidated = false
  private savePlanned = false
  private failures = 0

  constructor(
    private readonly modules: Modules,
    private readonly list: JsListEngine<ContactItem>,
    private readonly links: PhoneLinks,
  ) {
    this.uids = readUids(modules.preferences.getBytes(STORED))
  }

  start(): void {
    // Tells from the stored list whether there is something to show, before the service has
    // answered.
    this.modules.startup.milestone({ type: 'Empty', list: 'contacts', empty: this.list.isEmpty() })
    void this.performSync()
  }

  onContactsAdded(uids: readonly number[]): void {
    for (const uid of uids) this.add(uid)
    this.changed()
    void this.performSync()
  }

  onContactsRemoved(uids: readonly number[]): void {
    for (const uid of uids) this.remove(uid)
    this.changed()
    void this.performSync()
  }

  onUserChanged(uid: number): void {
    // Names and pictures don't enter the hash, so a change of a contact leads to a new list but to
    // no request.
    if (!this.uids.has(uid)) return
    logVerbose('addOrUpdateTavruneContact', `uid:${uid}`)
    this.planSave()
  }

  private async performSync(): Promise<void> {
    // A call during a running comparison leaves just this mark and returns; the running one sees
    // it when it ends. Otherwise the mark is cleared for the new round.
    this.invalidated = this.syncing
    if (this.syncing) return
    this.syncing = true
    try {
      const contactsHash = hashOf(this.uids)
      const answer = await this.modules.api.request(GetContacts({ contactsHash, optimizations }))
      // The users must be stored before the result is taken over: add() looks them up for their
      // numbers, and the list shows nobody without a stored user.
      await this.modules.updates.storeUsersAndGroups(answer.users, [])
      await this.modules.updates.loadMissingPeers(answer.userPeers, [])
      if (answer.isNotChanged) logDebug(TAG, 'Sync: Not changed')
      // What was added or removed meanwhile isn't in this answer; the next one has it.
      else if (!this.invalidated) this.onSyncResult([...answer.users.map(({ id }) => id), ...answer.userPeers.map(({ uid }) => uid)])
      this.modules.startup.milestone({ type: 'Loaded', load: 'contacts' })
      this.failures = 0
    } catch (failure) {
      logError(TAG, failure)
      // The count passed is that of the failures before this one, so the first gives 0. A
      // successful round sets it back.
      this.modules.system.after(growingPause(TRY_AGAIN_MS, LONGEST_MS, this.failures++), () => void this.performSync())
    }
    // Must come before the next line: while it is true, performSync() would set the mark and
    // return without asking again.
    this.syncing = false
    if (this.invalidated) await this.performSync()
  }

  private onSyncResult(uids: readonly number[]): void {
    const current = new Set(uids)
    // Whoever the service no longer names is removed first; then add() takes in the rest and skips
    // the flags of those already there.
    for (const uid of [...this.uids]) if (!current.has(uid)) this.remove(uid)
    for (const uid of current) this.add(uid)
    this.changed()
  }

  private add(uid: number): void {
    const user = this.modules.users.get(uid)
    // Done for known contacts too, since their user data may have arrived after they were added.
    if (user) this.links.link(user)
    if (this.uids.has(uid)) return
    logVerbose('addOrUpdateTavruneContact', `uid:${uid}`)
    this.uids.add(uid)
    this.mark(uid, true)
  }

  private remove(uid: number): void {
    logVerbose('deleteTavruneContact', `uid:${uid}`)
    this.uids.delete(uid)
    const user = this.modules.users.get(uid)
    // Clears the person's numbers, so the import no longer finds this uid by them until the user
    // is linked again.
    if (user) this.links.unlink(user)
    this.mark(uid, false)
  }

  private mark(uid: number, isContact: boolean): void {
    this.modules.preferences.putBool(`contact_${uid}`, isContact)
    this.modules.users.findModel(uid)?.isContact.change(isContact)
  }

  private changed(): void {
    // The uids are stored right away, the visible list later. After a restart in between, the set
    // is still the new one.
    this.modules.preferences.putBytes(STORED, writeUids(this.uids))
    this.planSave()
  }

  /** Many contacts may change in one go; the list is ordered anew once. */
  private planSave(): void {
    if (this.savePlanned) return
    this.savePlanned = true
    this.modules.system.after(0, () => {
      // Cleared before the saving, so that a change made from then on plans another one.
      this.savePlanned = false
      this.saveContactList()
    })
  }

  private saveContactList(): void {
    // People without stored data and deleted accounts are left out of the list but stay in the
    // set.
    const users = [...this.uids].flatMap((uid) => this.modules.users.get(uid) ?? []).filter(({ isDeleted }) => !isDeleted)
    const rows = users.map((user) => ({ user, completeName: displayName(user) }))
    rows.sort((a, b) => this.modules.compareNames(a.completeName, b.completeName))
    const contacts = rows.map(
      ({ user, completeName }, index): ContactItem => ({
        uid: user.uid,
        order: -1 - index,
        avatar: user.avatar,
        name: user.localName ?? user.name,
        surname: user.localSurname ?? user.surname ?? '',
        completeName,
      }),
    )
    // A new picture of one person is no reason to write them all.
    const shown = new Set(users.map(({ uid }) => uid))
    // Rows of people no longer shown go first. The list's keys are converted to numbers, as the
    // set would not find a uid under another type.
    this.list.removeItems([...this.list.all.keys()].filter((uid) => !shown.has(Number(uid))))
    // The order is part of the comparison. A new first name moves all others down by one, so they
    // are all written; a new picture changes one row.
    this.list.addOrUpdateItems(contacts.filter((contact) => !sameContact(contact, this.list.getValue(contact.uid))))
    this.modules.search.onContactsChanged(rows.map(({ user }) => user.uid))
    this.modules.startup.milestone({ type: 'Empty', list: 'contacts', empty: this.list.isEmpty() })
  }
}

const sameContact = (one: ContactItem, other: ContactItem | null): boolean =>
  other !== null &&
  one.order === other.order &&
  one.name === other.name &&
  one.surname === other.surname &&
  one.completeName === other.completeName &&
  sameAvatar(one.avatar, other.avatar)

/** By this the service sees whether this client has the same list. */
export const hashOf = (uids: Iterable<number>): string => bytesToHex(sha256(utf8ToBytes([...uids].sort((a, b) => a - b).join(','))))

function writeUids(uids: ReadonlySet<number>): Uint8Array {
  // Four bytes for the count and four for each uid: three contacts take 16 bytes. readUids()
  // expects the count first.
  const output = new BinaryOutput(4 + uids.size * 4)
  output.writeInt32(uids.size)
  for (const uid of uids) output.writeInt32(uid)
  return output.toByteArray()
}

function readUids(bytes: Uint8Array | null): Set<number> {
  const uids = new Set<number>()
  if (!bytes) return uids
  try {
    const input = new BinaryInput(bytes)
    for (let left = input.readInt32(); left > 0; left--) uids.add(input.readInt32())
  } catch (failure) {
    logError(TAG, failure) // What was read before the damage stays.
  }
  return uids
}
