import { bool, decode, encode, i32, i64, ms, of, str, struct } from '../schema/codec'
import { type Avatar, avatarJson, restoreAvatar, StoredAvatar, storeAvatar } from './avatar'
import { entityJson } from './entity-json'
import { type ContentType, contentTypeCodes, contentTypeFromCode, type GroupType, groupTypeCodes, groupTypeFromCode } from './enums'
import { type Peer, peerJson, restorePeer, StoredPeer, storePeer, uniqueId } from './peer'

/** A conversation as the list shows it: its partner, its last message and its counters. */
export interface Dialog {
  readonly peer: Peer
  readonly dialogTitle: string
  readonly dialogAvatar: Avatar | undefined
  readonly bot: boolean
  /** OTHER for users. */
  readonly groupType: GroupType
  readonly unreadCount: number
  readonly unseenCount: number
  /** The last message: its id, kind, preview, sender (0: none) and date (0: none). */
  readonly rid: bigint
  readonly messageType: ContentType
  readonly text: string
  readonly senderId: number
  readonly date: number
  /** The user whom a service message speaks of. */
  readonly relatedUid: number
  /** The other side has read and received up to these dates. */
  readonly knownReadDate: number | undefined
  readonly knownReceiveDate: number | undefined
  readonly parentId: number | undefined
  readonly accessInParent: boolean
  readonly shortName: string | undefined
  /** The last message is still being sent. */
  readonly pending: boolean
  readonly mentioned: boolean
  readonly firstUnreadDate: number | undefined
  readonly lastReadAt: number | undefined

  // The grouping of the list lifts a parent to its newest child and shows the child's message there.
  readonly sortDate: number
  readonly child: Dialog | undefined
  readonly childUnreadCount: number
  /** The dialog's own date, which stays below a lifted `sortDate`; this is what gets stored. */
  readonly originalEngineSort: number
}

type Shown = 'child' | 'childUnreadCount' | 'originalEngineSort'
export type DialogValues = Pick<Dialog, 'peer' | 'dialogTitle'> & Partial<Omit<Dialog, 'peer' | 'dialogTitle' | Shown>>

/** Of these the screens show the groups inside alone, and none of their own messages. */
const HOLDING_GROUPS: readonly (GroupType | undefined)[] = ['NETWORK', 'ORGAN']

export const makeDialog = (values: DialogValues): Dialog => ({
  peer: values.peer,
  dialogTitle: cut(values.dialogTitle),
  dialogAvatar: values.dialogAvatar,
  bot: values.bot ?? false,
  groupType: values.groupType ?? 'OTHER',
  unreadCount: HOLDING_GROUPS.includes(values.groupType) ? 0 : (values.unreadCount ?? 0),
  unseenCount: values.unseenCount ?? 0,
  rid: values.rid ?? 0n,
  messageType: values.messageType ?? 'NONE',
  text: cut(values.text ?? ''),
  senderId: values.senderId ?? 0,
  date: values.date ?? 0,
  relatedUid: values.relatedUid ?? 0,
  knownReadDate: values.knownReadDate,
  knownReceiveDate: values.knownReceiveDate,
  parentId: values.parentId,
  accessInParent: values.accessInParent ?? false,
  shortName: values.shortName,
  pending: values.pending ?? false,
  mentioned: values.mentioned ?? false,
  firstUnreadDate: values.firstUnreadDate,
  lastReadAt: values.lastReadAt,
  sortDate: values.sortDate ?? 0,
  child: undefined,
  childUnreadCount: 0,
  originalEngineSort: values.sortDate ?? 0,
})

/** A changed copy. Without a new `sortDate` the dialog keeps its place, and its own date beside a lifted one. */
export const changeDialog = (dialog: Dialog, changes: Partial<DialogValues>): Dialog => {
  const changed = makeDialog({ ...dialog, ...changes })
  return changes.sortDate === undefined ? { ...changed, originalEngineSort: dialog.originalEngineSort || dialog.sortDate } : changed
}

/** Read and received marks only ever rise. */
export const raiseDate = (held: number | undefined, date: number | undefined): number | undefined =>
  date !== undefined && (held === undefined || held < date) ? date : held

const isRead = (dialog: Dialog) => dialog.knownReadDate !== undefined && dialog.sortDate <= dialog.knownReadDate
const isReceived = (dialog: Dialog) => dialog.knownReceiveDate !== undefined && dialog.sortDate <= dialog.knownReceiveDate

/** How far the own last message has come. */
export const ownMessageState = (dialog: Dialog): 'PENDING' | 'READ' | 'RECEIVED' | 'SENT' =>
  dialog.pending ? 'PENDING' : isRead(dialog) ? 'READ' : isReceived(dialog) ? 'RECEIVED' : 'SENT'

/** Titles and previews are kept short; a cut never parts the two halves of an emoji. */
function cut(text: string): string {
  if (text.length <= 32) return text
  const last = text.charCodeAt(30)
  return `${text.slice(0, last >= 0xd800 && last < 0xdc00 ? 30 : 31)}…`
}

// In the order in which it has always been written.
const StoredDialog = struct('Dialog', {
  peer: of(1, StoredPeer),
  dialogTitle: str(2),
  dialogAvatar: of(3, StoredAvatar).opt,
  bot: bool(15).opt,
  groupType: i32(16).opt,
  unreadCount: i32(4),
  sortDate: ms(5),
  rid: i64(6),
  senderId: i32(7),
  date: ms(8),
  messageType: i32(9),
  text: str(10),
  relatedUid: i32(12),
  knownReceiveDate: ms(13).opt,
  knownReadDate: ms(14).opt,
  parentId: i32(17).opt,
  accessInParent: bool(18),
  shortName: str(19).opt,
  unseenCount: i32(20),
  pending: bool(21).opt,
  mentioned: bool(22).opt,
})

export const encodeDialog = (dialog: Dialog): Uint8Array =>
  encode(
    StoredDialog,
    StoredDialog({
      ...dialog,
      peer: storePeer(dialog.peer),
      dialogAvatar: storeAvatar(dialog.dialogAvatar),
      groupType: groupTypeCodes[dialog.groupType],
      sortDate: dialog.originalEngineSort,
      messageType: contentTypeCodes[dialog.messageType],
    }),
  )

export function decodeDialog(bytes: Uint8Array): Dialog {
  const { $: _, ...stored } = decode(StoredDialog, bytes)
  return makeDialog({
    ...stored,
    peer: restorePeer(stored.peer),
    dialogAvatar: restoreAvatar(stored.dialogAvatar),
    bot: stored.bot ?? false,
    groupType: groupTypeFromCode(stored.groupType ?? 0),
    messageType: contentTypeFromCode(stored.messageType),
    pending: stored.pending ?? false,
    mentioned: stored.mentioned ?? false,
  })
}

const json = (dialog: Dialog): object => ({
  peer: peerJson(dialog.peer),
  dialogTitle: dialog.dialogTitle,
  dialogAvatar: dialog.dialogAvatar && avatarJson(dialog.dialogAvatar),
  groupType: dialog.groupType,
  unreadCount: dialog.unreadCount,
  childUnreadCount: dialog.childUnreadCount,
  unseenCount: dialog.unseenCount,
  rid: dialog.rid,
  sortDate: dialog.sortDate,
  senderId: dialog.senderId,
  date: dialog.date,
  knownReadDate: dialog.knownReadDate,
  knownReceiveDate: dialog.knownReceiveDate,
  messageType: dialog.messageType,
  text: dialog.text,
  relatedUid: dialog.relatedUid,
  parentId: dialog.parentId,
  accessInParent: dialog.accessInParent,
  shortName: dialog.shortName,
  child: dialog.child && json(dialog.child),
  firstUnreadDate: dialog.firstUnreadDate,
  lastReadAt: dialog.lastReadAt,
  bot: dialog.bot,
  read: isRead(dialog),
  received: isReceived(dialog),
  pending: dialog.pending,
  mentioned: dialog.mentioned,
  engineId: uniqueId(dialog.peer),
  engineSort: dialog.sortDate,
  originalEngineSort: dialog.originalEngineSort,
  engineSearch: dialog.dialogTitle,
  jsonType: null,
  quoteId: null,
  forcePublic: null,
  unmappedObjects: null,
})
export const dialogJson = (dialog: Dialog): string => entityJson(json(dialog))
