/*
 * Describes the binary form of a messaging protocol: peers, messages, groups, users, stickers,
 * call signals, search queries and client events. Each struct, enum and union is a runtime
 * descriptor built as the module loads, with a TypeScript type of the same name beside it. The
 * numbers given to fields and union members identify them in the encoded bytes, so they are a
 * contract with the other side, while the listing order is not. Structs come first and unions
 * last, and a struct that needs a union names it through an arrow function. Callers hand a
 * descriptor's write an output and a value, or its read an input.
 */
import {
  bool,
  bytes,
  f64,
  i32,
  i64,
  list,
  ms,
  type Of,
  of,
  str,
  struct,
  type Type,
  type UnsupportedUnionMember,
  union,
  wireEnum,
} from './codec'

/**
 * One name serves as both value and type because TypeScript keeps the two in separate namespaces.
 * The numbers belong to this enum alone: a group is 2 here but GROUPS is 1 in SearchPeerType, so a
 * raw number must not be carried from one to the other.
 */
export const WirePeerType = wireEnum({ PRIVATE: 1, GROUP: 2, ENCRYPTEDPRIVATE: 3 })
export type WirePeerType = Of<typeof WirePeerType>
export const PredefinedColors = wireEnum({ RED: 1, YELLOW: 2, GREEN: 3 })
export type PredefinedColors = Of<typeof PredefinedColors>
export const WireMessageState = wireEnum({ SENT: 1, RECEIVED: 2, READ: 3 })
export type WireMessageState = Of<typeof WireMessageState>
export const HistoryLoadMode = wireEnum({ FORWARD: 1, BACKWARD: 2, BOTH: 3 })
export type HistoryLoadMode = Of<typeof HistoryLoadMode>
/**
 * Unlike the other enums here, which start at 1, this one starts at 0. A truthiness test on the
 * raw number would mistake TEXT for a missing value.
 */
export const TypingType = wireEnum({ TEXT: 0 })
export type TypingType = Of<typeof TypingType>
/**
 * Carried by Group.groupType, which is optional, so code that switches on the kind also needs a
 * branch for a group that states none. The numbers run from 1 to 19 without a gap, and a number
 * already in use must keep its meaning.
 */
export const WireGroupType = wireEnum({
  GROUP: 1,
  CHANNEL: 2,
  FINANCE: 3,
  PROJECT: 4,
  WORKGROUP: 5,
  FORM: 6,
  ORGAN: 7,
  NETWORK: 8,
  MAILBOX: 9,
  SIGNAL: 10,
  SHOWCASE: 11,
  MEETING: 12,
  EXAM: 13,
  SURVEY: 14,
  EDUCATION: 15,
  SHOP: 16,
  FORUM: 17,
  WEBCHANNEL: 18,
  NOTE: 19,
})
export type WireGroupType = Of<typeof WireGroupType>
export const WireSex = wireEnum({ UNKNOWN: 1, MALE: 2, FEMALE: 3 })
export type WireSex = Of<typeof WireSex>
export const ContactRecordType = wireEnum({ PHONE: 1, EMAIL: 2, WEB: 3, SOCIAL: 4 })
export type ContactRecordType = Of<typeof ContactRecordType>
export const DeviceType = wireEnum({ GENERIC: 1, PC: 2, MOBILE: 3, TABLET: 4, WATCH: 5, MIRROR: 6, CAR: 7, TABLE: 8 })
export type DeviceType = Of<typeof DeviceType>
/**
 * These are plain ordinals, not bit flags. ENABLE_COMBINED is 3, which is also 1 | 2, yet it does
 * not mean NONE together with STRIP_ENTITIES, so several optimizations have to be sent as separate
 * values rather than OR-ed into one.
 */
export const UpdateOptimization = wireEnum({
  NONE: 1,
  STRIP_ENTITIES: 2,
  ENABLE_COMBINED: 3,
  FASTER_MESSAGES: 4,
  STRIP_COUNTERS: 5,
  COMPACT_USERS: 6,
  GROUPS_V2: 7,
  LOAD_HISTORY2: 8,
})
export type UpdateOptimization = Of<typeof UpdateOptimization>
export const AuthHolder = wireEnum({ THISDEVICE: 1, OTHERDEVICE: 2 })
export type AuthHolder = Of<typeof AuthHolder>
export const PhoneAuthType = wireEnum({ CODE: 1, PASSWORD: 2 })
export type PhoneAuthType = Of<typeof PhoneAuthType>
/**
 * Not interchangeable with PhoneAuthType: the number 2 is OAUTH2 here and PASSWORD there, while
 * PASSWORD is 3 here. Only CODE has the same number in both.
 */
export const EmailAuthType = wireEnum({ CODE: 1, OAUTH2: 2, PASSWORD: 3 })
export type EmailAuthType = Of<typeof EmailAuthType>
export const SearchPeerType = wireEnum({ GROUPS: 1, CONTACTS: 2, PUBLIC: 3 })
export type SearchPeerType = Of<typeof SearchPeerType>
export const SearchContentType = wireEnum({ ANY: 1, TEXT: 2, LINKS: 3, DOCUMENTS: 4, PHOTOS: 5 })
export type SearchContentType = Of<typeof SearchContentType>
export const Peer = struct('Peer', { type: of(1, WirePeerType), id: i32(2) })
export type Peer = Of<typeof Peer>
/**
 * Peer with an access hash added as field 3. A Peer alone cannot be turned into an OutPeer, since
 * the hash must come from somewhere else, such as the accessHash of a User or Group record.
 */
export const OutPeer = struct('OutPeer', { type: of(1, WirePeerType), id: i32(2), accessHash: i64(3).as('hidden') })
export type OutPeer = Of<typeof OutPeer>
/**
 * The kind of peer is fixed by the record itself, so no type field is sent and the hash moves up
 * to number 2. In OutPeer number 2 is the id, so the two layouts cannot be decoded as each other.
 */
export const UserOutPeer = struct('UserOutPeer', { uid: i32(1), accessHash: i64(2).as('hidden') })
export type UserOutPeer = Of<typeof UserOutPeer>
export const GroupOutPeer = struct('GroupOutPeer', { groupId: i32(1), accessHash: i64(2).as('hidden') })
export type GroupOutPeer = Of<typeof GroupOutPeer>
export const Pair = struct('Pair', { key: str(1), value: str(2) })
export type Pair = Of<typeof Pair>
/**
 * The arrow function puts off reading RawValueUnion, a const declared near the end of the module.
 * Naming it directly would throw a ReferenceError while the module loads, because the const is not
 * yet initialized at this point. The same holds for the other fields below that reach a union this
 * way.
 */
export const MapValueItem = struct('MapValueItem', { key: str(1), value: of(2, (): Type<RawValueUnion> => RawValueUnion) })
export type MapValueItem = Of<typeof MapValueItem>
export const StringValue = struct('StringValue', { text: str(1) })
export type StringValue = Of<typeof StringValue>
export const BoolValue = struct('BoolValue', { value: bool(1) })
export type BoolValue = Of<typeof BoolValue>
export const LongValue = struct('LongValue', { value: i64(1) })
export type LongValue = Of<typeof LongValue>
/**
 * Nested data is built by alternating maps and items: an entry a holding an entry b that is true
 * becomes a MapValue with one item of key a, whose value is another MapValue with one item of key
 * b and a BoolValue. Items form a list, so the schema itself does not rule out the same key twice;
 * code that turns them into a lookup table decides which one wins.
 */
export const MapValue = struct('MapValue', { items: list(of(1, MapValueItem)) })
/**
 * Written by hand instead of derived with Of, because the type contains itself: MapValue holds
 * MapValueItem, which holds RawValueUnion, which includes MapValue. An interface may refer to
 * itself in this way, where an alias computed from the constant would be circular. A field changed
 * in the struct above must be changed here too.
 */
export interface MapValue {
  /**
   * The literal must equal the name passed to struct, as it is what tells this member of
   * RawValueUnion from the others when code narrows on it.
   */
  readonly $: 'MapValue'
  /**
   * A list field has no absent case in the type: a map without entries is an empty array.
   */
  readonly items: readonly MapValueItem[]
}
export const Config = struct('Config', { maxGroupSize: i32(1) })
export type Config = Of<typeof Config>
/**
 * Also used as the caption of a DocumentMessage, so a change here reaches captions as well. The
 * plain text is required even when ext carries a richer form such as TextExMarkdown, which gives
 * code that does not know the extension something to show.
 */
export const TextMessage = struct(
  'TextMessage',
  { text: str(1).as('hidden'), mentions: list(i32(2)), ext: of(3, (): Type<TextExUnion> => TextExUnion).opt },
  'keep',
)
export type TextMessage = Of<typeof TextMessage>
/**
 * The event itself sits in ext as a ServiceExUnion member, next to a required text. Since ext is
 * optional and may also hold an unsupported member, code needs a path that works from text alone.
 * The fields are numbered 1 and 3, with no 2.
 */
export const ServiceMessage = struct(
  'ServiceMessage',
  { text: str(1), ext: of(3, (): Type<ServiceExUnion> => ServiceExUnion).opt.as('set') },
  'keep',
)
export type ServiceMessage = Of<typeof ServiceMessage>
export const FastThumb = struct('FastThumb', { w: i32(1), h: i32(2), thumb: bytes(3).as('digest') }, 'keep')
export type FastThumb = Of<typeof FastThumb>
/**
 * Holds a reference to a file, not its content: fileId and accessHash point to it, and ext says
 * whether it is a photo, video, voice recording or animation. Without ext it is simply a file with
 * a name and a MIME type. Number 7 is skipped between thumb and ext. As an i32, fileSize goes no
 * higher than 2,147,483,647.
 */
export const DocumentMessage = struct(
  'DocumentMessage',
  {
    fileId: i64(1),
    accessHash: i64(2).as('hidden'),
    fileSize: i32(3),
    name: str(4),
    mimeType: str(5),
    thumb: of(6, FastThumb).opt.as('set'),
    ext: of(8, (): Type<DocumentExUnion> => DocumentExUnion).opt.as('set'),
    caption: of(9, TextMessage).opt.as('set'),
  },
  'keep',
)
export type DocumentMessage = Of<typeof DocumentMessage>
/**
 * rawJson is required even when rawBytes is filled in, so a writer that uses the bytes still has
 * to supply a string. The two optional fields are independent as far as the schema goes.
 */
export const JsonMessage = struct(
  'JsonMessage',
  { rawJson: str(1).as('hidden'), compress: str(2).opt, rawBytes: bytes(3).opt.as('hidden') },
  'keep',
)
export type JsonMessage = Of<typeof JsonMessage>
/**
 * An ordinary member of MessageContentUnion, sent under number 5 with no fields. It is a different
 * thing from UnsupportedUnionMember, which comes from the codec and is part of every union type
 * here, so a switch over message content has to handle both.
 */
export const UnsupportedMessage = struct('UnsupportedMessage', {}, 'keep')
export type UnsupportedMessage = Of<typeof UnsupportedMessage>
export const FileLocation = struct('FileLocation', { fileId: i64(1), accessHash: i64(2).as('hidden') }, 'keep')
export type FileLocation = Of<typeof FileLocation>
export const ImageLocation = struct(
  'ImageLocation',
  { fileLocation: of(1, FileLocation), width: i32(2), height: i32(3), fileSize: i32(4) },
  'keep',
)
export type ImageLocation = Of<typeof ImageLocation>
/**
 * Every field is optional, so a sticker may arrive with no image and no id, and drawing code needs
 * a fallback. The image numbers differ from those in StickerDescriptor: 4 is image256 here but
 * image512 there.
 */
export const StickerMessage = struct(
  'StickerMessage',
  {
    stickerId: i32(1).opt,
    fastPreview: bytes(2).opt,
    image512: of(3, ImageLocation).opt,
    image256: of(4, ImageLocation).opt,
    stickerCollectionId: i32(5).opt,
    stickerCollectionAccessHash: i64(6).opt.as('hidden'),
  },
  'keep',
)
export type StickerMessage = Of<typeof StickerMessage>
export const BinaryMessage = struct('BinaryMessage', { contentTag: str(1), msg: bytes(2).as('digest') }, 'keep')
export type BinaryMessage = Of<typeof BinaryMessage>
/**
 * One entry of EncryptedBox.keys: an encrypted key together with the user and key group it is
 * meant for. A box holds a list of these beside a single encPackage, so one payload can serve
 * several key groups.
 */
export const EncyptedBoxKey = struct(
  'EncyptedBoxKey',
  { usersId: i32(1).as('hidden'), keyGroupId: i32(2), algType: str(3), encryptedKey: bytes(4).as('hidden') },
  'keep',
)
export type EncyptedBoxKey = Of<typeof EncyptedBoxKey>
export const EncryptedBoxSignature = struct('EncryptedBoxSignature', { algType: str(1), signature: bytes(2) })
export type EncryptedBoxSignature = Of<typeof EncryptedBoxSignature>
/**
 * Shows that listing order and numbering are separate: senderKeyGroupId is listed first but is
 * field 4, while keys is field 1. Moving lines around is harmless to the format; changing a number
 * is not. encPackage stays opaque bytes at this level, so reading the record decrypts nothing.
 */
export const EncryptedBox = struct(
  'EncryptedBox',
  {
    senderKeyGroupId: i32(4),
    keys: list(of(1, EncyptedBoxKey)),
    algType: str(2),
    encPackage: bytes(3),
    signatures: list(of(5, EncryptedBoxSignature).as('hidden')),
  },
  'keep',
)
export type EncryptedBox = Of<typeof EncryptedBox>
export const EncryptedMessage = struct('EncryptedMessage', { box: of(1, EncryptedBox) }, 'keep')
export type EncryptedMessage = Of<typeof EncryptedMessage>
export const EmptyMessage = struct('EmptyMessage', {}, 'keep')
export type EmptyMessage = Of<typeof EmptyMessage>
export const TextExMarkdown = struct('TextExMarkdown', { markdown: str(2).as('hidden') }, 'keep')
export type TextExMarkdown = Of<typeof TextExMarkdown>
/**
 * Same fields and numbers as ImageLocation, but a record type of its own with its own name, so a
 * value of one is not a value of the other and the two can change separately.
 */
export const AvatarImage = struct(
  'AvatarImage',
  { fileLocation: of(1, FileLocation), width: i32(2), height: i32(3), fileSize: i32(4) },
  'keep',
)
export type AvatarImage = Of<typeof AvatarImage>
/**
 * The three sizes are independently optional, so code that wants one size must be ready to fall
 * back to another or to no picture at all.
 */
export const Avatar = struct(
  'Avatar',
  {
    smallImage: of(1, AvatarImage).opt.as('set'),
    largeImage: of(2, AvatarImage).opt.as('set'),
    fullImage: of(3, AvatarImage).opt.as('set'),
  },
  'keep',
)
export type Avatar = Of<typeof Avatar>
export const ParagraphStyle = struct('ParagraphStyle', {
  showParagraph: bool(1).opt,
  paragraphColor: of(2, (): Type<ColorUnion> => ColorUnion).opt,
  bgColor: of(3, (): Type<ColorUnion> => ColorUnion).opt,
})
export type ParagraphStyle = Of<typeof ParagraphStyle>
export const TextModernField = struct('TextModernField', { title: str(1), value: str(2), isShort: bool(3).opt }, 'keep')
export type TextModernField = Of<typeof TextModernField>
export const TextModernAttach = struct(
  'TextModernAttach',
  {
    title: str(1).opt,
    titleUrl: str(2).opt,
    titleIcon: of(3, ImageLocation).opt,
    text: str(4).opt.as('hidden'),
    style: of(5, ParagraphStyle).opt,
    fields: list(of(6, TextModernField).as('hidden')),
  },
  'keep',
)
export type TextModernAttach = Of<typeof TextModernAttach>
/**
 * A rich message reached through TextMessage.ext. The sender overrides are optional, and leaving
 * them out keeps apart "no override" and an override that is an empty name. Attachments repeat the
 * idea one level down, with their own text, style and fields, but cannot contain further
 * attachments.
 */
export const TextModernMessage = struct(
  'TextModernMessage',
  {
    text: str(1).opt.as('hidden'),
    senderNameOverride: str(2).opt,
    senderPhotoOverride: of(3, Avatar).opt,
    style: of(4, ParagraphStyle).opt,
    attaches: list(of(5, TextModernAttach)),
  },
  'keep',
)
export type TextModernMessage = Of<typeof TextModernMessage>
export const TextCommand = struct('TextCommand', { command: str(1), args: str(2) }, 'keep')
export type TextCommand = Of<typeof TextCommand>
export const RgbColor = struct('RgbColor', { rgb: i32(1) }, 'keep')
export type RgbColor = Of<typeof RgbColor>
/**
 * Wraps a single enum value in a struct so that it can stand as a member of ColorUnion beside
 * RgbColor, since the members of the unions here are structs.
 */
export const PredefinedColor = struct('PredefinedColor', { color: of(1, PredefinedColors).as('hidden') }, 'keep')
export type PredefinedColor = Of<typeof PredefinedColor>
export const DocumentExPhoto = struct('DocumentExPhoto', { w: i32(1), h: i32(2) }, 'keep')
export type DocumentExPhoto = Of<typeof DocumentExPhoto>
export const DocumentExVideo = struct('DocumentExVideo', { w: i32(1), h: i32(2), duration: i32(3) }, 'keep')
export type DocumentExVideo = Of<typeof DocumentExVideo>
export const DocumentExVoice = struct('DocumentExVoice', { duration: i32(1), waveform: bytes(2).opt }, 'keep')
export type DocumentExVoice = Of<typeof DocumentExVoice>
/**
 * Has the same two fields as DocumentExPhoto, and DocumentExAnimationVid likewise repeats
 * DocumentExVideo. The bytes of the fields alone cannot tell them apart; only the number in
 * DocumentExUnion does, 1 against 6 and 2 against 7.
 */
export const DocumentExAnimation = struct('DocumentExAnimation', { w: i32(1), h: i32(2) }, 'keep')
export type DocumentExAnimation = Of<typeof DocumentExAnimation>
export const DocumentExAnimationVid = struct('DocumentExAnimationVid', { w: i32(1), h: i32(2), duration: i32(3) }, 'keep')
export type DocumentExAnimationVid = Of<typeof DocumentExAnimationVid>
export const AppCounters = struct('AppCounters', { globalCounter: i32(1).opt }, 'keep')
export type AppCounters = Of<typeof AppCounters>
/**
 * Each flag has three states: true, false and absent. Code that treats absent as false should do
 * so on purpose, because the two are distinct in the schema.
 */
export const MessageAttributes = struct('MessageAttributes', {
  isMentioned: bool(1).opt,
  isHighlighted: bool(2).opt,
  isNotified: bool(3).opt,
  isOnlyForYou: bool(4).opt,
})
export type MessageAttributes = Of<typeof MessageAttributes>
/**
 * Carries the latest message in full together with the counters, so a conversation list can be
 * drawn without a second lookup. unreadCount and unseenCount are separate required counters and
 * neither can stand in for the other. Field numbers go from 1 straight to 3.
 */
export const Dialog = struct('Dialog', {
  peer: of(1, Peer),
  unreadCount: i32(3),
  sortDate: ms(4),
  senderUid: i32(5),
  rid: i64(6),
  date: ms(7),
  message: of(8, (): Type<MessageContentUnion> => MessageContentUnion),
  state: of(9, WireMessageState).opt.as('hidden'),
  firstUnreadDate: ms(10).opt,
  attributes: of(11, MessageAttributes).opt,
  unseenCount: i32(12),
  lastReadAt: ms(13).opt,
})
export type Dialog = Of<typeof Dialog>
/**
 * The compact form used inside DialogGroup, without message content. Its numbers do not follow
 * Dialog: date is 4 here, where Dialog has sortDate, and Dialog keeps its own date at 7.
 */
export const DialogShort = struct('DialogShort', { peer: of(1, Peer), counter: i32(2), date: ms(4) })
export type DialogShort = Of<typeof DialogShort>
export const DialogGroup = struct('DialogGroup', { title: str(1), key: str(2), dialogs: list(of(3, DialogShort)) })
export type DialogGroup = Of<typeof DialogGroup>
export const MessageReaction = struct('MessageReaction', { users: list(i32(1)), code: str(2) })
export type MessageReaction = Of<typeof MessageReaction>
/**
 * A quote goes only one level deep: its content is a MessageContentUnion, and no member of that
 * union can hold a QuotedMessage. messageId, peer and the content are each optional, so a quote
 * may name its sender and date without pointing to a message that can be opened.
 */
export const QuotedMessage = struct('QuotedMessage', {
  messageId: i64(1).opt,
  peer: of(2, Peer).opt,
  senderUserId: i32(3),
  senderName: str(4).as('hidden'),
  messageDate: ms(5),
  quotedMessageContent: of(6, (): Type<MessageContentUnion> => MessageContentUnion).opt,
})
export type QuotedMessage = Of<typeof QuotedMessage>
/**
 * The envelope around a message's content: sender, time, state, reactions and thread data live
 * here, not in the content union, so the same content types can serve dialogs, quotes and search
 * results. parentId is an i64 like rid, unlike Group.parentId, which is an i32 like a group id.
 * Number 4 is not used.
 */
export const MessageContainer = struct('MessageContainer', {
  senderUid: i32(1),
  rid: i64(2),
  date: ms(3),
  message: of(5, (): Type<MessageContentUnion> => MessageContentUnion),
  state: of(6, WireMessageState).opt.as('hidden'),
  reactions: list(of(7, MessageReaction)),
  ext: of(8, MapValue).opt,
  attribute: of(9, MessageAttributes).opt,
  quotedMessage: of(10, QuotedMessage).opt,
  parentId: i64(11).opt,
  seenAt: ms(12).opt,
  seenByMeAt: ms(13).opt,
  modifyDate: ms(14).opt,
  views: i32(15).opt,
})
export type MessageContainer = Of<typeof MessageContainer>
export const MessageOutReference = struct('MessageOutReference', { peer: of(1, OutPeer), rid: i64(2), isForward: bool(3).as('hidden') })
export type MessageOutReference = Of<typeof MessageOutReference>
export const MessageViewsModel = struct('MessageViewsModel', { rid: i64(1), date: ms(2), views: i32(3).opt })
export type MessageViewsModel = Of<typeof MessageViewsModel>
/**
 * The field numbers are scattered, for instance membersCount is 24 and isMember 6, so look through
 * the whole list before choosing one for a new field. GroupFull numbers the same names
 * differently: 28 is the string shortName here but the boolean isNotificationTextHidden there.
 */
export const Group = struct(
  'Group',
  {
    id: i32(1),
    accessHash: i64(2).as('hidden'),
    title: str(3),
    avatar: of(4, Avatar).opt.as('set'),
    membersCount: i32(24).opt,
    isMember: bool(6).opt,
    isHidden: bool(20).opt,
    groupType: of(25, WireGroupType).opt,
    permissions: i64(26).opt,
    isDeleted: bool(27).opt,
    ext: of(22, MapValue).opt,
    parentId: i32(19).opt,
    accessInParent: bool(21).opt,
    shortName: str(28).opt,
    verifiedInfo: str(29).opt,
    accountNumber: str(30).opt,
    meetData: str(31).opt,
    isNotificationTextHidden: bool(33).opt,
  },
  'keep',
)
export type Group = Of<typeof Group>
/**
 * The role flags are separate optional booleans, so the schema does not prevent a member from
 * being both admin and guest. Code that shows one role has to pick an order of precedence.
 */
export const Member = struct(
  'Member',
  { uid: i32(1), inviterUid: i32(2), date: ms(3), isAdmin: bool(4).opt, isGuest: bool(5).opt, isModerator: bool(6).opt },
  'keep',
)
export type Member = Of<typeof Member>
/**
 * Adds detail to a Group with the same id and does not repeat its title, avatar or access hash, so
 * the two records are needed together. The member list may be empty without the group being empty,
 * as isAsyncMembers is sent beside it and Group has its own membersCount.
 */
export const GroupFull = struct(
  'GroupFull',
  {
    id: i32(1),
    createDate: ms(6),
    ownerUid: i32(5).opt,
    members: list(of(12, Member)),
    theme: str(2).opt,
    about: str(3).opt,
    ext: of(7, MapValue).opt.as('hidden'),
    isAsyncMembers: bool(11).opt,
    isSharedHistory: bool(10).opt,
    shortName: str(14).opt,
    permissions: i64(27).opt,
    isNotificationTextHidden: bool(28).opt,
  },
  'keep',
)
export type GroupFull = Of<typeof GroupFull>
/**
 * All ten switches are required, so this is a full snapshot and not a patch. To change one, start
 * from the current settings and send every value back.
 */
export const AdminSettings = struct(
  'AdminSettings',
  {
    showAdminsToMembers: bool(1),
    canMembersInvite: bool(2),
    canMembersEditGroupInfo: bool(3),
    canAdminsEditGroupInfo: bool(4),
    showJoinLeaveMessages: bool(5),
    showMessagesToMembers: bool(6),
    showMembersToMembers: bool(7),
    makeMembersGuestAtJoin: bool(8),
    stopMembersSendMessage: bool(9),
    stopMembersSendFile: bool(10),
  },
  'keep',
)
export type AdminSettings = Of<typeof AdminSettings>
export const PublicGroup = struct('PublicGroup', {
  id: i32(1),
  accessHash: i64(2).as('hidden'),
  title: str(3),
  avatar: of(7, Avatar).opt,
  membersCount: i32(4),
  friendsCount: i32(5),
  description: str(6),
})
export type PublicGroup = Of<typeof PublicGroup>
export const CopyGroup = struct('CopyGroup', { id: i32(1), dataTypes: list(str(2)) })
export type CopyGroup = Of<typeof CopyGroup>
export const Team = struct('Team', { id: i32(1), accessHash: i64(2).as('hidden'), name: str(3) })
export type Team = Of<typeof Team>
export const OutTeam = struct('OutTeam', { id: i32(1), accessHash: i64(2).as('hidden') })
export type OutTeam = Of<typeof OutTeam>
export const InviteState = struct('InviteState', { email: str(1), name: str(2).opt, uid: i32(3).opt, tid: i32(4).opt })
export type InviteState = Of<typeof InviteState>
/**
 * name is required, while localName, nick and the surnames are optional, so name is the one a
 * display can count on. ext is field 20 here but 22 in Group and 7 in FullUser, although all three
 * hold a MapValue.
 */
export const User = struct(
  'User',
  {
    id: i32(1),
    accessHash: i64(2).as('hidden'),
    name: str(3),
    localName: str(4).opt,
    nick: str(13).opt,
    sex: of(5, WireSex).opt,
    avatar: of(8, Avatar).opt.as('set'),
    isBot: bool(11).opt,
    ext: of(20, MapValue).opt,
    isAdmin: bool(21).opt,
    verifiedInfo: str(22).opt,
    surname: str(18).opt,
    localSurname: str(15).opt,
    isDeleted: bool(6).opt,
    createdDate: ms(23),
  },
  'keep',
)
export type User = Of<typeof User>
/**
 * The value sits in stringValue or longValue, both optional, and the schema does not tie either to
 * type. A reader should check that the field it wants is present rather than infer it from PHONE
 * or EMAIL.
 */
export const ContactRecord = struct(
  'ContactRecord',
  {
    type: of(1, ContactRecordType),
    typeSpec: str(6).opt.as('hidden'),
    stringValue: str(2).opt,
    longValue: i64(3).opt,
    title: str(4).opt,
    subtitle: str(5).opt.as('hidden'),
  },
  'keep',
)
export type ContactRecord = Of<typeof ContactRecord>
export const BotCommand = struct('BotCommand', { slashCommand: str(1), description: str(2), locKey: str(3).opt })
export type BotCommand = Of<typeof BotCommand>
/**
 * Complements User under the same id and carries neither name nor access hash. The lists have no
 * absent state, so an empty botCommands cannot say whether the commands are unknown or there are
 * none.
 */
export const FullUser = struct(
  'FullUser',
  {
    id: i32(1),
    contactInfo: list(of(2, ContactRecord).as('count')),
    about: str(3).opt,
    preferredLanguages: list(str(4)),
    timeZone: str(5).opt,
    botCommands: list(of(6, BotCommand)),
    ext: of(7, MapValue).opt,
    isBlocked: bool(8).opt,
  },
  'keep',
)
export type FullUser = Of<typeof FullUser>
/**
 * The number is an integer, so a leading plus sign or leading zeros cannot be kept; strip
 * punctuation and convert before building the record. EmailToImport takes its address as a string
 * in the same position.
 */
export const PhoneToImport = struct('PhoneToImport', { phoneNumber: i64(1).as('hidden'), name: str(2).opt, surname: str(3).opt })
export type PhoneToImport = Of<typeof PhoneToImport>
export const EmailToImport = struct('EmailToImport', { email: str(1).as('hidden'), name: str(2).opt, surname: str(3).opt })
export type EmailToImport = Of<typeof EmailToImport>
export const HTTPHeader = struct('HTTPHeader', { key: str(1), value: str(2) })
export type HTTPHeader = Of<typeof HTTPHeader>
export const FileUrlDescription = struct('FileUrlDescription', {
  fileId: i64(1),
  url: str(2),
  timeout: i32(3),
  optionalText: str(4).opt.as('hidden'),
  headers: list(of(5, HTTPHeader).as('hidden')),
})
export type FileUrlDescription = Of<typeof FileUrlDescription>
/**
 * authTime is a plain i32, unlike the date fields elsewhere, which use ms. Current epoch time in
 * milliseconds is far above the i32 limit of 2,147,483,647, so it must not be filled with such a
 * value. Latitude and longitude are optional one by one, so check both before using them as a
 * point.
 */
export const AuthSession = struct('AuthSession', {
  id: i32(1),
  authHolder: of(2, AuthHolder),
  appId: i32(3),
  appTitle: str(4),
  deviceTitle: str(5),
  authTime: i32(6),
  authLocation: str(7).as('hidden'),
  latitude: f64(8).opt.as('hidden'),
  longitude: f64(9).opt.as('hidden'),
})
export type AuthSession = Of<typeof AuthSession>
export const UserCredentials = struct('UserCredentials', { email: str(1).opt.as('hidden'), hasPassword: bool(2).as('hidden') })
export type UserCredentials = Of<typeof UserCredentials>
export const Candidate = struct('Candidate', { sessionId: i64(1), index: i32(2), id: str(3), sdp: str(4) })
export type Candidate = Of<typeof Candidate>
export const PeerSettings = struct('PeerSettings', {
  is3DESSupported: bool(1).opt,
  isMobile: bool(2).opt,
  canBeAudioRelay: bool(3).opt,
  canPreConnect: bool(4).opt,
})
export type PeerSettings = Of<typeof PeerSettings>
export const Offer = struct('Offer', { sessionId: i64(1), sdp: str(2), ownPeerSettings: of(3, PeerSettings).opt })
export type Offer = Of<typeof Offer>
export const Answer = struct('Answer', { sessionId: i64(1), sdp: str(2) })
export type Answer = Of<typeof Answer>
/**
 * Field 1 is the device and field 2 the session, whereas Candidate, Offer and Answer have the
 * session as field 1. Both are i64, so a mix-up would decode without a type error and close or
 * address the wrong thing.
 */
export const CloseSession = struct('CloseSession', { device: i64(1).as('hidden'), sessionId: i64(2) })
export type CloseSession = Of<typeof CloseSession>
export const NeedOffer = struct('NeedOffer', { device: i64(1), sessionId: i64(2), peerSettings: of(3, PeerSettings).opt })
export type NeedOffer = Of<typeof NeedOffer>
export const NeedDisconnect = struct('NeedDisconnect', { device: i64(1).as('hidden') })
export type NeedDisconnect = Of<typeof NeedDisconnect>
export const AdvertiseSelf = struct('AdvertiseSelf', { peerSettings: of(1, PeerSettings).opt })
export type AdvertiseSelf = Of<typeof AdvertiseSelf>
export const EnableConnection = struct('EnableConnection', { device: i64(1), sessionId: i64(2) })
export type EnableConnection = Of<typeof EnableConnection>
export const NegotinationSuccessful = struct('NegotinationSuccessful', { device: i64(1), sessionId: i64(2) })
export type NegotinationSuccessful = Of<typeof NegotinationSuccessful>
export const OnRenegotiationNeeded = struct('OnRenegotiationNeeded', { device: i64(1), sessionId: i64(2) })
export type OnRenegotiationNeeded = Of<typeof OnRenegotiationNeeded>
export const ICEServer = struct('ICEServer', { url: str(1), username: str(2).opt, credential: str(3).opt.as('hidden') })
export type ICEServer = Of<typeof ICEServer>
export const AdvertiseMaster = struct('AdvertiseMaster', { iceServers: list(of(1, ICEServer).as('hidden')) })
export type AdvertiseMaster = Of<typeof AdvertiseMaster>
/**
 * Audio and video are reported separately and each may be absent, which is not the same as false.
 */
export const MediaStreamsUpdated = struct('MediaStreamsUpdated', { isAudioEnabled: bool(1).opt, isVideoEnabled: bool(2).opt })
export type MediaStreamsUpdated = Of<typeof MediaStreamsUpdated>
/**
 * keyMaterial and keyHash are both optional, so a key may be described by id and algorithm alone.
 * Code about to use the key must first check that the material is there.
 */
export const EncryptionKey = struct(
  'EncryptionKey',
  { keyId: i64(1), keyAlg: str(2), keyMaterial: bytes(3).opt.as('digest'), keyHash: bytes(4).opt.as('hidden') },
  'keep',
)
export type EncryptionKey = Of<typeof EncryptionKey>
export const EncryptionKeySignature = struct('EncryptionKeySignature', { keyId: i64(1), signatureAlg: str(2), signature: bytes(3) })
export type EncryptionKeySignature = Of<typeof EncryptionKeySignature>
/**
 * identityKey is a single required key kept apart from the keys list, so a search by keyId through
 * keys alone does not look at it. Each signature names a key by keyId, but nothing here checks
 * that the key exists in the group.
 */
export const EncryptionKeyGroup = struct(
  'EncryptionKeyGroup',
  {
    keyGroupId: i32(1),
    supportedEncryption: list(str(2)),
    identityKey: of(3, EncryptionKey),
    keys: list(of(4, EncryptionKey).as('count')),
    signatures: list(of(5, EncryptionKeySignature).as('count')),
  },
  'keep',
)
export type EncryptionKeyGroup = Of<typeof EncryptionKeyGroup>
export const KeyGroupId = struct('KeyGroupId', { uid: i32(1), keyGroupId: i32(2) })
export type KeyGroupId = Of<typeof KeyGroupId>
/**
 * Pairs a user with the whole key group, while KeyGroupId names the same pair by number only. The
 * group's own keyGroupId is found inside keyGroup.
 */
export const KeyGroupHolder = struct('KeyGroupHolder', { uid: i32(1), keyGroup: of(2, EncryptionKeyGroup) })
export type KeyGroupHolder = Of<typeof KeyGroupHolder>
export const SearchPeerTypeCondition = struct('SearchPeerTypeCondition', { peerType: of(1, SearchPeerType) })
export type SearchPeerTypeCondition = Of<typeof SearchPeerTypeCondition>
export const SearchPieceText = struct('SearchPieceText', { query: str(1) })
export type SearchPieceText = Of<typeof SearchPieceText>
/**
 * Conditions nest into a tree. Photos sent by user 7 become an andQuery with two entries, a
 * SearchPeerContentType with PHOTOS and a SearchSenderIdConfition with senderId 7. The list may be
 * empty as far as the schema goes.
 */
export const SearchAndCondition = struct('SearchAndCondition', {
  andQuery: list(of(1, (): Type<SearchConditionUnion> => SearchConditionUnion)),
})
/**
 * Spelled out by hand for the same reason as MapValue: the condition types contain each other
 * through SearchConditionUnion, so a derived alias would be circular. Keep it in step with the
 * struct.
 */
export interface SearchAndCondition {
  readonly $: 'SearchAndCondition'
  readonly andQuery: readonly SearchConditionUnion[]
}
/**
 * The list is field 2 here but field 1 in SearchAndCondition, so the two structs are not copies of
 * each other and the number must not be evened out.
 */
export const SearchOrCondition = struct('SearchOrCondition', {
  orQuery: list(of(2, (): Type<SearchConditionUnion> => SearchConditionUnion)),
})
export interface SearchOrCondition {
  readonly $: 'SearchOrCondition'
  readonly orQuery: readonly SearchConditionUnion[]
}
export const SearchPeerCondition = struct('SearchPeerCondition', { peer: of(1, OutPeer) })
export type SearchPeerCondition = Of<typeof SearchPeerCondition>
export const SearchPeerContentType = struct('SearchPeerContentType', { contentType: of(1, SearchContentType) })
export type SearchPeerContentType = Of<typeof SearchPeerContentType>
export const SearchSenderIdConfition = struct('SearchSenderIdConfition', { senderId: i32(1) })
export type SearchSenderIdConfition = Of<typeof SearchSenderIdConfition>
export const MessageSearchResult = struct('MessageSearchResult', {
  peer: of(1, Peer),
  rid: i64(2),
  date: ms(3),
  senderId: i32(4),
  content: of(5, (): Type<MessageContentUnion> => MessageContentUnion),
})
export type MessageSearchResult = Of<typeof MessageSearchResult>
export const MessageSearchItem = struct('MessageSearchItem', { result: of(1, MessageSearchResult).as('hidden') })
export type MessageSearchItem = Of<typeof MessageSearchItem>
export const PeerSearchResult = struct('PeerSearchResult', { peer: of(1, Peer), optMatchString: str(3).opt })
export type PeerSearchResult = Of<typeof PeerSearchResult>
/**
 * A flat counterpart to MessageSearchResult: content is a string with its kind given by
 * messageType and contentType, not a decoded MessageContentUnion, and there is no peer.
 */
export const SearchItem = struct('SearchItem', {
  randomId: i64(1),
  senderId: i32(2),
  parentId: i64(3).opt,
  messageType: i32(4),
  date: ms(5),
  content: str(6),
  contentType: str(7),
})
export type SearchItem = Of<typeof SearchItem>
export const Parameter = struct('Parameter', { key: str(1), value: str(2) })
export type Parameter = Of<typeof Parameter>
/**
 * image128 is the one required image, so it is the size that can be relied on when the larger ones
 * are missing.
 */
export const StickerDescriptor = struct(
  'StickerDescriptor',
  { id: i32(1), emoji: str(2).opt, image128: of(3, ImageLocation), image512: of(4, ImageLocation).opt, image256: of(5, ImageLocation).opt },
  'keep',
)
export type StickerDescriptor = Of<typeof StickerDescriptor>
export const StickerCollection = struct(
  'StickerCollection',
  { id: i32(1), accessHash: i64(2).as('hidden'), stickers: list(of(3, StickerDescriptor).as('count')), isDefault: bool(4), name: str(5) },
  'keep',
)
export type StickerCollection = Of<typeof StickerCollection>
/**
 * value is optional, so an id can be sent without one; that case differs from a value of zero
 * bytes.
 */
export const SyncedValue = struct('SyncedValue', { id: i64(1), value: bytes(2).opt.as('signed') })
export type SyncedValue = Of<typeof SyncedValue>
export const CollectionData = struct('CollectionData', { id: i32(1), value: str(2).opt, parentId: i32(3).opt, type: i32(4).opt })
export type CollectionData = Of<typeof CollectionData>
export const UntypedEvent = struct(
  'UntypedEvent',
  { eventType: str(1), params: of(2, (): Type<RawValueUnion> => RawValueUnion).opt },
  'keep',
)
export type UntypedEvent = Of<typeof UntypedEvent>
export const ContentViewChanged = struct(
  'ContentViewChanged',
  { contentType: str(1), contentId: str(2).as('hidden'), visible: bool(3), params: of(4, (): Type<RawValueUnion> => RawValueUnion).opt },
  'keep',
)
export type ContentViewChanged = Of<typeof ContentViewChanged>
export const AppVisibleChanged = struct('AppVisibleChanged', { visible: bool(1) }, 'keep')
export type AppVisibleChanged = Of<typeof AppVisibleChanged>
/**
 * The update travels as raw bytes next to an i32 header, so reading this record does not decode
 * the update. That takes a second step with a descriptor chosen outside this schema.
 */
export const UpdateContainer = struct('UpdateContainer', { updateHeader: i32(1), update: bytes(2).as('digest'), date: ms(3) })
export type UpdateContainer = Of<typeof UpdateContainer>
export const ServiceExUserInvited = struct('ServiceExUserInvited', { invitedUid: i32(1) }, 'keep')
export type ServiceExUserInvited = Of<typeof ServiceExUserInvited>
export const ServiceExUserKicked = struct('ServiceExUserKicked', { kickedUid: i32(1) }, 'keep')
export type ServiceExUserKicked = Of<typeof ServiceExUserKicked>
export const ServiceExUserLeft = struct('ServiceExUserLeft', {}, 'keep')
export type ServiceExUserLeft = Of<typeof ServiceExUserLeft>
export const ServiceExGroupCreated = struct('ServiceExGroupCreated', {}, 'keep')
export type ServiceExGroupCreated = Of<typeof ServiceExGroupCreated>
export const ServiceExChangedTitle = struct('ServiceExChangedTitle', { title: str(1) }, 'keep')
export type ServiceExChangedTitle = Of<typeof ServiceExChangedTitle>
/**
 * The avatar is optional, as are the topic and about text in the matching events below, so a
 * change may arrive with no new value. ServiceExChangedTitle, by contrast, requires its title.
 */
export const ServiceExChangedAvatar = struct('ServiceExChangedAvatar', { avatar: of(1, Avatar).opt.as('set') }, 'keep')
export type ServiceExChangedAvatar = Of<typeof ServiceExChangedAvatar>
export const ServiceExAct = struct('ServiceExAct', { who: i32(1), before: str(2).opt, after: str(3).opt, where: i64(4) }, 'keep')
export type ServiceExAct = Of<typeof ServiceExAct>
export const ServiceExContactRegistered = struct('ServiceExContactRegistered', { uid: i32(1) }, 'keep')
export type ServiceExContactRegistered = Of<typeof ServiceExContactRegistered>
export const ServiceExPhoneMissed = struct('ServiceExPhoneMissed', {}, 'keep')
export type ServiceExPhoneMissed = Of<typeof ServiceExPhoneMissed>
export const ServiceExPhoneCall = struct('ServiceExPhoneCall', { duration: i32(1) }, 'keep')
export type ServiceExPhoneCall = Of<typeof ServiceExPhoneCall>
export const ServiceExUserJoined = struct('ServiceExUserJoined', {}, 'keep')
export type ServiceExUserJoined = Of<typeof ServiceExUserJoined>
export const ServiceExChangedTopic = struct('ServiceExChangedTopic', { topic: str(1).opt }, 'keep')
export type ServiceExChangedTopic = Of<typeof ServiceExChangedTopic>
export const ServiceExChangedAbout = struct('ServiceExChangedAbout', { about: str(1).opt }, 'keep')
export type ServiceExChangedAbout = Of<typeof ServiceExChangedAbout>
export const ServiceExChatArchived = struct('ServiceExChatArchived', {}, 'keep')
export type ServiceExChatArchived = Of<typeof ServiceExChatArchived>
export const ServiceExChatRestored = struct('ServiceExChatRestored', {}, 'keep')
export type ServiceExChatRestored = Of<typeof ServiceExChatRestored>
/**
 * Carries one key and value, not a whole MapValue as Group.ext does. Applying it means changing
 * that single entry; replacing the full map with it would lose the others.
 */
export const ServiceExChangedExt = struct('ServiceExChangedExt', { ext: of(1, MapValueItem).as('set') }, 'keep')
export type ServiceExChangedExt = Of<typeof ServiceExChangedExt>
export const ServiceExMessageArchived = struct('ServiceExMessageArchived', { uid: i32(1), ridSize: i32(2).as('hidden') }, 'keep')
export type ServiceExMessageArchived = Of<typeof ServiceExMessageArchived>
export const ServiceExMessageUnarchived = struct('ServiceExMessageUnarchived', { uid: i32(1), ridSize: i32(2).as('hidden') }, 'keep')
export type ServiceExMessageUnarchived = Of<typeof ServiceExMessageUnarchived>
export const ServiceExMeetStarted = struct('ServiceExMeetStarted', { uid: i32(1) }, 'keep')
export type ServiceExMeetStarted = Of<typeof ServiceExMeetStarted>
export const ServiceExMeetEnded = struct('ServiceExMeetEnded', { uid: i32(1) }, 'keep')
export type ServiceExMeetEnded = Of<typeof ServiceExMeetEnded>
export const ServiceExMeetRejected = struct('ServiceExMeetRejected', { uid: i32(1) }, 'keep')
export type ServiceExMeetRejected = Of<typeof ServiceExMeetRejected>
export const WalletBrandItem = struct('WalletBrandItem', { name: str(1), code: str(2) }, 'keep')
export type WalletBrandItem = Of<typeof WalletBrandItem>
export type RawValueUnion = StringValue | BoolValue | LongValue | MapValue | UnsupportedUnionMember
/**
 * Only strings, booleans, longs and maps have a member, so a fraction or a list has no direct form
 * and must be expressed through one of these. The numbers 1, 2, 4 and 7 have gaps, so a member's
 * position does not give its number.
 */
export const RawValueUnion: Type<RawValueUnion> = union(() => ({ 1: StringValue, 2: BoolValue, 4: LongValue, 7: MapValue }))
export type MessageContentUnion =
  | TextMessage
  | ServiceMessage
  | DocumentMessage
  | JsonMessage
  | UnsupportedMessage
  | StickerMessage
  | BinaryMessage
  | EncryptedMessage
  | EmptyMessage
  | UnsupportedUnionMember
/**
 * The number here is what picks the struct when content is read, and for UnsupportedMessage and
 * EmptyMessage it is the entire information, as they have no fields. A new content type must be
 * added both to the type above and to this table, under an unused number.
 */
export const MessageContentUnion: Type<MessageContentUnion> = union(() => ({
  1: TextMessage,
  2: ServiceMessage,
  3: DocumentMessage,
  4: JsonMessage,
  5: UnsupportedMessage,
  6: StickerMessage,
  7: BinaryMessage,
  8: EncryptedMessage,
  9: EmptyMessage,
}))
export type TextExUnion = TextExMarkdown | TextModernMessage | TextCommand | UnsupportedUnionMember
export const TextExUnion: Type<TextExUnion> = union(() => ({ 1: TextExMarkdown, 2: TextModernMessage, 3: TextCommand }))
export type ColorUnion = RgbColor | PredefinedColor | UnsupportedUnionMember
export const ColorUnion: Type<ColorUnion> = union(() => ({ 1: RgbColor, 2: PredefinedColor }))
export type DocumentExUnion =
  DocumentExPhoto | DocumentExVideo | DocumentExVoice | DocumentExAnimation | DocumentExAnimationVid | UnsupportedUnionMember
/**
 * Numbers jump from 3 to 6. Take them from this table, never from the order of the type above.
 */
export const DocumentExUnion: Type<DocumentExUnion> = union(() => ({
  1: DocumentExPhoto,
  2: DocumentExVideo,
  3: DocumentExVoice,
  6: DocumentExAnimation,
  7: DocumentExAnimationVid,
}))
export type WebRtcSignalUnion =
  | Candidate
  | Offer
  | Answer
  | CloseSession
  | NeedOffer
  | NeedDisconnect
  | AdvertiseSelf
  | EnableConnection
  | NegotinationSuccessful
  | OnRenegotiationNeeded
  | AdvertiseMaster
  | MediaStreamsUpdated
  | UnsupportedUnionMember
/**
 * write puts a length before the envelope, which writeSignal strips and readSignal puts back
 * before calling read. Both helpers depend on that prefix, so a change to how unions are framed
 * must be made together with them. An Answer, for example, is sent under number 5, and the numbers
 * have gaps at 7, 9 to 19, 23 and 27.
 */
export const WebRtcSignalUnion: Type<WebRtcSignalUnion> = union(() => ({
  3: Candidate,
  4: Offer,
  5: Answer,
  6: CloseSession,
  8: NeedOffer,
  20: NeedDisconnect,
  21: AdvertiseSelf,
  22: EnableConnection,
  24: NegotinationSuccessful,
  25: OnRenegotiationNeeded,
  26: AdvertiseMaster,
  28: MediaStreamsUpdated,
}))
export type SearchConditionUnion =
  | SearchPeerTypeCondition
  | SearchPieceText
  | SearchAndCondition
  | SearchOrCondition
  | SearchPeerCondition
  | SearchPeerContentType
  | SearchSenderIdConfition
  | UnsupportedUnionMember
/**
 * Members 3 and 4 lead back to this union, so code that walks a query must recurse, and its depth
 * is set by the data rather than by the schema.
 */
export const SearchConditionUnion: Type<SearchConditionUnion> = union(() => ({
  1: SearchPeerTypeCondition,
  2: SearchPieceText,
  3: SearchAndCondition,
  4: SearchOrCondition,
  5: SearchPeerCondition,
  6: SearchPeerContentType,
  7: SearchSenderIdConfition,
}))
export type EventUnion = UntypedEvent | ContentViewChanged | AppVisibleChanged | UnsupportedUnionMember
/**
 * Number 3 is skipped: AppVisibleChanged is 4. The first two events may carry extra params as a
 * RawValueUnion, while this last one has only its flag.
 */
export const EventUnion: Type<EventUnion> = union(() => ({ 1: UntypedEvent, 2: ContentViewChanged, 4: AppVisibleChanged }))
export type ServiceExUnion =
  | ServiceExUserInvited
  | ServiceExUserKicked
  | ServiceExUserLeft
  | ServiceExGroupCreated
  | ServiceExChangedTitle
  | ServiceExChangedAvatar
  | ServiceExAct
  | ServiceExContactRegistered
  | ServiceExPhoneMissed
  | ServiceExPhoneCall
  | ServiceExUserJoined
  | ServiceExChangedTopic
  | ServiceExChangedAbout
  | ServiceExChatArchived
  | ServiceExChatRestored
  | ServiceExChangedExt
  | ServiceExMessageArchived
  | ServiceExMessageUnarchived
  | ServiceExMeetStarted
  | ServiceExMeetEnded
  | ServiceExMeetRejected
  | UnsupportedUnionMember
/**
 * The numbers run in blocks, from 1 to 9, 16 to 24 and 32 to 34, so the call event
 * ServiceExPhoneCall is 16 although it follows 9 in the list. Several members have no fields, such
 * as ServiceExUserLeft, and for them the number alone says what happened; who did it has to come
 * from the surrounding message.
 */
export const ServiceExUnion: Type<ServiceExUnion> = union(() => ({
  1: ServiceExUserInvited,
  2: ServiceExUserKicked,
  3: ServiceExUserLeft,
  4: ServiceExGroupCreated,
  5: ServiceExChangedTitle,
  6: ServiceExChangedAvatar,
  7: ServiceExAct,
  8: ServiceExContactRegistered,
  9: ServiceExPhoneMissed,
  16: ServiceExPhoneCall,
  17: ServiceExUserJoined,
  18: ServiceExChangedTopic,
  19: ServiceExChangedAbout,
  20: ServiceExChatArchived,
  21: ServiceExChatRestored,
  22: ServiceExChangedExt,
  23: ServiceExMessageArchived,
  24: ServiceExMessageUnarchived,
  32: ServiceExMeetStarted,
  33: ServiceExMeetEnded,
  34: ServiceExMeetRejected,
}))
