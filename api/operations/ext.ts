import type { JsExt, LongText, OptionalLong, PeerArg } from '../types'

/** Promises reject with a `JsError`, and with no value when the entry is of no known form; nothing is sent then. */
export interface ExtOperations {
  createExtString: (key: string, value: string) => JsExt
  /** `value` is the text "true" or "false". */
  createExtBool: (key: string, value: string) => JsExt
  createExtLong: (key: string, value: LongText) => JsExt
  addGroupExt: (gid: number, entry: JsExt) => Promise<void>
  removeGroupExt: (gid: number, key: string) => Promise<void>
  /** Null without a rid. */
  addMessageExt: (peer: PeerArg, rid: OptionalLong, entry: JsExt) => Promise<void> | null
  removeMessageExt: (peer: PeerArg, rid: OptionalLong, key: string) => Promise<void> | null

  // ---- For other programs: no screen calls these.

  /** The server changes the own user whatever `uid` says. */
  addUserExt: (uid: number, entry: JsExt) => Promise<void>
  removeUserExt: (uid: number, key: string) => Promise<void>
}
