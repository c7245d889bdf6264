/*
 * Declares the payloads of single updates, each as a number, a name and its numbered fields. None
 * of them holds a seq or a state: ordering belongs to the boxes in sync.ts, which carry an update
 * as bytes. Message and chat updates are mostly addressed by peer, user updates by uid and group
 * updates by groupId. The numbers are distinct among these updates but not across the schema: 73
 * is also FatSeqUpdate and 2625 is also CombinedUpdate, so a number means nothing without knowing
 * which helper declared it.
 */
import { userLastSeenUpdate, WalletAccount } from './chosen-numbers'
import { bool, bytes, i32, i64, list, ms, of, str, update } from './codec'
import {
  AppCounters,
  Avatar,
  BotCommand,
  Config as ConfigStruct,
  ContactRecord,
  DeviceType,
  DialogGroup,
  EncryptedBox,
  EncryptionKey,
  EncryptionKeyGroup,
  EncryptionKeySignature,
  MapValue,
  Member,
  MessageAttributes,
  MessageContentUnion,
  MessageReaction,
  Peer,
  QuotedMessage,
  StickerCollection,
  SyncedValue,
  Team,
  TypingType,
} from './structs'

export const ClearCacheUpdate = update(95, 'ClearCacheUpdate', {})
/**
 * The struct is imported as ConfigStruct because this export already takes the name Config.
 */
export const Config = update(42, 'Config', { config: of(1, ConfigStruct) })
export const EmptyUpdate = update(85, 'EmptyUpdate', {})
/**
 * The payload stays as raw bytes, and type may be absent, so a handler cannot count on type to
 * choose how to read them.
 */
export const RawUpdate = update(80, 'RawUpdate', { type: str(1).opt, bytes: bytes(2) })
export const ChatArchive = update(94, 'ChatArchive', { peer: of(1, Peer) })
export const ChatClear = update(47, 'ChatClear', { peer: of(1, Peer) })
export const ChatCreate = update(49, 'ChatCreate', { peer: of(1, Peer) })
export const ChatDelete = update(48, 'ChatDelete', { peer: of(1, Peer) })
/**
 * Names one peer, whereas ClearCacheUpdate has no fields and so cannot be narrowed to a chat.
 */
export const ChatDropCache = update(2690, 'ChatDropCache', { peer: of(1, Peer) })
export const ChatGroupsChanged = update(1, 'ChatGroupsChanged', { dialogs: list(of(1, DialogGroup).as('count')) })
export const CountersChanged = update(215, 'CountersChanged', { counters: of(1, AppCounters) })
/**
 * The sender is a field of its own, so it must not be taken from peer. Later updates point back to
 * a message by peer together with rid, so both need to be kept. Attributes, quotedMessage and
 * parentId may each be absent.
 */
export const Message = update(55, 'Message', {
  peer: of(1, Peer),
  senderUid: i32(2),
  date: ms(3),
  rid: i64(4),
  message: of(5, MessageContentUnion),
  attributes: of(6, MessageAttributes).opt,
  quotedMessage: of(7, QuotedMessage).opt,
  parentId: i64(8).opt,
})
/**
 * One peer covers the whole list of rids, so messages from two chats need two updates.
 */
export const MessageArchive = update(60, 'MessageArchive', { peer: of(1, Peer), rids: list(i64(2)) })
/**
 * Carries the complete new content and not a difference; modifierUserId may be missing, so the
 * editor is not always known.
 */
export const MessageContentChanged = update(162, 'MessageContentChanged', {
  peer: of(1, Peer),
  rid: i64(2),
  message: of(3, MessageContentUnion),
  modifierUserId: i32(4).opt,
})
export const MessageDateChanged = update(163, 'MessageDateChanged', { peer: of(1, Peer), rid: i64(2), date: ms(3) })
/**
 * The rids and dates are separate lists, and the shape does not tie their lengths together. The
 * dates are declared with i64, while the single date fields in this schema use ms, so do not
 * assume both kinds decode alike.
 */
export const MessageDelete = update(46, 'MessageDelete', { peer: of(1, Peer), rids: list(i64(2)), dates: list(i64(3)) })
export const MessageExtChanged = update(168, 'MessageExtChanged', { peer: of(1, Peer), rid: i64(2), ext: of(3, MapValue).opt })
export const MessageParentIdChanged = update(176, 'MessageParentIdChanged', { peer: of(1, Peer), rid: i64(2), parentId: i64(3).opt })
export const MessageQuotedChanged = update(169, 'MessageQuotedChanged', {
  peer: of(1, Peer),
  rid: i64(2),
  quotedMessage: of(3, QuotedMessage).opt,
})
/**
 * Lists no rids: which messages are meant has to be worked out from startDate. MessageSeen is the
 * opposite, naming each message and giving no date.
 */
export const MessageRead = update(19, 'MessageRead', { peer: of(1, Peer), startDate: ms(2), readDate: ms(3) })
/**
 * When unreadCounter is absent the update says nothing about the count, which is different from a
 * count of 0.
 */
export const MessageReadByMe = update(50, 'MessageReadByMe', { peer: of(1, Peer), startDate: ms(2), unreadCounter: i32(3).opt })
export const MessageReceived = update(54, 'MessageReceived', { peer: of(1, Peer), startDate: ms(2), receivedDate: ms(3) })
export const MessageSeen = update(20, 'MessageSeen', { peer: of(1, Peer), rids: list(i64(2)) })
export const MessageSeenByMe = update(18, 'MessageSeenByMe', { peer: of(1, Peer), rids: list(i64(2)) })
/**
 * Brings no content, only the date for a peer and rid, so the receiver must already hold the
 * message itself.
 */
export const MessageSent = update(4, 'MessageSent', { peer: of(1, Peer), rid: i64(2), date: ms(3) })
export const MessageUnarchive = update(248, 'MessageUnarchive', { peer: of(1, Peer), rids: list(i64(2)) })
/**
 * The list has no add or remove marker, and no other update here takes a reaction away, so a
 * withdrawn reaction can show only by being missing from the list.
 */
export const ReactionsUpdate = update(222, 'ReactionsUpdate', { peer: of(1, Peer), rid: i64(2), reactions: list(of(3, MessageReaction)) })
export const Typing = update(6, 'Typing', { peer: of(1, Peer), uid: i32(2), typingType: of(3, TypingType) })
/**
 * Repeats the three fields of Typing, so a stop can be matched to its start by peer, uid and
 * typingType, not by user alone.
 */
export const TypingStop = update(81, 'TypingStop', { peer: of(1, Peer), uid: i32(2), typingType: of(3, TypingType).as('hidden') })
export const UserNameChanged = update(32, 'UserNameChanged', { uid: i32(1), name: str(2), surname: str(3).opt })
/**
 * Here both parts of the name may be absent, whereas UserNameChanged requires name and leaves just
 * surname optional.
 */
export const UserLocalNameChanged = update(51, 'UserLocalNameChanged', { uid: i32(1), localName: str(2).opt, localSurname: str(3).opt })
export const UserNickChanged = update(209, 'UserNickChanged', { uid: i32(1), nickname: str(2).opt })
export const UserAboutChanged = update(210, 'UserAboutChanged', { uid: i32(1), about: str(2).opt })
export const UserAvatarChanged = update(16, 'UserAvatarChanged', { uid: i32(1), avatar: of(2, Avatar).opt.as('set') })
export const UserPreferredLanguagesChanged = update(212, 'UserPreferredLanguagesChanged', { uid: i32(1), preferredLanguages: list(str(2)) })
export const UserTimeZoneChanged = update(216, 'UserTimeZoneChanged', { uid: i32(1), timeZone: str(2).opt })
export const UserBotCommandsChanged = update(217, 'UserBotCommandsChanged', { uid: i32(1), commands: list(of(2, BotCommand)) })
/**
 * The list sits at field 4 straight after field 1. Numbers are given by hand and need not follow
 * position, so keep the gap when editing.
 */
export const UserContactsChanged = update(134, 'UserContactsChanged', {
  uid: i32(1),
  contactRecords: list(of(4, ContactRecord).as('count')),
})
export const UserExtChanged = update(218, 'UserExtChanged', { uid: i32(1), ext: of(2, MapValue).opt })
/**
 * Its ext is field 3, while UserExtChanged has it at 2; the two shapes look alike but are not
 * interchangeable.
 */
export const UserFullExtChanged = update(219, 'UserFullExtChanged', { uid: i32(1), ext: of(3, MapValue).opt })
export const UserVerifiedInfoChanged = update(34, 'UserVerifiedInfoChanged', { uid: i32(1), verifiedInfo: str(2).opt })
/**
 * 2629 is also the answer number of GetReferencedEntitites; the two are told apart by being an
 * update and an answer.
 */
export const UserBlocked = update(2629, 'UserBlocked', { uid: i32(1) })
export const UserUnblocked = update(2630, 'UserUnblocked', { uid: i32(1) })
export const UserDeleted = update(223, 'UserDeleted', { uid: i32(1) })
export const ContactRegistered = update(5, 'ContactRegistered', { uid: i32(1), isSilent: bool(2), date: ms(3), rid: i64(4).as('hidden') })
export const ContactsAdded = update(40, 'ContactsAdded', { uids: list(i32(1).as('count')) })
export const ContactsRemoved = update(41, 'ContactsRemoved', { uids: list(i32(1).as('count')) })
/**
 * Device type and category may both be missing, so presence has to work from uid alone.
 * UserOffline has the same fields, which lets one handler serve both.
 */
export const UserOnline = update(7, 'UserOnline', {
  uid: i32(1),
  deviceType: of(2, DeviceType).opt.as('hidden'),
  deviceCategory: str(3).opt.as('hidden'),
})
export const UserOffline = update(8, 'UserOffline', {
  uid: i32(1),
  deviceType: of(2, DeviceType).opt.as('hidden'),
  deviceCategory: str(3).opt.as('hidden'),
})
/**
 * The fields come from an imported shape, so a change to them is made there and not here.
 */
export const UserLastSeen = update(9, 'UserLastSeen', userLastSeenUpdate)
export const EmailChanged = update(1508, 'EmailChanged', { newEmail: str(1).opt.as('hidden') })
export const NewSignUp = update(213, 'NewSignUp', { userId: i32(1), phoneNumber: i64(2).as('hidden'), referralCode: str(8).opt })
/**
 * Tells only whether a password exists; the password itself is not part of the update.
 */
export const PasswordChanged = update(24082, 'PasswordChanged', { hasPassword: bool(1) })
export const PhoneNumberChanged = update(1518, 'PhoneNumberChanged', { newPhoneNumber: i64(1).as('hidden') })
export const AccountNumberChanged = update(3456, 'AccountNumberChanged', { groupId: i32(1), accountNumber: str(2).opt })
export const WalletChanged = update(159, 'WalletChanged', { accounts: list(of(1, WalletAccount)).as('count') })
/**
 * A call is identified by callId, with attemptIndex optional here and in CallHandled, so matching
 * the two must allow for a missing index.
 */
export const IncomingCall = update(52, 'IncomingCall', { callId: i64(1), attemptIndex: i32(2).opt })
export const CallHandled = update(53, 'CallHandled', { callId: i64(1), attemptIndex: i32(2).opt })
/**
 * Links the existing callId to a groupId, and has no attemptIndex to compare.
 */
export const CallUpgraded = update(56, 'CallUpgraded', { callId: i64(1), groupId: i32(2) })
/**
 * Holds meetData where the ended, joined and rejected updates hold a meetId, so there is no
 * separate field here to match them by.
 */
export const MeetStarted = update(780, 'MeetStarted', { peer: of(1, Peer), meetData: str(2).as('hidden') })
export const MeetEnded = update(796, 'MeetEnded', { peer: of(1, Peer), meetId: str(2) })
export const MeetJoined = update(812, 'MeetJoined', { peer: of(1, Peer), meetId: str(2) })
export const MeetRejected = update(828, 'MeetRejected', { peer: of(1, Peer), meetId: str(2) })
/**
 * All four event bus updates share the string id, which ties them to one bus. The userId may be
 * absent while deviceId is required, so track members by device and not by user.
 */
export const EventBusDeviceConnected = update(2561, 'EventBusDeviceConnected', { id: str(1), userId: i32(2).opt, deviceId: i64(3) })
/**
 * Unlike in the connect and disconnect updates, the device is optional here too, so a message may
 * arrive with no sender at all. Its body is plain bytes to this schema.
 */
export const EventBusMessage = update(2562, 'EventBusMessage', {
  id: str(1),
  senderId: i32(2).opt,
  senderDeviceId: i64(3).opt,
  message: bytes(4).as('hidden'),
})
export const EventBusDeviceDisconnected = update(2563, 'EventBusDeviceDisconnected', { id: str(1), userId: i32(2).opt, deviceId: i64(3) })
export const EventBusDisposed = update(2564, 'EventBusDisposed', { id: str(1) })
export const PublicKeyGroupChanged = update(103, 'PublicKeyGroupChanged', { uid: i32(1), keyGroup: of(2, EncryptionKeyGroup) })
export const PublicKeyGroupAdded = update(104, 'PublicKeyGroupAdded', { uid: i32(1), keyGroup: of(2, EncryptionKeyGroup) })
/**
 * Sends the group's id alone, whereas the changed and added updates carry the whole key group.
 */
export const PublicKeyGroupRemoved = update(105, 'PublicKeyGroupRemoved', { uid: i32(1), keyGroupId: i32(2) })
/**
 * The key group is found by uid and keyGroupId together. Keys and signatures are two independent
 * lists, so do not pair them by index.
 */
export const KeysAdded = update(112, 'KeysAdded', {
  uid: i32(1),
  keyGroupId: i32(2),
  keys: list(of(3, EncryptionKey).as('count')),
  signatures: list(of(4, EncryptionKeySignature).as('count')),
})
export const KeysRemoved = update(113, 'KeysRemoved', { uid: i32(1), keyGroupId: i32(2), keyIds: list(i64(3)) })
export const EncryptedPackage = update(177, 'EncryptedPackage', {
  randomId: i64(1),
  date: ms(2),
  senderId: i32(3),
  encryptedBox: of(4, EncryptedBox),
})
export const ParameterChanged = update(131, 'ParameterChanged', { key: str(1), value: str(2).opt.as('hidden') })
export const BrandConfigsChanged = update(3473, 'BrandConfigsChanged', { jsConfig: str(1) })
export const OwnStickersChanged = update(161, 'OwnStickersChanged', { collections: list(of(1, StickerCollection).as('count')) })
export const StickerCollectionsChanged = update(164, 'StickerCollectionsChanged', { collections: list(of(1, StickerCollection)) })
/**
 * The shape gives no unit for timeout; RestoreNotifications, which has no fields, is the explicit
 * counterpart.
 */
export const PauseNotifications = update(166, 'PauseNotifications', { timeout: i32(1) })
export const RestoreNotifications = update(167, 'RestoreNotifications', {})
/**
 * The three set updates are joined by setName. This one and SyncedSetAddedOrUpdated carry whole
 * SyncedValue entries, while SyncedSetRemoved names its items by i64 ids alone. A missing isStrong
 * is distinct from false.
 */
export const SynedSetUpdated = update(72, 'SynedSetUpdated', {
  setName: str(1),
  syncedValues: list(of(2, SyncedValue)),
  isStrong: bool(3).opt,
})
export const SyncedSetAddedOrUpdated = update(73, 'SyncedSetAddedOrUpdated', {
  setName: str(1),
  addedOrUpdatedValues: list(of(2, SyncedValue).as('hidden')),
})
export const SyncedSetRemoved = update(74, 'SyncedSetRemoved', { setName: str(1), removedItems: list(i64(2)) })
/**
 * An entry is addressed by categoryId and id together. CollectionDataUpdated has the same five
 * fields under the same numbers, and CollectionDataDeleted keeps just the addressing pair.
 */
export const CollectionDataAdded = update(2992, 'CollectionDataAdded', {
  categoryId: i32(1),
  id: i32(2),
  value: str(3).opt,
  parentId: i32(4).opt,
  type: i32(5).opt,
})
export const CollectionDataUpdated = update(2993, 'CollectionDataUpdated', {
  categoryId: i32(1),
  id: i32(2),
  value: str(3).opt,
  parentId: i32(4).opt,
  type: i32(5).opt,
})
export const CollectionDataDeleted = update(2994, 'CollectionDataDeleted', { categoryId: i32(1), id: i32(2) })
export const GroupTitleChanged = update(2609, 'GroupTitleChanged', { groupId: i32(1), title: str(2) })
export const GroupAvatarChanged = update(2610, 'GroupAvatarChanged', { groupId: i32(1), avatar: of(2, Avatar).opt })
export const GroupExtChanged = update(2613, 'GroupExtChanged', { groupId: i32(1), ext: of(2, MapValue).opt })
/**
 * An i64 can exceed 9007199254740991, the largest integer up to which a JavaScript number is
 * exact, so converting permissions to a plain number could lose low bits.
 */
export const GroupPermissionsChanged = update(2663, 'GroupPermissionsChanged', { groupId: i32(1), permissions: i64(2) })
export const GroupShortNameChanged = update(2628, 'GroupShortNameChanged', { groupId: i32(1), shortName: str(2).opt })
/**
 * The parent may be absent, so a handler must accept a group update that names none.
 */
export const GroupParentIdChanged = update(2625, 'GroupParentIdChanged', { groupId: i32(1), parentId: i32(2).opt })
export const GroupAccessInParentChanged = update(2626, 'GroupAccessInParentChanged', { groupId: i32(1), accessInParent: bool(2).opt })
export const GroupVerifiedInfoChanged = update(35, 'GroupVerifiedInfoChanged', { groupId: i32(1), verifiedInfo: str(2).opt })
export const GroupIsNotificationTextHiddenChanged = update(42058, 'GroupIsNotificationTextHiddenChanged', {
  groupId: i32(1),
  isNotificationTextHidden: bool(2).opt,
})
/**
 * One update serves both directions: isMember tells joining from leaving, so its arrival alone
 * must not be read as a join.
 */
export const GroupMemberChanged = update(2612, 'GroupMemberChanged', { groupId: i32(1), isMember: bool(2) })
export const GroupMembersCountChanged = update(2622, 'GroupMembersCountChanged', { groupId: i32(1), membersCount: i32(2) })
export const GroupDeleted = update(2658, 'GroupDeleted', { groupId: i32(1) })
export const GroupAboutChanged = update(2617, 'GroupAboutChanged', { groupId: i32(1), about: str(2).opt })
export const GroupTopicChanged = update(2616, 'GroupTopicChanged', { groupId: i32(1), topic: str(2).opt })
export const GroupFullExtChanged = update(2618, 'GroupFullExtChanged', { groupId: i32(1), ext: of(2, MapValue).opt })
export const GroupFullPermissionsChanged = update(2664, 'GroupFullPermissionsChanged', { groupId: i32(1), permissions: i64(2) })
export const GroupOwnerChanged = update(2619, 'GroupOwnerChanged', { groupId: i32(1), userId: i32(2) })
export const GroupHistoryShared = update(2620, 'GroupHistoryShared', { groupId: i32(1) })
/**
 * Gives just the group, with no members, so a list has to be obtained some other way.
 */
export const GroupMembersBecameAsync = update(2615, 'GroupMembersBecameAsync', { groupId: i32(1) })
export const GroupMembersUpdated = update(2614, 'GroupMembersUpdated', { groupId: i32(1), members: list(of(2, Member)) })
/**
 * Removed users are bare ids, while added ones are full Member entries. The count is sent beside
 * them, so the total need not be derived from the two lists.
 */
export const GroupMemberDiff = update(2623, 'GroupMemberDiff', {
  groupId: i32(1).as('hidden'),
  removedUsers: list(i32(2)),
  addedMembers: list(of(3, Member)),
  membersCount: i32(4),
})
/**
 * All three flags are required, so each update states the full set of roles and not just the one
 * that changed.
 */
export const GroupMemberRoleChanged = update(2627, 'GroupMemberRoleChanged', {
  groupId: i32(1),
  userId: i32(2),
  isAdmin: bool(3),
  isGuest: bool(4),
  isModerator: bool(5),
})
/**
 * Reports a number for the group and does not say which users are online.
 */
export const GroupOnline = update(33, 'GroupOnline', { groupId: i32(1), count: i32(2) })
export const OwnTeamsChanged = update(165, 'OwnTeamsChanged', { ownTeams: list(of(1, Team)) })
