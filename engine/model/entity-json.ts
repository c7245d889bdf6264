// Entities reach the interface as JSON text in which 64-bit numbers stand with all their digits.
import { base64Encode } from '../schema/binary'
import type { Type } from '../schema/codec'
import { jsonText, toJson } from '../schema/forms'

/** A part that is JSON text already. */
class Written {
  constructor(readonly text: string) {}
}

export const written = (text: string | undefined): Written | null => (text === undefined ? null : new Written(text))

/** A record of the service inside an entity. */
export const apiJson = <V>(type: Type<V>, value: V | undefined): Written | null =>
  value === undefined ? null : new Written(toJson(type, value))

/** Every member is written, what is not set as null; a map as an object under its ids. The names are our own, so none needs escapes. */
export function entityJson(value: unknown): string {
  if (value === undefined || value === null) return 'null'
  if (typeof value === 'string') return jsonText(value)
  if (typeof value === 'number') return Number.isFinite(value) ? String(value) : 'null'
  if (typeof value !== 'object') return String(value)
  if (value instanceof Written) return value.text
  if (value instanceof Uint8Array) return `"${base64Encode(value)}"`
  if (Array.isArray(value)) return `[${value.map(entityJson).join(',')}]`
  const members = value instanceof Map ? [...value] : Object.entries(value)
  return `{${members.map(([name, member]) => `"${name}":${entityJson(member)}`).join(',')}}`
}
