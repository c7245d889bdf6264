import { gzipSync } from 'node:zlib'
import { Void } from '../engine/schema/answers'
import { type AnyRecord, CodecException, decode, encode, type RecordType } from '../engine/schema/codec'
import { carryOut } from './changes'
import { type Context, refuse, type Service, type Visitor } from './service'
import type { Session } from './sessions'

export interface Handler {
  readonly header: number
  readonly request: AnyRecord
  readonly answer: AnyRecord | undefined
  readonly forVisitors: boolean
  run(context: Context | Visitor, request: unknown): unknown
}

// A request's record knows what answers it. Where a client reads no answer, a handler may return what it likes.
type Answered<R> = R extends { readonly answer: { readonly value?: infer A } } ? Exclude<A, undefined> : unknown
type Asked<R> = R extends { readonly value?: infer V } ? Exclude<V, undefined> : never

const handler = (type: { readonly header: number }, forVisitors: boolean, run: Handler['run']): Handler => {
  const request = type as unknown as AnyRecord & { answer?: AnyRecord } // every request is such a record
  return { header: type.header, request, answer: request.answer, forVisitors, run }
}

/** What the gateway does for a request of somebody who is logged in. It runs in one transaction: all of it, or nothing. */
export const on = <R extends { readonly header: number }>(type: R, run: (context: Context, request: Asked<R>) => Answered<R>): Handler =>
  handler(type, false, run as Handler['run'])

/** The same for those who may not be logged in yet. */
export const onVisit = <R extends { readonly header: number }>(
  type: R,
  run: (visitor: Visitor, request: Asked<R>) => Answered<R>,
): Handler => handler(type, true, run as Handler['run'])

const PACKED_FROM = 100_000

/** A request is short, unless it brings contents or settings. */
const LONGEST_REQUEST = 100_000
const LONG = /^(SendMessage|UpdateMessage|AddMessageExt|AddGroupExt|AddMyExt|CreateGroup|EditParameter|PostToEventBus)$/

export interface Reply {
  header: number
  body: Uint8Array
}

export class Handlers {
  private readonly byHeader: Map<number, Handler>

  constructor(handlers: Handler[]) {
    this.byHeader = new Map(handlers.map((one) => [one.header, one]))
  }

  /** Carries out one request. Every request is answered, if only with an error. */
  answer(service: Service, session: Session, header: number, body: Uint8Array): Reply {
    const found = this.byHeader.get(header)
    if (!found) return refuse('METHOD_UNKNOWN', `This gateway doesn't answer request ${header}`)
    if (body.length > LONGEST_REQUEST && !LONG.test(found.request.name)) return refuse('TEXT_TOO_LONG')
    const { store } = service
    const login = store.get<{ id: number; user: number; ended: number }>(
      'SELECT id, user, ended FROM logins WHERE auth = ?',
      session.authId,
    )
    const visitor: Visitor = { service, session }
    if (!found.forVisitors && login?.ended !== 0) {
      // Only a login that was really ended may hear this: the client forgets everything and starts over.
      return login ? refuse('USER_NOT_AUTHORIZED', 'This login was ended', 403) : refuse('NOT_LOGGED_IN')
    }
    return carryOut(service, () => {
      const request = readRequest(found, body)
      const context = found.forVisitors ? visitor : { ...visitor, store, me: login!.user, login: login!.id }
      const result = found.run(context, request)
      if (!found.answer) return { header: Void.header, body: encode(Void, Void({})) }
      return { header: found.answer.header!, body: packed(found.answer, encode(found.answer, result), request) }
    })
  }
}

/** Long lists travel packed where the client offers it; the settings of some groups alone would not fit otherwise. */
function packed(type: AnyRecord, body: Uint8Array, request: unknown): Uint8Array {
  const field = type.fields.find(({ name }) => name === 'zippedBody' || name === 'zipped')
  if (!field || body.length < PACKED_FROM || !(request as { zip?: boolean }).zip) return body
  return encode(type, type({ [field.name]: new Uint8Array(gzipSync(body)) }))
}

function readRequest(found: Handler, body: Uint8Array): unknown {
  try {
    return decode(found.request, body)
  } catch (error) {
    if (error instanceof CodecException) return refuse('REQUEST_DAMAGED', error.message)
    throw error
  }
}

/** A request that may come again under the same random id is carried out once; the second time brings the same answer. */
export function once<A>(
  context: Context,
  type: { readonly header: number; readonly answer: RecordType<A, never> },
  rid: bigint,
  work: () => A,
): A {
  const { store, me } = context
  const before = store.get<{ answer: Uint8Array }>(
    'SELECT answer FROM answers WHERE user = ? AND header = ? AND rid = ?',
    me,
    type.header,
    rid,
  )
  if (before) return decode(type.answer, before.answer)
  const answer = work()
  store.run('INSERT INTO answers (user, header, rid, answer) VALUES (?, ?, ?, ?)', me, type.header, rid, encode(type.answer, answer))
  return answer
}
