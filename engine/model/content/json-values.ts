// Members of JSON texts that others wrote. Numbers come as numbers or as texts; null is as good as missing.
import { type Json, parseLong, writeJson } from '../../../api/exact-json'

export type JsonObject = { readonly [name: string]: Json }
type Member = Json | undefined

/**
 * `typeof` gives 'object' for null and for lists too, so both are ruled out by hand.
 */
export const asObject = (value: Member): JsonObject | undefined =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? value : undefined

export const asList = (value: Member): readonly Json[] | undefined => (Array.isArray(value) ? value : undefined)

/**
 * A text comes back without quotes; a number, flag, list or object comes back as its JSON text.
 */
export const asText = (value: Member): string | undefined =>
  value === undefined || value === null ? undefined : typeof value === 'string' ? value : writeJson(value)

export function asDouble(value: Member): number | undefined {
  // `Number('')` and `Number(' ')` are 0, so a blank text is sent to NaN first and ends as
  // undefined, as '12abc' does.
  const number = typeof value === 'number' ? value : typeof value === 'string' && value.trim() !== '' ? Number(value) : Number.NaN
  return Number.isFinite(number) ? number : undefined
}

/**
 * Cuts towards zero: '-2.7' gives -2.
 */
export function asInteger(value: Member): number | undefined {
  const number = asDouble(value)
  return number === undefined ? undefined : Math.trunc(number)
}

export function asLong(value: Member): bigint | undefined {
  if (typeof value === 'string') {
    // Digits are read exactly first, because a double can't hold every integer above 2 ** 53:
    // '9007199254740993' would turn into 9007199254740992.
    const exact = parseLong(value)
    if (exact !== null) return exact
  }
  const number = asInteger(value)
  // `BigInt` throws on fractions and on NaN, which `asInteger` has already removed.
  return number === undefined || Math.abs(number) > 2 ** 63 ? undefined : BigInt.asIntN(64, BigInt(number))
}

/**
 * Missing members, numbers and texts such as '1' count as false; 'TRUE' counts as true.
 */
export const asFlag = (value: Member): boolean => value === true || (typeof value === 'string' && value.toLowerCase() === 'true')

/** For members that an item can't do without. */
export function need<V>(value: V | undefined, name: string): V {
  if (value === undefined) throw new Error(`No value for ${name}`)
  return value
}

/** Lists without entries count as none. */
export const someOf = <V>(value: Member, read: (one: Json) => V): readonly V[] | undefined => {
  const values = asList(value)
  return values?.length ? values.map(read) : undefined
}
