import { DialogsOrder, Int, MessageExtResponse, ReactionsResponse, Seq, SeqDate } from './answers'
import { loadArchivedAnswer, loadDialogsAnswer, loadGroupedDialogsAnswer, loadHistoryAnswer } from './chosen-numbers'
import { bool, bytes, i32, i64, list, ms, of, rpc, str } from './codec'
import {
  HistoryLoadMode,
  MapValue,
  MapValueItem,
  MessageContentUnion,
  MessageOutReference,
  MessageViewsModel,
  OutPeer,
  TypingType,
  UpdateOptimization,
} from './structs'

export const AddMessageExt = rpc(161, 'AddMessageExt', { peer: of(1, OutPeer), rid: i64(2), ext: of(3, MapValueItem) }, MessageExtResponse)
export const ArchiveChat = rpc(2654, 'ArchiveChat', { peer: of(1, OutPeer) })
export const ArchiveMessage = rpc(44, 'ArchiveMessage', { peer: of(1, OutPeer), rids: list(i64(3)) })
export const ClearChat = rpc(99, 'ClearChat', { peer: of(1, OutPeer) }, Seq)
export const DeleteChat = rpc(100, 'DeleteChat', { peer: of(1, OutPeer) }, Seq)
export const DeleteMessage = rpc(98, 'DeleteMessage', { peer: of(1, OutPeer), rids: list(i64(3)), revoke: bool(4).opt }, Seq)
export const DialogsCount = rpc(129, 'DialogsCount', {}, Int)
export const FavouriteDialog = rpc(224, 'FavouriteDialog', { peer: of(1, OutPeer) }, DialogsOrder)
export const HideDialog = rpc(231, 'HideDialog', { peer: of(1, OutPeer) })
export const HistoryCount = rpc(
  120,
  'HistoryCount',
  {
    peer: of(1, OutPeer),
    modifyDate: ms(2).opt,
    parentIds: list(i64(3)),
    dataTypes: list(str(4)),
    justArchive: bool(5).opt.as('hidden'),
    loadChildren: bool(6).opt,
    notDataType: list(str(7)),
    randomIds: list(i64(8)),
  },
  Int,
)
export const LoadArchived = rpc(
  2651,
  'LoadArchived',
  { nextOffset: bytes(1).opt.as('digest'), limit: i32(2), optimizations: list(of(3, UpdateOptimization)) },
  2652,
  loadArchivedAnswer,
)
export const LoadDialogs = rpc(
  104,
  'LoadDialogs',
  {
    minDate: ms(1),
    limit: i32(2),
    optimizations: list(of(3, UpdateOptimization)),
    skipIds: list(i32(4)),
    skipUIds: list(i64(5)),
    zip: bool(6).opt,
  },
  105,
  loadDialogsAnswer,
)
export const LoadGroupedDialogs = rpc(
  225,
  'LoadGroupedDialogs',
  { optimizations: list(of(1, UpdateOptimization).as('hidden')) },
  226,
  loadGroupedDialogsAnswer,
)
export const LoadHistory = rpc(
  118,
  'LoadHistory',
  {
    peer: of(1, OutPeer),
    zip: bool(2).opt,
    date: i64(3),
    loadMode: of(5, HistoryLoadMode).opt,
    limit: i32(4),
    optimizations: list(of(6, UpdateOptimization)),
    modifyDate: i64(7).opt,
    parentIds: list(i64(8)),
    dataTypes: list(str(9)),
    justArchive: bool(10).opt,
    loadChildren: bool(11).opt,
    notDataType: list(str(12)),
    randomIds: list(i64(13)),
  },
  119,
  loadHistoryAnswer,
)
export const LoadViews = rpc(187, 'LoadViews', { peer: of(1, OutPeer), viewsQuery: list(of(2, MessageViewsModel)) }, 188, {
  views: list(of(1, MessageViewsModel)),
})
export const MessageRead = rpc(57, 'MessageRead', { peer: of(1, OutPeer), date: ms(3) })
export const MessageReceived = rpc(55, 'MessageReceived', { peer: of(1, OutPeer), date: ms(3) })
export const MessageRemoveReaction = rpc(
  220,
  'MessageRemoveReaction',
  { peer: of(1, OutPeer), rid: i64(2), code: str(3) },
  ReactionsResponse,
)
export const MessageSeen = rpc(56, 'MessageSeen', { peer: of(1, OutPeer), rids: list(i64(2)) })
export const MessageSetReaction = rpc(210, 'MessageSetReaction', { peer: of(1, OutPeer), rid: i64(2), code: str(3) }, ReactionsResponse)
export const NotifyDialogOpened = rpc(2785, 'NotifyDialogOpened', { peer: of(1, OutPeer) })
export const RemoveMessageExt = rpc(162, 'RemoveMessageExt', { peer: of(1, OutPeer), rid: i64(2), key: str(3) }, MessageExtResponse)
export const SendMessage = rpc(
  92,
  'SendMessage',
  {
    peer: of(1, OutPeer),
    rid: i64(3),
    message: of(4, MessageContentUnion),
    isOnlyForUser: i32(5).opt,
    quotedMessageReference: of(6, MessageOutReference).opt,
    parentId: i64(7).opt,
    ext: of(8, MapValue).opt,
    isOneWay: bool(9).opt,
    forcePublic: bool(10).opt,
  },
  SeqDate,
)
export const ShowDialog = rpc(232, 'ShowDialog', { peer: of(1, OutPeer).as('hidden') })
export const StopTyping = rpc(30, 'StopTyping', { peer: of(1, OutPeer), typingType: of(2, TypingType) })
export const Typing = rpc(27, 'Typing', { peer: of(1, OutPeer), typingType: of(3, TypingType) })
export const UnarchiveMessage = rpc(249, 'UnarchiveMessage', { peer: of(1, OutPeer), rids: list(i64(3)) })
export const UnfavouriteDialog = rpc(227, 'UnfavouriteDialog', { peer: of(1, OutPeer) }, DialogsOrder)
export const UpdateMessage = rpc(
  2658,
  'UpdateMessage',
  {
    peer: of(1, OutPeer),
    rid: i64(2),
    updatedMessage: of(3, MessageContentUnion),
    withoutAct: bool(4).opt,
    setParentId: bool(5).opt,
    parentId: i64(6).opt,
  },
  SeqDate,
)
