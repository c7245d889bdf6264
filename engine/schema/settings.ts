import { Int, IntegrationToken, Seq } from './answers'
import { Wallpapper } from './chosen-numbers'
import { bool, bytes, i32, i64, list, of, rpc, str } from './codec'
import {
  CollectionData,
  EncryptionKey,
  EventUnion,
  GroupOutPeer,
  MapValue,
  OutPeer,
  Parameter,
  StickerCollection,
  SyncedValue,
  UserOutPeer,
} from './structs'

export const GetParameters = rpc(134, 'GetParameters', {}, 135, { parameters: list(of(1, Parameter).as('hidden')) })
export const EditParameter = rpc(128, 'EditParameter', { key: str(1), value: str(2).opt }, Seq)
export const EnableFeature = rpc(2588, 'EnableFeature', { featureName: str(1), data: bytes(2).opt.as('hidden') })
export const DisableFeature = rpc(2589, 'DisableFeature', { featureName: str(1) })
export const CheckFeatureEnabled = rpc(2590, 'CheckFeatureEnabled', {
  user: of(1, UserOutPeer).as('hidden'),
  featureName: str(2).as('hidden'),
})
export const RegisterGooglePush = rpc(51, 'RegisterGooglePush', { projectNumber: i64(1).as('hidden'), token: str(2).as('hidden') })
export const RegisterApplePush = rpc(76, 'RegisterApplePush', { id: i32(1).as('hidden'), token: str(2).as('hidden') })
export const RegisterApplePushKit = rpc(2576, 'RegisterApplePushKit', { id: i32(1).as('hidden'), token: str(2).as('hidden') })
export const RegisterActorPush = rpc(2575, 'RegisterActorPush', { endpoint: str(1), encryptionKeys: list(of(2, EncryptionKey)) })
export const RegisterApplePushToken = rpc(2593, 'RegisterApplePushToken', { bundleId: str(1), token: str(2).as('masked') })
export const UnregisterGooglePush = rpc(2631, 'UnregisterGooglePush', { token: str(1).as('hidden') })
export const UnregisterApplePush = rpc(2632, 'UnregisterApplePush', { token: str(1).as('masked') })
export const UnregisterApplePushKit = rpc(2633, 'UnregisterApplePushKit', { token: str(1).as('hidden') })
export const UnregisterApplePushToken = rpc(2634, 'UnregisterApplePushToken', { token: str(1).as('hidden') })
export const UnregisterActorPush = rpc(2635, 'UnregisterActorPush', { endpoint: str(1) })
export const PauseNotifications = rpc(2641, 'PauseNotifications', { timeout: i32(1).as('hidden') })
export const RestoreNotifications = rpc(2642, 'RestoreNotifications', {})
export const NotifyAboutAppInfo = rpc(228, 'NotifyAboutAppInfo', { version: str(1) })
export const NotifyAboutDeviceInfo = rpc(229, 'NotifyAboutDeviceInfo', { preferredLanguages: list(str(1)), timeZone: str(2).opt })
export const GetIntegrationToken = rpc(182, 'GetIntegrationToken', { groupPeer: of(1, OutPeer) }, IntegrationToken)
export const RevokeIntegrationToken = rpc(184, 'RevokeIntegrationToken', { groupPeer: of(1, OutPeer) }, IntegrationToken)
export const GetBrandConfigs = rpc(3465, 'GetBrandConfigs', { appId: i32(1).as('hidden') }, 3472, { jsConfig: str(1).as('hidden') })
export const InitWebaction = rpc(116, 'InitWebaction', { actionName: str(1), params: of(2, MapValue) }, 117, {
  value1: str(1).as('hidden'),
  value2: str(2).as('hidden'),
  value3: str(3).as('hidden'),
})
export const CompleteWebaction = rpc(123, 'CompleteWebaction', { actionName: str(1).as('hidden'), completeUri: str(2) }, 124, {
  result: of(1, MapValue).as('hidden'),
})
export const GetData = rpc(3456, 'GetData', { groupPeer: of(1, GroupOutPeer).as('set') }, 3457, { data: str(1).as('hidden') })
export const LoadOwnStickers = rpc(238, 'LoadOwnStickers', {}, 239, { collections: list(of(1, StickerCollection).as('hidden')) })
export const LoadStickerCollection = rpc(246, 'LoadStickerCollection', { id: i32(1), accessHash: i64(2).as('hidden') }, 247, {
  collection: of(1, StickerCollection).as('hidden'),
})
export const AddStickerCollection = rpc(244, 'AddStickerCollection', { id: i32(1), accessHash: i64(2).as('hidden') })
export const RemoveStickerCollection = rpc(245, 'RemoveStickerCollection', { id: i32(1), accessHash: i64(2).as('hidden') })
export const LoadWallpappers = rpc(241, 'LoadWallpappers', { maxWidth: i32(1), maxHeight: i32(2) }, 242, {
  wallpapers: list(of(1, Wallpapper).as('hidden')),
})
export const LoadSyncedSet = rpc(2679, 'LoadSyncedSet', { setName: str(1).as('hidden') }, 2680, {
  syncedValues: list(of(1, SyncedValue).as('hidden')),
  isStrong: bool(2).opt.as('hidden'),
})
export const CollectionDataCount = rpc(130, 'CollectionDataCount', { type: i32(1).opt }, Int)
export const LoadCollectionData = rpc(106, 'LoadCollectionData', { afterId: i32(1), type: i32(2), limit: i32(3), zip: bool(4).opt }, 107, {
  items: list(of(1, CollectionData).as('hidden')),
  zipped: bytes(2).opt.as('hidden'),
})
export const StoreEvents = rpc(243, 'StoreEvents', { events: list(of(1, EventUnion)) })
