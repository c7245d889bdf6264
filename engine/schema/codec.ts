// Records as data. One line declares a record; its static type, reader, writer, JSON and log line follow from it.
//
//   export const OutPeer = struct('OutPeer', { type: of(1, PeerType), id: i32(2), accessHash: i64(3).as('hidden') })
//   export type OutPeer = Of<typeof OutPeer>
//
//   const peer = OutPeer({ type: 'GROUP', id: 7, accessHash: 0n })     lists and optional fields may be left out
//   const bytes = encode(OutPeer, peer);  decode(OutPeer, bytes)       damaged bytes end in one CodecException
//   const moved = { ...peer, id: 8 }                                   records are plain read-only objects
//
// Numbers: `i64` is a bigint, `ms` an epoch time in milliseconds held as a number.
import { BinaryInput, BinaryOutput, CodecException, MAX_VALUES } from './binary'

export { CodecException } from './binary'

/** How a field shows in the log: not at all, as a fixed mask, or as something shorter than itself. */
export type Shown = 'plain' | 'hidden' | 'masked' | 'digest' | 'set' | 'count' | 'signed'

type Kind = 'number' | 'bytes'

/** A value on the wire. Numbers stand in the field itself, everything else behind its length. */
export interface Type<V> {
  readonly kind: Kind
  read(input: BinaryInput): V
  write(output: BinaryOutput, value: V): void
  /** What the JSON and log forms ask: the names of the pieces, not their values. */
  readonly form: Form
  readonly value?: V
}

export type Form =
  | { is: 'int' | 'long' | 'time' | 'bool' | 'double' | 'text' | 'bytes' | 'enum' }
  | { is: 'record'; record: AnyRecord }
  | { is: 'union'; member: (name: string) => { header: number; record: AnyRecord } | undefined }

export type Of<T> = T extends { readonly value?: infer V } ? Exclude<V, undefined> : never

export interface Field<V, Optional extends boolean = false, Many extends boolean = false> {
  readonly number: number
  readonly type: () => Type<unknown>
  readonly optional: boolean
  readonly many: boolean
  readonly shown: Shown
  /** Optional, and written only when set. */
  readonly opt: Field<V, true, Many>
  as(shown: Shown): Field<V, Optional, Many>
  readonly value?: V
  readonly isOptional?: Optional
  readonly isMany?: Many
}

// biome-ignore lint/suspicious/noExplicitAny: a table of fields of any type; the record's own type is inferred from it
type Fields = Record<string, Field<any, boolean, boolean>>
type ValueOf<F> = F extends Field<infer V, boolean, infer Many> ? (Many extends true ? readonly V[] : V) : never
type OptionalKeys<F> = { [K in keyof F]: F[K] extends Field<infer _V, true, boolean> ? K : never }[keyof F]
type ListKeys<F> = { [K in keyof F]: F[K] extends Field<infer _V, boolean, true> ? K : never }[keyof F]
type Flat<T> = { [K in keyof T]: T[K] }

export type Values<F> = Flat<
  { readonly [K in Exclude<keyof F, OptionalKeys<F>>]: ValueOf<F[K]> } & { readonly [K in OptionalKeys<F>]?: ValueOf<F[K]> | undefined }
>
/** What a caller gives to make a record: lists may be left out too. */
export type Given<F> = Flat<
  { readonly [K in Exclude<keyof F, OptionalKeys<F> | ListKeys<F>>]: ValueOf<F[K]> } & {
    readonly [K in OptionalKeys<F> | ListKeys<F>]?: ValueOf<F[K]> | undefined
  }
>
type Tagged<N extends string, F> = Flat<{ readonly $: N } & Values<F>>

export interface RecordType<V, G> extends Type<V> {
  (fields: G): V
  readonly name: string
  readonly word: string
  readonly header?: number
  readonly fields: readonly FieldPlan[]
  readonly keepsUnknown: boolean
}
// biome-ignore lint/suspicious/noExplicitAny: stands for records of every shape where only their fields' names matter
export type AnyRecord = RecordType<any, any>

interface FieldPlan {
  readonly name: string
  readonly number: number
  readonly type: Type<unknown>
  readonly optional: boolean
  readonly many: boolean
  readonly shown: Shown
}

// ---- Values -------------------------------------------------------------------------------------------------------

const number = <V>(is: 'int' | 'long' | 'time' | 'bool', read: Type<V>['read'], write: Type<V>['write']): Type<V> => ({
  kind: 'number',
  read,
  write,
  form: { is },
})

const int32 = number<number>(
  'int',
  (input) => input.toInt32(),
  (output, value) => output.writeInt(value),
)
const int64 = number<bigint>(
  'long',
  (input) => input.toBigInt(),
  (output, value) => output.writeLong(value),
)
/** The last moment that a date can hold: one after it would keep whatever shows it from being drawn. */
const LATEST = 8.64e15
const time = number<number>(
  'time',
  (input) => Math.max(-LATEST, Math.min(input.toNumber(), LATEST)),
  (output, value) => output.writeSafe(value),
)
const flag = number<boolean>(
  'bool',
  (input) => (input.low | input.high) !== 0,
  (output, value) => output.varint(value ? 1 : 0, 0),
)
const bits = new DataView(new ArrayBuffer(8))
const double: Type<number> = {
  kind: 'number',
  read(input) {
    bits.setInt32(0, input.high)
    bits.setInt32(4, input.low)
    return bits.getFloat64(0)
  },
  write(output, value) {
    bits.setFloat64(0, Number.isNaN(value) ? Number.NaN : value)
    output.writeInt32(bits.getInt32(0))
    output.writeInt32(bits.getInt32(4))
  },
  form: { is: 'double' },
}
const text: Type<string> = {
  kind: 'bytes',
  read: (input) => input.readString(),
  write(output, value) {
    if (typeof value !== 'string') throw new CodecException('Value can not be null')
    output.writeString(value)
  },
  form: { is: 'text' },
}
const raw: Type<Uint8Array> = {
  kind: 'bytes',
  read: (input) => input.readLengthPrefixedBytes(),
  write(output, value) {
    if (!(value instanceof Uint8Array)) throw new CodecException('Value can not be null')
    output.writeLengthPrefixedBytes(value)
  },
  form: { is: 'bytes' },
}

export const UNSUPPORTED_VALUE = 'UNSUPPORTED_VALUE'
export interface WireEnum<N extends string> extends Type<N | typeof UNSUPPORTED_VALUE> {
  readonly numbers: Readonly<Record<N, number>>
  name(number: number): N | typeof UNSUPPORTED_VALUE
}

/** A closed list of names. Any other number reads 'UNSUPPORTED_VALUE' and is written -1; an optional field reads 0 as unset. */
export function wireEnum<const N extends string>(numbers: Record<N, number>): WireEnum<N> {
  const names = new Map(Object.entries<number>(numbers).map(([name, code]) => [code, name as N]))
  return {
    kind: 'number',
    numbers,
    name: (code) => names.get(code) ?? UNSUPPORTED_VALUE,
    read: (input) => names.get(input.toInt32()) ?? UNSUPPORTED_VALUE,
    write(output, value) {
      const code = value === UNSUPPORTED_VALUE ? -1 : numbers[value]
      if (code === undefined) throw new CodecException(`Not a value of this kind: ${value}`)
      output.writeInt(code)
    },
    form: { is: 'enum' },
  }
}

// ---- Fields -------------------------------------------------------------------------------------------------------

function field<V>(plan: { number: number; type: () => Type<unknown>; optional?: boolean; many?: boolean; shown?: Shown }): Field<V> {
  return {
    number: plan.number,
    type: plan.type,
    optional: plan.optional ?? false,
    many: plan.many ?? false,
    shown: plan.shown ?? 'plain',
    get opt() {
      return field<V>({ ...plan, optional: true }) as unknown as Field<V, true>
    },
    as: (shown) => field<V>({ ...plan, shown }),
  }
}

export const i32 = (n: number): Field<number> => field({ number: n, type: () => int32 })
export const i64 = (n: number): Field<bigint> => field({ number: n, type: () => int64 })
export const ms = (n: number): Field<number> => field({ number: n, type: () => time })
export const bool = (n: number): Field<boolean> => field({ number: n, type: () => flag })
export const f64 = (n: number): Field<number> => field({ number: n, type: () => double })
export const str = (n: number): Field<string> => field({ number: n, type: () => text })
export const bytes = (n: number): Field<Uint8Array> => field({ number: n, type: () => raw })

/** A field of another record, a union or an enum. A type that is declared further down, or that holds itself, comes as a function. */
export function of<V>(n: number, type: Type<V> | (() => Type<V>)): Field<V> {
  return field({ number: n, type: 'kind' in type ? () => type as Type<unknown> : (type as () => Type<unknown>) })
}

export const list = <V>(of: Field<V>): Field<V, false, true> =>
  field<V>({ number: of.number, type: of.type, many: true, shown: of.shown }) as unknown as Field<V, false, true>

// ---- Records ------------------------------------------------------------------------------------------------------

const MAX_DEPTH = 64
const NONE: readonly never[] = Object.freeze([])
type Loose = Record<string | symbol, unknown>

/** Fields that a record of a later version brought; kept and written back. */
const unknownFields = Symbol('unknown fields')
type Unknowns = Map<number, (bigint | Uint8Array)[]>

export const hasUnknownFields = (record: object): boolean => unknownFields in record

let depth = 0
const deeper = () => {
  if (depth >= MAX_DEPTH) throw new CodecException('Nested too deep')
  depth++
}

interface Options {
  word?: string
  header?: number
  keep?: boolean
  /** Members beside the fields that don't travel, with their first values. */
  beside?: Record<string, unknown>
}

function record<N extends string, F extends Fields>(name: N, fields: F, options: Options = {}): RecordType<Tagged<N, F>, Given<F>> {
  type V = Tagged<N, F>
  const keep = options.keep ?? false
  const template: Loose = { $: name, ...options.beside }
  for (const key in fields) template[key] = fields[key]!.many ? NONE : undefined

  // Types may refer to records declared later, so the plan is made at the first use.
  let plans: FieldPlan[] | undefined
  let byNumber: (FieldPlan | undefined)[] = []
  let required = 0
  const plan = () => {
    plans = Object.entries(fields).map(([key, f]) => {
      if (byNumber[f.number]) throw new Error(`${name}: two fields have the number ${f.number}`)
      const made: FieldPlan = { name: key, number: f.number, type: f.type(), optional: f.optional, many: f.many, shown: f.shown }
      if (!f.many && !f.optional) required++
      byNumber[f.number] = made
      return made
    })
    // A dense array is quicker to index than one with holes.
    byNumber = Array.from({ length: byNumber.length }, (_, n) => byNumber[n])
    return plans
  }

  function readBody(input: BinaryInput): V {
    plans ?? plan()
    const made = { ...template }
    const { end } = input
    let missing = required
    let unknown: Unknowns | undefined
    while (input.position < end) {
      input.varint()
      const wire = input.low & 7
      const n = input.high === 0 ? input.low >>> 3 : (input.high << 29) | (input.low >>> 3)
      const known = byNumber[n]
      if (wire === 2) {
        if (known === undefined) {
          const value = input.readLengthPrefixedBytes()
          if (keep && n !== 0) unknown = retain(unknown, n, value)
          continue
        }
        if (known.type.kind !== 'bytes') throw new CodecException(`Expected type: long, got bytes in field #${n} of ${name}`)
      } else {
        input.number(wire)
        if (known === undefined) {
          if (keep && n !== 0) unknown = retain(unknown, n, input.toBigInt())
          continue
        }
        if (known.type.kind !== 'number') throw new CodecException(`Expected type: byte[], got a number in field #${n} of ${name}`)
      }
      if (known.many) {
        const value = known.type.read(input)
        const values = made[known.name] as unknown[]
        if ((values as unknown) === NONE) made[known.name] = [value]
        else values.push(value)
        continue
      }
      if (made[known.name] !== undefined) throw new CodecException(`Field #${n} of ${name} occurs twice`)
      if (known.optional) {
        if (known.type.form.is === 'enum' && (input.low | input.high) === 0) continue
      } else missing--
      made[known.name] = known.type.read(input)
    }
    if (missing > 0) {
      const lost = plans!.find((p) => !p.optional && !p.many && made[p.name] === undefined)
      throw new CodecException(`Unable to find field #${lost?.number} of ${name}`)
    }
    if (unknown) made[unknownFields] = unknown
    return made as V
  }

  function writeBody(output: BinaryOutput, value: V): void {
    const source = value as Loose
    for (const p of plans ?? plan()) {
      const v = source[p.name]
      if (p.many) {
        const values = (v ?? NONE) as unknown[]
        if (values.length > MAX_VALUES) throw new CodecException('Too many values')
        for (const one of values) writeField(output, p, one)
      } else if (v !== undefined && v !== null) writeField(output, p, v)
      else if (!p.optional) throw new CodecException(`${name}: ${p.name} is not set`)
    }
    const unknown = source[unknownFields] as Unknowns | undefined
    if (unknown) writeUnknown(output, unknown)
  }

  const make = (given: Given<F>): V => {
    const made: Loose = { ...template }
    const source = given as Loose
    for (const key in source) if (source[key] !== undefined) made[key] = source[key]
    return made as V
  }
  const type = Object.assign(make, {
    kind: 'bytes' as const,
    word: options.word ?? 'struct',
    header: options.header,
    keepsUnknown: keep,
    read(input: BinaryInput): V {
      const { end } = input
      const length = input.length()
      input.end = input.position + length
      deeper()
      try {
        return readBody(input)
      } finally {
        depth--
        input.end = end
      }
    },
    write(output: BinaryOutput, value: V): void {
      deeper()
      try {
        const start = output.open()
        writeBody(output, value)
        output.close(start)
      } finally {
        depth--
      }
    },
    readBody,
    writeBody,
  })
  Object.defineProperty(type, 'name', { value: name })
  Object.defineProperty(type, 'fields', { get: () => plans ?? plan() })
  Object.defineProperty(type, 'form', { value: { is: 'record', record: type } })
  return type as unknown as RecordType<V, Given<F>>
}

function writeField(output: BinaryOutput, p: FieldPlan, value: unknown): void {
  output.varint((p.number << 3) | (p.type.kind === 'bytes' ? 2 : p.type.form.is === 'double' ? 1 : 0), 0)
  p.type.write(output, value)
}

function retain(unknown: Unknowns | undefined, n: number, value: bigint | Uint8Array): Unknowns {
  const kept = unknown ?? new Map()
  const values = kept.get(n)
  if (values) values.push(value)
  else kept.set(n, [value])
  return kept
}

function writeUnknown(output: BinaryOutput, unknown: Unknowns): void {
  for (const [n, values] of [...unknown].sort(([a], [b]) => a - b)) {
    for (const value of values) {
      output.varint((n << 3) | (typeof value === 'bigint' ? 0 : 2), n >>> 29)
      if (typeof value === 'bigint') output.writeLong(value)
      else output.writeLengthPrefixedBytes(value)
    }
  }
}

interface Bodied<V> {
  readBody(input: BinaryInput): V
  writeBody(output: BinaryOutput, value: V): void
}

/** A record of any kind from bytes. Whatever is wrong with them ends in a CodecException. */
export function decode<V>(type: RecordType<V, never>, data: Uint8Array): V {
  // Every record that this file makes has both bodies.
  return (type as unknown as Bodied<V>).readBody(new BinaryInput(data))
}

/** One buffer serves one record after the other: making a new one costs more than filling it. */
let spare: BinaryOutput | undefined

export function encode<V>(type: RecordType<V, never>, value: V): Uint8Array {
  const output = spare ?? new BinaryOutput(4096)
  spare = undefined
  try {
    ;(type as unknown as Bodied<V>).writeBody(output, value)
    return output.toByteArray()
  } finally {
    output.clear()
    spare = output
  }
}

/** A plain record. 'keep' retains fields that this version doesn't know and writes them back after its own. */
export const struct = <N extends string, F extends Fields>(name: N, fields: F, keep?: 'keep') =>
  record(name, fields, { keep: keep === 'keep' })

// ---- Unions -------------------------------------------------------------------------------------------------------

/** A member of a later version; goes back as it came. */
export interface UnsupportedUnionMember {
  readonly $: 'Unsupported'
  readonly header: number
  readonly body: Uint8Array
}

/** One of several records, told apart by their numbers in this table. */
export function union<M extends Record<number, AnyRecord>>(members: () => M): Type<Of<M[keyof M]> | UnsupportedUnionMember> {
  type V = Of<M[keyof M]>
  let byHeader: Map<number, Bodied<V>> | undefined
  let byName = new Map<string, { header: number; record: AnyRecord }>()
  const plan = () => {
    const entries = Object.entries(members()).map(([header, type]) => [Number(header), type] as const)
    byName = new Map(entries.map(([header, type]) => [type.name, { header, record: type }]))
    byHeader = new Map(entries as unknown as [number, Bodied<V>][])
    return byHeader
  }
  return {
    kind: 'bytes',
    read(input) {
      // An envelope of two fields, the member's number and its body; the body is read where it lies.
      const { end } = input
      const stop = input.length() + input.position
      input.end = stop
      deeper()
      try {
        let header: number | undefined
        let from = -1
        let to = 0
        while (input.position < stop) {
          input.varint()
          const tag = input.low
          if ((tag & 7) === 2) {
            const length = input.length()
            if (tag === 18) {
              from = input.position
              to = from + length
            }
            input.position += length
          } else {
            input.number(tag & 7)
            if (tag >>> 3 === 1) header = input.toInt32()
          }
        }
        if (header === undefined || from < 0) throw new CodecException(`Unable to find field #${header === undefined ? 1 : 2}`)
        const member = (byHeader ?? plan()).get(header)
        if (!member) return { $: 'Unsupported', header, body: input.data.slice(from, to) }
        input.position = from
        input.end = to
        const value = member.readBody(input)
        input.position = stop
        return value
      } finally {
        depth--
        input.end = end
      }
    },
    write(output, given) {
      byHeader ?? plan()
      const value = given as { readonly $: string }
      const start = output.open()
      const unsupported = value.$ === 'Unsupported' ? (value as UnsupportedUnionMember) : undefined
      const header = unsupported?.header ?? byName.get(value.$)?.header
      if (header === undefined) throw new CodecException(`Not a member of this union: ${value.$}`)
      output.varint(8, 0)
      output.writeInt(header)
      output.varint(18, 0)
      if (unsupported) output.writeLengthPrefixedBytes(unsupported.body)
      else (byName.get(value.$)!.record as unknown as Type<V>).write(output, value as V)
      output.close(start)
    },
    form: {
      is: 'union',
      member(name) {
        byHeader ?? plan()
        return byName.get(name)
      },
    },
  }
}

// ---- What travels by header ---------------------------------------------------------------------------------------

/** What an answer-less request may come back with. */
export type Nothing = unknown

export interface AnswerType<V, G> extends RecordType<V, G> {
  readonly header: number
}

export interface Rpc<V, G, A> extends Omit<RecordType<V, G>, never> {
  (fields: G): V & Call<A>
  readonly header: number
  /** The record that answers this request; none where any success will do. */
  readonly answer: A extends object ? AnswerType<A, never> : undefined
}

/** A request ready to be sent; knows what answers it. */
export interface Call<A> {
  readonly $: string
  readonly answered?: A
}

const requestSide = new Map<number, AnyRecord>()
const updateSide = new Map<number, AnyRecord>()
const requests = new Map<string, Rpc<unknown, never, unknown>>()

function enter(table: Map<number, AnyRecord>, header: number, type: AnyRecord): void {
  const other = table.get(header)
  if (other) throw new Error(`Header ${header} belongs to ${other.name} and to ${type.name}`)
  table.set(header, type)
}

function headed<N extends string, F extends Fields>(
  table: typeof requestSide,
  word: string,
  header: number,
  name: N,
  fields: F,
  beside?: object,
) {
  const type = record(name, fields, { word, header, ...(beside && { beside: { ...beside } }) })
  enter(table, header, type as unknown as AnyRecord)
  return type as RecordType<Tagged<N, F>, Given<F>> & { readonly header: number }
}

/** An answer that several requests share. */
export const answer = <N extends string, F extends Fields>(header: number, name: N, fields: F) =>
  headed(requestSide, 'response', header, name, fields)

/** The parcel in which the service pushes an update. */
export const box = <N extends string, F extends Fields>(header: number, name: N, fields: F) =>
  headed(requestSide, 'update box', header, name, fields)

/** An update; its date comes with the box that carried it. */
export const update = <N extends string, F extends Fields>(header: number, name: N, fields: F) =>
  headed(updateSide, 'update', header, name, fields, { updateDate: 0 }) as RecordType<
    Flat<Tagged<N, F> & { readonly updateDate: number }>,
    Given<F>
  > & {
    readonly header: number
  }

/** A request and what answers it: a shared answer, or header and fields of its own, or nothing that the client reads. */
export function rpc<N extends string, F extends Fields>(header: number, name: N, fields: F): Rpc<Tagged<N, F>, Given<F>, Nothing>
export function rpc<N extends string, F extends Fields, A, G>(
  header: number,
  name: N,
  fields: F,
  shared: RecordType<A, G> & { readonly header: number },
): Rpc<Tagged<N, F>, Given<F>, A> & { readonly answer: AnswerType<A, G> }
export function rpc<N extends string, F extends Fields, T extends Fields>(
  header: number,
  name: N,
  fields: F,
  answerHeader: number,
  answerFields: T,
): Rpc<Tagged<N, F>, Given<F>, Tagged<N, T>> & { readonly answer: AnswerType<Tagged<N, T>, Given<T>> }
export function rpc(header: number, name: string, fields: Fields, answered?: number | AnyRecord, answerFields?: Fields): unknown {
  const type = headed(requestSide, 'rpc', header, name, fields)
  const own = typeof answered === 'number' ? headed(requestSide, 'tuple', answered, name, answerFields ?? {}) : answered
  const made = Object.assign(type, { answer: own })
  requests.set(name, made as unknown as Rpc<unknown, never, unknown>)
  return made
}

/** The request that a call was made from. */
export const requestOf = (call: Call<unknown>): Rpc<unknown, never, unknown> => {
  const found = requests.get(call.$)
  if (!found) throw new Error(`Not a request: ${call.$}`)
  return found
}

const byHeader = (table: Map<number, AnyRecord>, header: number, data: Uint8Array) => {
  const type = table.get(header)
  if (!type) throw new CodecException(`Unknown header ${header}`)
  return { type, value: decode(type as RecordType<{ readonly $: string }, never>, data) }
}

/** Requests, answers and update boxes. The modules that declare them must have been loaded (`./index` loads all). */
export const parseRpcByHeader = (header: number, data: Uint8Array) => byHeader(requestSide, header, data)
export const parseUpdateByHeader = (header: number, data: Uint8Array) => byHeader(updateSide, header, data)
/** Every record that has a header. */
export const catalogue = () => ({ requestSide: [...requestSide.values()], updateSide: [...updateSide.values()] })
