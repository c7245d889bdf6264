import type {
  JsCollectionItem,
  JsCount,
  JsDialogSearchPage,
  JsMessageResult,
  JsPeerResult,
  JsStickerPack,
  JsUser,
  LongArg,
  OptionalLong,
  PeerArg,
} from '../types'

/** Stickers, search on the server, and the collections that the service keeps. Promises reject with a `JsError`. */
export interface SearchOperations {
  getStickerPack: (id: number, accessHash: LongArg) => Promise<JsStickerPack>
  /** The own packs change when the server says so. */
  addStickerPack: (id: number, accessHash: LongArg) => void
  removeStickerPack: (id: number, accessHash: LongArg) => void
  findPeers: (query: string) => Promise<readonly JsPeerResult[]>
  /** By name or phone number. */
  findUsers: (query: string | number) => Promise<readonly JsUser[]>
  findAllText: (peer: PeerArg, query: string) => Promise<readonly JsMessageResult[]>
  /** What a web channel holds for the own user. */
  getData: (gid: number) => Promise<string>
  /** Goes on after the record `afterId`; 0 starts from the first. */
  loadCollectionData: (afterId: number, type: number, limit: number, zip?: boolean | null) => Promise<readonly JsCollectionItem[]>

  // ---- For other programs: no screen calls these.

  findAllDocs: (peer: PeerArg) => Promise<readonly JsMessageResult[]>
  findAllLinks: (peer: PeerArg) => Promise<readonly JsMessageResult[]>
  findAllPhotos: (peer: PeerArg) => Promise<readonly JsMessageResult[]>
  searchInDialog: (peer: PeerArg, phrase: string, offset: number, limit: number, parentId?: OptionalLong) => Promise<JsDialogSearchPage>
  getCollectionDataCount: (type: number) => Promise<JsCount>
}
