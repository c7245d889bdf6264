// How values look on their way through `Api`. Two rules hold for every shape in this folder:
// a 64-bit number travels as decimal text, and a date as epoch milliseconds. The `fullDate` of
// messages and dialogs and the dates in entity events are the exception: they are `Date` objects.

/** A 64-bit number as decimal text, exact beyond what a `number` can hold. */
export type LongText = string

/** What callers may pass where the engine reads a 64-bit number. */
export type LongArg = LongText | number

/** The same where the value may be left out: null and the empty text count as none. */
export type OptionalLong = LongArg | null

/** JSON in which 64-bit values may stand as bare numbers: read and write it with the exact JSON functions only. */
export type JsonText = string

/** Bytes in Base64. */
export type Base64Text = string

/** A flag that may also be absent. Any text but "true", in whatever letter case, counts as false; the empty text as absent. */
export type FlagArg = boolean | string | null

/** What nearly every promise of `Api` rejects with. */
export interface JsError {
  /** The server's tag, such as "PHONE_CODE_EXPIRED"; "INTERNAL_ERROR" for a failure that isn't the server's. */
  tag: string
  message: string
}

export interface BindingHandle {
  /** Ends the deliveries. Calling it again does nothing. */
  unbind(): void
}

export interface KeyValue {
  key: string
  value: string
}
