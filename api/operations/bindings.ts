import type {
  BindingHandle,
  CallEvent,
  ConnectState,
  EntityEvent,
  EntityProcessorKind,
  FlagArg,
  GroupTypeArg,
  JsCall,
  JsContact,
  JsCounter,
  JsDialog,
  JsGroup,
  JsGroupOnline,
  JsonText,
  JsPeerResult,
  JsSticker,
  JsStickerPack,
  JsTyping,
  JsUser,
  JsUserOnline,
  LongArg,
  OptionalLong,
  PeerArg,
} from '../types'

type Listener<Value> = (value: Value) => void

/**
 * Values that change. A binding delivers the current value inside the call, before the caller holds the handle,
 * and again after every change, equal values included; lists come whole, as a new array. The event bus and the two
 * processors deliver only what happens from then on. Binding a user or group that isn't stored throws; the presence of one is null until it is.
 */
export interface BindingOperations {
  /** The list at home, or the conversations of one kind of group, under one parent, unread, or private. */
  bindDialogs: (
    groupType: GroupTypeArg | null,
    parentId: OptionalLong,
    isUnread: FlagArg,
    isPrivate: FlagArg,
    callback: Listener<readonly JsDialog[]>,
  ) => BindingHandle
  /** Every conversation, also those that lie in a network or organisation. */
  bindAllDialogs: (callback: Listener<readonly JsDialog[]>) => BindingHandle
  bindGroup: (gid: number, callback: Listener<JsGroup>) => BindingHandle
  bindUser: (uid: number, callback: Listener<JsUser>) => BindingHandle
  bindTyping: (peer: PeerArg, callback: Listener<JsTyping>) => BindingHandle
  bindContacts: (callback: Listener<readonly JsContact[]>) => BindingHandle
  bindConnectState: (callback: Listener<ConnectState>) => BindingHandle
  /** Null while the presence is unknown. */
  bindUserOnline: (uid: number, callback: Listener<JsUserOnline | null>) => BindingHandle
  /** Null while the count is unknown; zeros and an empty message for a group of which the own user isn't a member. */
  bindGroupOnline: (gid: number, callback: Listener<JsGroupOnline | null>) => BindingHandle
  bindStickerPacks: (callback: Listener<readonly JsStickerPack[]>) => BindingHandle
  /** `groupType` matters to the kind "group" alone, which without it gets nothing. */
  bindEntityProcessor: (
    kind: EntityProcessorKind | Uppercase<EntityProcessorKind>,
    groupType: GroupTypeArg | null,
    callback: Listener<EntityEvent>,
  ) => BindingHandle
  /** Every update of the server as JSON with the `UpdateMembers`, before the engine itself applies it. */
  bindUpdateProcessor: (callback: Listener<JsonText>) => BindingHandle

  // ---- For other programs: no screen calls these.

  /** Always an empty list. */
  bindGroupDialogs: (callback: Listener<readonly never[]>) => BindingHandle
  /** Never delivers. */
  bindChat: (peer: PeerArg, callback: Listener<never>) => BindingHandle
  /** Unread messages in all. */
  bindGlobalCounter: (callback: Listener<JsCounter>) => BindingHandle
  /** Unread messages that came while the application was hidden. */
  bindTempGlobalCounter: (callback: Listener<JsCounter>) => BindingHandle
  bindEventBus: (callback: (name: 'calls', payload: CallEvent) => void) => BindingHandle
  bindCall: (callId: LongArg, callback: Listener<JsCall>) => BindingHandle
  /** The stickers of all own packs. */
  bindStickers: (callback: Listener<readonly JsSticker[]>) => BindingHandle
  bindSearch: (callback: Listener<readonly JsPeerResult[]>) => BindingHandle
}
