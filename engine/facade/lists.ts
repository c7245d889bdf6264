// The lists that the interface follows, and how their rows look to it.
import type { JsContact, JsDialog, JsPeerResult, JsSticker, JsStickerPack } from '../../api'
import { type Avatar, avatarUses } from '../model/avatar'
import type { ContactItem } from '../model/contacts'
import type { Dialog } from '../model/dialog'
import { isGroup, type Peer, uniqueId } from '../model/peer'
import type { PeerSearchItem } from '../model/search-items'
import { encodeSticker, type Sticker, type StickerPack, stickerFile } from '../model/sticker'
import type { Modules } from '../modules/container/modules'
import type { PlainContext } from '../plain/context'
import { toDialog } from '../plain/dialog'
import { buildPeerInfo, placeholder, smallAvatar } from '../plain/peer-info'
import { DisplayListSource } from '../runtime/storage/display-list'
import { base64Encode } from '../schema/binary'

/**
 * An empty surname is handed out as null. The placeholder depends on the uid alone, so a new name
 * doesn't change it.
 */
export const toContact = (context: PlainContext, { uid, name, surname, completeName, avatar }: ContactItem): JsContact => ({
  uid,
  name,
  surname: surname || null,
  completeName,
  placeholder: placeholder(uid),
  avatar: smallAvatar(context, avatar),
})

/**
 * `content` holds the whole encoded sticker as base64 text, even when the sticker has no file;
 * `url` is null then.
 */
export const toSticker = (context: PlainContext, sticker: Sticker): JsSticker => {
  const file = stickerFile(sticker)
  return { id: sticker.record.id, url: file ? context.fileUrl(file) : null, content: base64Encode(encodeSticker(sticker)) }
}
export const toStickerPack = (context: PlainContext, pack: StickerPack): JsStickerPack => ({
  id: pack.id,
  name: pack.name,
  accessHash: String(pack.accessHash),
  stickers: pack.stickers.map((sticker) => toSticker(context, sticker)),
})

/**
 * Groups and users are looked up separately, since `peerId` alone doesn't say which of the two it
 * names.
 */
const isKnown = (context: PlainContext, peer: Peer): boolean =>
  (isGroup(peer) ? context.group(peer.peerId) : context.user(peer.peerId)) !== undefined

/** Those whom this client doesn't know can't be shown. */
export const toPeerResults = (context: PlainContext, peers: readonly Peer[]): JsPeerResult[] =>
  peers.filter((peer) => isKnown(context, peer)).map((peer) => ({ peerInfo: buildPeerInfo(context, peer) }))

/** Conversations, contacts and search entries. Their rows also show what stands elsewhere: senders, pictures, the time that has passed. */
export class Lists {
  readonly dialogs: DisplayListSource<Dialog, JsDialog>
  readonly contacts: DisplayListSource<ContactItem, JsContact>
  readonly search: DisplayListSource<PeerSearchItem, JsPeerResult>
  /**
   * Kept for `filesFound`: a dialog names its senders by id, and their avatars have to be looked
   * up here.
   */
  private readonly users: Modules['users']['store']
  /** Rows by the id of their conversation. Several lists show the same, and each is made once. */
  private readonly rows = new Map<bigint, { readonly dialog: Dialog; readonly row: JsDialog }>()

  constructor(
    { messages, contacts, search, users }: Modules,
    private readonly context: PlainContext,
  ) {
    this.users = users.store
    this.dialogs = new DisplayListSource(messages.dialogs.list, {
      convert: (dialog) => {
        const id = uniqueId(dialog.peer)
        const known = this.rows.get(id)
        // Compared by identity, so a changed dialog has to arrive as a new object, or its old row
        // is given out again. Lists that convert the same object share one row.
        if (known?.dialog === dialog) return known.row
        const row = toDialog(context, dialog)
        this.rows.set(id, { dialog, row })
        return row
      },
    })
    this.contacts = new DisplayListSource(contacts.list, { convert: (item) => toContact(context, item) })
    // The title of the search entry goes into the row, which `toPeerResults` does without. Unknown
    // peers aren't dropped here; a subscriber filters with `isFindable` for that.
    this.search = new DisplayListSource(search.list, { convert: ({ peer, title }) => ({ peerInfo: buildPeerInfo(context, peer, title) }) })
  }

  readonly isFindable = ({ peer }: PeerSearchItem): boolean => isKnown(this.context, peer)

  /**
   * A row can name somebody in three places: the sender, the child's sender and the peer itself.
   * The kind of peer isn't checked, so a group whose id equals a changed uid is made again too, at
   * the cost of a conversion.
   */
  usersChanged(uids: ReadonlySet<number>): void {
    this.refreshDialogs(({ peer, senderId, child }) => uids.has(senderId) || (child && uids.has(child.senderId)) || uids.has(peer.peerId))
  }

  /** These files now have an address. */
  filesFound(fileIds: ReadonlySet<bigint>): void {
    const shows = (avatar: Avatar | undefined) => avatarUses(avatar, fileIds)
    // The picture of somebody who wasn't drawn yet has nobody waiting for it.
    const isSender = (uid: number) => shows(this.users.inMemory(uid)?.avatar)
    // One sender is looked at per dialog: the child's if there is a child, otherwise the dialog's
    // own.
    this.refreshDialogs(({ dialogAvatar, senderId, child }) => shows(dialogAvatar) || isSender(child?.senderId ?? senderId))
    const { contacts, search } = this
    // Contact and search rows aren't kept in `rows`, so it is enough to refresh their ids.
    contacts.refresh([...contacts.engine.all].flatMap(([id, { avatar }]) => (shows(avatar) ? [id] : [])))
    search.refresh([...search.engine.all].flatMap(([id, { avatar }]) => (shows(avatar) ? [id] : [])))
  }

  /** "Five minutes ago" doesn't stay true, and a conversation may have been muted. */
  refreshSaid(): void {
    // Picks only rows whose text or mute state would come out differently now, so calling it often
    // is cheap for the lists. A dialog without a kept row has nothing out of date, and a shown
    // date of 0 is left out of the comparison.
    this.refreshDialogs(({ peer, child, date }) => {
      const row = this.rows.get(uniqueId(peer))?.row
      const shown = child?.date ?? date
      if (!row) return false
      if (row.isNotificationsEnabled !== this.context.isNotificationsEnabled(peer)) return true
      return shown !== 0 && row.date !== this.context.texts.formatRelativeTime(shown)
    })
  }

  /**
   * `which` may give undefined, as `child && ...` does without a child; that counts as no.
   */
  private refreshDialogs(which: (dialog: Dialog) => boolean | undefined): void {
    const ids = [...this.dialogs.engine.all].flatMap(([id, dialog]) => (which(dialog) ? [id] : []))
    // Has to come before the refresh: the dialog objects are still the same, so `convert` would
    // find the old rows and return them. It also relies on the list's ids being those of
    // `uniqueId(peer)`, under which the rows are kept.
    for (const id of ids) this.rows.delete(id)
    this.dialogs.refresh(ids)
  }
}
