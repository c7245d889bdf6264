/*
 * Joins the stored contact list, the comparison with the service and the phone book import, and
 * offers the requests that add, remove, rename and find people. Adding and removing ask the
 * service first and then apply a local update; updates of those two kinds reach the sync through
 * applyUpdate(), which changes the set of uids and plans a new list. The import and the sync share
 * one PhoneLinks, which a listener on the user store keeps filled. run() starts the sync, while
 * the import waits for startImport().
 */
import { type ContactItem, decodeContactItem, encodeContactItem } from '../../model/contacts'
import type { User } from '../../model/user'
import { logVerbose } from '../../runtime/log'
import type { JsListEngine } from '../../runtime/storage/list-engine'
import * as api from '../../schema'
import * as updates from '../../schema/updates'
import { CoreModule } from '../container/core-module'
import type { Modules } from '../container/modules'
import { DEFAULT_OPTIMIZATIONS as optimizations } from '../container/optimizations'
import { known } from '../container/peers'
import type { Update } from '../container/update'
import { ContactsImport } from './contacts-import'
import { ContactsServerSync } from './contacts-server-sync'
import { PhoneLinks } from './phone-links'

/** The people whom the own user keeps. */
export class ContactsModule extends CoreModule {
  /** In the order in which they are shown. */
  readonly list: JsListEngine<ContactItem>
  private readonly links: PhoneLinks
  private readonly sync: ContactsServerSync
  private readonly phoneBook: ContactsImport

  constructor(modules: Modules) {
    super(modules)
    this.list = modules.provider.listEngine('contacts', {
      id: (contact) => contact.uid,
      // The sync hands out -1, -2, -3 and so on, so the first name has the highest order.
      sort: (contact) => contact.order,
      encode: encodeContactItem,
      decode: decodeContactItem,
    })
    this.links = new PhoneLinks(modules.preferences)
    this.sync = new ContactsServerSync(modules, this.list, this.links)
    this.phoneBook = new ContactsImport(modules, this.links)
    // Links the numbers of users as the store reports them, whether or not they are contacts. The
    // import relies on this to get from a number in the phone book to a uid.
    modules.users.store.addListener((users) => {
      for (const user of users) this.links.link(user)
    })
  }

  override run(): void {
    const uids = [...this.list.all.values()].map(({ uid }) => uid)
    for (const uid of uids) logVerbose('addOrUpdateTavruneContact', `uid:${uid}`)
    // The stored list may name people whose user data isn't here; without it they would drop out
    // when the list is built again.
    if (uids.length > 0) void this.modules.users.loadMissingUsers(uids)
    this.sync.start()
  }

  isContact(uid: number): boolean {
    // Reads the flag that the sync writes for each uid it adds or removes, so the answer is there
    // before the service has been asked. A uid without a flag is no contact.
    return this.modules.preferences.getBool(`contact_${uid}`, false)
  }

  async addContact(uid: number, phoneNumber?: bigint): Promise<void> {
    const { accessHash } = known(this.modules.users.get(uid))
    const { seq, state } = await this.request(api.AddContact({ uid, accessHash, phoneNumber }))
    // Applied after the service has agreed: if the request fails, the local list stays as it was.
    await this.modules.updates.applyLocalUpdate(seq, state, updates.ContactsAdded({ uids: [uid] }))
  }

  async removeContact(uid: number): Promise<void> {
    const { accessHash } = known(this.modules.users.get(uid))
    const { seq, state } = await this.request(api.RemoveContact({ uid, accessHash }))
    await this.modules.updates.applyLocalUpdate(seq, state, updates.ContactsRemoved({ uids: [uid] }))
  }

  /** Giving somebody a name makes that person a contact. */
  async editContactName(uid: number, name: string, surname?: string): Promise<void> {
    await this.modules.users.editName(uid, name, surname)
    // Runs once the name is accepted. Somebody who is a contact already isn't added twice, but the
    // list is still planned anew and compared with the service.
    this.sync.onContactsAdded([uid])
  }

  async findUsers(request: string): Promise<User[]> {
    const { users, userPeers } = await this.request(api.SearchContacts({ request, optimizations }))
    await this.modules.updates.storeUsersAndGroups(users, [])
    await this.modules.updates.loadMissingPeers(userPeers, [])
    // The same person may come both as a full user and as a mere reference; the set keeps one of
    // them.
    const uids = new Set([...users.map(({ id }) => id), ...userPeers.map(({ uid }) => uid)])
    // Whoever still has no stored user after the loading is left out of the result.
    return [...uids].flatMap((uid) => this.modules.users.get(uid) ?? [])
  }

  /** The first data is there; from now on the phone book may be sent. */
  startImport(): void {
    this.phoneBook.start()
  }
  onPhoneBookChanged(): void {
    // Has no effect before startImport(), because the import ignores checks until it has started.
    this.phoneBook.checkSync()
  }

  /** A name or picture changed. */
  onUserChanged(uid: number): void {
    this.sync.onUserChanged(uid)
  }

  /**
   * Null tells that the update isn't for this module. For the two it handles, the promise is
   * resolved at once: the uids are changed by then, but the comparison with the service goes on in
   * the background.
   */
  override applyUpdate(update: Update): Promise<unknown> | null {
    if (update.$ === 'ContactsAdded') this.sync.onContactsAdded(update.uids)
    else if (update.$ === 'ContactsRemoved') this.sync.onContactsRemoved(update.uids)
    else return null
    return Promise.resolve()
  }
}
