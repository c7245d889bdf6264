import { MessageSearchResponse } from './answers'
import { bytes, i32, i64, list, of, rpc, str } from './codec'
import {
  Group,
  GroupOutPeer,
  OutPeer,
  PeerSearchResult,
  SearchConditionUnion,
  SearchItem,
  UpdateOptimization,
  User,
  UserOutPeer,
} from './structs'

export const MessageSearch = rpc(
  217,
  'MessageSearch',
  { query: of(1, SearchConditionUnion), optimizations: list(of(2, UpdateOptimization)) },
  MessageSearchResponse,
)
export const MessageSearchMore = rpc(222, 'MessageSearchMore', {
  continuation: bytes(1).as('hidden'),
  optimizations: list(of(2, UpdateOptimization)),
})
export const PeerSearch = rpc(
  233,
  'PeerSearch',
  { query: list(of(1, SearchConditionUnion)), optimizations: list(of(2, UpdateOptimization)) },
  234,
  {
    searchResults: list(of(1, PeerSearchResult).as('hidden')),
    users: list(of(2, User).as('hidden')),
    groups: list(of(3, Group).as('hidden')),
    userOutPeers: list(of(4, UserOutPeer).as('hidden')),
    groupOutPeers: list(of(5, GroupOutPeer).as('hidden')),
  },
)
export const SearchInDialog = rpc(
  3458,
  'SearchInDialog',
  { peer: of(1, OutPeer), phrase: str(2), offset: i32(3), limit: i32(4), parentId: i64(5).opt },
  2091,
  { items: list(of(1, SearchItem).as('hidden')), count: i32(2).as('hidden') },
)
