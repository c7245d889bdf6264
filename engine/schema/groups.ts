import { GroupExtResponse, InviteUrl, Seq, SeqDate } from './answers'
import { createGroupAnswer, editGroupAvatarAnswer, joinGroupAnswer } from './chosen-numbers'
import { bool, bytes, i32, i64, list, of, rpc, str } from './codec'
import {
  AdminSettings,
  CopyGroup,
  FileLocation,
  GroupFull,
  GroupOutPeer,
  MapValue,
  MapValueItem,
  Member,
  OutTeam,
  PublicGroup,
  Team,
  UpdateOptimization,
  UserOutPeer,
  WireGroupType,
} from './structs'

export const CreateGroup = rpc(
  230,
  'CreateGroup',
  {
    rid: i64(1),
    title: str(2),
    users: list(of(3, UserOutPeer).as('hidden')),
    groupType: of(6, WireGroupType).opt,
    optimizations: list(of(7, UpdateOptimization)),
    parentId: i32(8).opt,
    ext: of(9, MapValue).opt,
    sourceGroup: of(10, CopyGroup).opt,
  },
  216,
  createGroupAnswer,
)
export const JoinGroup = rpc(
  180,
  'JoinGroup',
  { token: str(1).as('masked'), optimizations: list(of(2, UpdateOptimization).as('hidden')) },
  181,
  joinGroupAnswer,
)
export const JoinGroupByPeer = rpc(2722, 'JoinGroupByPeer', { groupPeer: of(1, GroupOutPeer) }, Seq)
export const LeaveAndDelete = rpc(2721, 'LeaveAndDelete', { groupPeer: of(1, GroupOutPeer) }, Seq)
export const LeaveGroup = rpc(70, 'LeaveGroup', {
  groupPeer: of(1, GroupOutPeer),
  rid: i64(2),
  optimizations: list(of(3, UpdateOptimization)),
})
export const DeleteGroup = rpc(2795, 'DeleteGroup', { groupPeer: of(1, GroupOutPeer) }, Seq)
export const ShareHistory = rpc(2796, 'ShareHistory', { groupPeer: of(1, GroupOutPeer) })
export const EditGroupTitle = rpc(
  85,
  'EditGroupTitle',
  { groupPeer: of(1, GroupOutPeer), rid: i64(4), title: str(3), optimizations: list(of(5, UpdateOptimization)) },
  SeqDate,
)
export const EditGroupAbout = rpc(
  213,
  'EditGroupAbout',
  { groupPeer: of(1, GroupOutPeer), rid: i64(2), about: str(3).opt, optimizations: list(of(5, UpdateOptimization)) },
  SeqDate,
)
export const EditGroupTopic = rpc(211, 'EditGroupTopic', {
  groupPeer: of(1, GroupOutPeer),
  rid: i64(2),
  topic: str(3).opt,
  optimizations: list(of(4, UpdateOptimization)),
})
export const EditGroupShortName = rpc(2793, 'EditGroupShortName', { groupPeer: of(1, GroupOutPeer), shortName: str(2).opt }, Seq)
export const EditGroupParentId = rpc(
  64,
  'EditGroupParentId',
  { groupPeer: of(1, GroupOutPeer), rid: i64(4), parentId: i32(3).opt, optimizations: list(of(5, UpdateOptimization)) },
  SeqDate,
)
export const EditGroupAccessInParent = rpc(
  65,
  'EditGroupAccessInParent',
  { groupPeer: of(1, GroupOutPeer), rid: i64(4), accessInParent: bool(3).opt, optimizations: list(of(5, UpdateOptimization)) },
  SeqDate,
)
export const EditGroupIsNotificationTextHidden = rpc(
  44560,
  'EditGroupIsNotificationTextHidden',
  { groupPeer: of(1, GroupOutPeer), isNotificationTextHidden: bool(2).opt },
  Seq,
)
export const EditGroupAvatar = rpc(
  86,
  'EditGroupAvatar',
  {
    groupPeer: of(1, GroupOutPeer),
    rid: i64(4),
    fileLocation: of(3, FileLocation).as('set'),
    optimizations: list(of(5, UpdateOptimization)),
  },
  115,
  editGroupAvatarAnswer,
)
export const RemoveGroupAvatar = rpc(
  101,
  'RemoveGroupAvatar',
  { groupPeer: of(1, GroupOutPeer), rid: i64(4), optimizations: list(of(5, UpdateOptimization)) },
  SeqDate,
)
export const AddGroupExt = rpc(
  164,
  'AddGroupExt',
  { groupPeer: of(1, GroupOutPeer), ext: of(2, MapValueItem), rid: i64(3) },
  GroupExtResponse,
)
export const RemoveGroupExt = rpc(165, 'RemoveGroupExt', { groupPeer: of(1, GroupOutPeer), key: str(2), rid: i64(3) }, GroupExtResponse)
export const InviteUser = rpc(
  69,
  'InviteUser',
  { groupPeer: of(1, GroupOutPeer), rid: i64(4), user: of(3, UserOutPeer), optimizations: list(of(5, UpdateOptimization)) },
  SeqDate,
)
export const KickUser = rpc(
  71,
  'KickUser',
  { groupPeer: of(1, GroupOutPeer), rid: i64(4), user: of(3, UserOutPeer), optimizations: list(of(5, UpdateOptimization)) },
  SeqDate,
)
export const AddUserRole = rpc(
  2784,
  'AddUserRole',
  { groupPeer: of(1, GroupOutPeer), userPeer: of(2, UserOutPeer), isAdmin: bool(3).opt, isGuest: bool(4).opt, isModerator: bool(5).opt },
  SeqDate,
)
export const DismissUserRole = rpc(2791, 'DismissUserRole', { groupPeer: of(1, GroupOutPeer), userPeer: of(2, UserOutPeer) }, Seq)
export const TransferOwnership = rpc(2789, 'TransferOwnership', { groupPeer: of(1, GroupOutPeer), newOwner: of(2, UserOutPeer) }, SeqDate)
export const BlockMember = rpc(2723, 'BlockMember', { groupPeer: of(1, GroupOutPeer), user: of(2, UserOutPeer) }, SeqDate)
export const UnblockMember = rpc(2724, 'UnblockMember', { groupPeer: of(1, GroupOutPeer), user: of(2, UserOutPeer) })
export const LoadBlockMembers = rpc(2725, 'LoadBlockMembers', { group: of(1, GroupOutPeer), query: str(2).opt }, 2726, {
  users: list(of(1, UserOutPeer)),
})
export const LoadMembers = rpc(
  2786,
  'LoadMembers',
  { group: of(1, GroupOutPeer), limit: i32(2), next: bytes(3).opt, query: str(4).opt, userIds: list(i32(5)) },
  2787,
  { members: list(of(3, Member)), users: list(of(1, UserOutPeer)), next: bytes(2).opt },
)
export const LoadFullGroups = rpc(2782, 'LoadFullGroups', { groups: list(of(1, GroupOutPeer).as('count')) }, 2783, {
  groups: list(of(1, GroupFull)),
})
export const GetGroupInviteUrl = rpc(177, 'GetGroupInviteUrl', { groupPeer: of(1, GroupOutPeer) }, InviteUrl)
export const RevokeInviteUrl = rpc(179, 'RevokeInviteUrl', { groupPeer: of(1, GroupOutPeer) }, InviteUrl)
export const LoadAdminSettings = rpc(2790, 'LoadAdminSettings', { groupPeer: of(1, GroupOutPeer) }, 2794, {
  settings: of(1, AdminSettings),
})
export const SaveAdminSettings = rpc(2792, 'SaveAdminSettings', { groupPeer: of(1, GroupOutPeer), settings: of(2, AdminSettings) })
export const GetPublicGroups = rpc(201, 'GetPublicGroups', {}, 202, { groups: list(of(1, PublicGroup)) })
export const CreateTeam = rpc(2566, 'CreateTeam', { title: str(1) }, 2567, { team: of(1, Team) })
export const InviteToTeam = rpc(2568, 'InviteToTeam', { user: of(1, UserOutPeer), destTeam: of(3, OutTeam) })
export const LoadOwnTeams = rpc(2561, 'LoadOwnTeams', {})
export const SendInvite = rpc(2565, 'SendInvite', { email: str(1).as('hidden'), name: str(2).opt, destTeam: of(3, OutTeam).opt })
export const LoadOwnSentInvites = rpc(2563, 'LoadOwnSentInvites', {})
