/*
 * Turns the engine's groups into the plain objects that the interface shows, and carries admin
 * settings both ways. toGroup puts the whole together from the smaller converters and fills
 * optional members with null or false. The context supplies what depends on the user: texts, the
 * order of names and the own uid.
 */
import type { GroupTypeName, JsGroup, JsGroupAdminSettings, JsGroupMember } from '../../api/types'
import type { GroupType } from '../model/enums'
import type { GroupMember } from '../model/group'
import * as api from '../schema'
import type { KnownGroup, PlainContext } from './context'
import { toExt } from './ext'
import { largeAvatar, placeholder, smallAvatar, toUserInfo } from './peer-info'

export const toGroupType = (type: GroupType): GroupTypeName => type.toLowerCase() as Lowercase<GroupType>

/**
 * canKick tells whether the own user invited this member. It doesn't look at admin rights.
 */
export const toMember = (context: PlainContext, member: GroupMember): JsGroupMember => ({
  peerInfo: toUserInfo(context, member.uid),
  isAdmin: member.isAdmin,
  isGuest: member.isGuest,
  isModerator: member.isModerator,
  canKick: member.inviterUid === context.ownUid,
})

/**
 * With nobody online the second part is left out. The joining text comes from the language, or is
 * ", " if that has none.
 */
export const toGroupPresence = ({ texts }: PlainContext, members: number, online: number): string =>
  [texts.formatGroupMembers(members), ...(online > 0 ? [texts.formatOnlineMembers(online)] : [])].join(
    texts.getText('language.sequence.or', []) ?? ', ',
  )

/**
 * The presence counts with membersCount and not with the list of members, so the two may differ.
 * Sorting works on the array that map made and leaves the group's own order alone.
 */
export const toGroup = (context: PlainContext, { group, onlineCount }: KnownGroup): JsGroup => ({
  id: group.gid,
  name: group.title,
  about: group.about ?? null,
  avatar: smallAvatar(context, group.avatar),
  bigAvatar: largeAvatar(context, group.avatar),
  placeholder: placeholder(group.gid),
  presence: toGroupPresence(context, group.membersCount, onlineCount),
  members: group.members
    .map((member) => toMember(context, member))
    .sort((one, other) => context.compareNames(one.peerInfo.title, other.peerInfo.title)),
  ownerId: group.ownerUid ?? null,
  canDelete: group.canDelete,
  canEditAdmins: group.canEditAdmins,
  type: toGroupType(group.groupType),
  ext: toExt(group.ext),
  parentId: group.parentId ?? null,
  // A deleted group has no members.
  isMember: group.isMember && !group.isDeleted,
  isDeleted: group.isDeleted,
  shortName: group.shortName ?? null,
  accessInParent: group.accessInParent ?? false,
  asyncMembers: group.isAsyncMembers,
  canEditInfo: group.canEditInfo,
  canViewAdmins: group.canViewAdmins,
  canSendMessage: group.canSendMessage,
  canSendFile: group.canSendFile,
  isVerified: group.isVerified,
  accountNumber: group.accountNumber ?? null,
  membersCount: String(group.membersCount),
  meetData: group.meetData ?? null,
  isNotificationTextHidden: group.isNotificationTextHidden ?? false,
})

/**
 * Takes off the tag that names the record's type; the flags go into a new object.
 */
export function toAdminSettings({ $: _, ...settings }: api.AdminSettings): JsGroupAdminSettings {
  return settings
}

/** All ten flags are needed: one left out would change a right that nobody touched. */
export function adminSettingsFromPlain(settings: JsGroupAdminSettings): api.AdminSettings {
  const record = api.AdminSettings(settings)
  // The names come from the schema, so a flag added there is asked for here too. False passes,
  // undefined throws.
  for (const { name } of api.AdminSettings.fields) {
    if (typeof settings[name as keyof JsGroupAdminSettings] !== 'boolean') throw new Error(`No value for ${name}`)
  }
  return record
}
