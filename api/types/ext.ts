import type { LongText } from './values'

/** One setting of a group, message or user, as the engine takes it. The value is always a text. */
export interface JsExt {
  content: 'string' | 'bool' | 'long'
  key: string
  /** For "bool" the text "true" or "false", for "long" decimal text. */
  value: string
}

/** Settings as the engine hands them out: flags as booleans, 64-bit values as decimal text, maps nested. */
export interface JsExtMap {
  [key: string]: string | boolean | LongText | JsExtMap | null
}

/** Settings to send along. Missing entries and entries of another form are left out; nothing left counts as none. */
export type ExtListArg = readonly (JsExt | null | undefined)[] | null
