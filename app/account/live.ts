/*
 * Turns three deliveries of `Api` into stores and hooks for components. A store binds its delivery
 * for those who follow it; its second function gives the value to go by before one has come, such
 * as 'online'.
 */
import { Api, type ConnectState, type JsContact, type JsStickerPack } from '../../api'
import { follow, useStore } from '../state'

export const ConnectionStore = follow<ConnectState>(
  (deliver) => Api.bindConnectState(deliver),
  () => 'online',
)
export const ContactStore = follow<readonly JsContact[]>(
  (deliver) => Api.bindContacts(deliver),
  () => [],
)
export const StickersStore = follow<readonly JsStickerPack[]>(
  (deliver) => Api.bindStickerPacks(deliver),
  () => [],
)

export const useConnection = (): ConnectState => useStore(ConnectionStore)
/** The contact list, in the order of names. */
export const useContacts = (): readonly JsContact[] => useStore(ContactStore)
export const useStickerPacks = (): readonly JsStickerPack[] => useStore(StickersStore)
