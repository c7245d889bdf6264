// The two readable forms of a record: exact JSON, in which updates reach the interface, and one line for the log.
import { md5 } from '@noble/hashes/legacy.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { base64Encode } from './binary'
import { type AnyRecord, type Form, hasUnknownFields, type RecordType, type Shown, type Type } from './codec'

// Invisible format characters, which must not hide in a text that people copy around.
const invisible = /[\u00AD\u0600-\u0603\u06DD\u070F\u17B4\u17B5\u200B-\u200F\u2028-\u202E\u2060-\u2064\u206A-\u206F\uFEFF\uFFF9-\uFFFB]/g

export const jsonText = (text: string): string =>
  JSON.stringify(text).replace(invisible, (c) => `\\u${c.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}`)

/** 64-bit numbers stand in it with all their digits, so it needs the exact reader, not JSON.parse. */
export function toJson<V>(type: Type<V>, value: V): string {
  return valueJson(type.form, value)
}

function recordJson(type: AnyRecord, value: Record<string, unknown>, member?: number): string {
  const parts = type.fields.map(({ name, many, type: { form } }) => {
    const v = value[name]
    return `"${name}":${many ? `[${(v as unknown[]).map((one) => valueJson(form, one)).join(',')}]` : valueJson(form, v)}`
  })
  if (member !== undefined) parts.push(`"header":${member}`)
  if (type.word === 'update') parts.push(`"headerKey":${type.header}`, `"updateDate":${value.updateDate}`)
  parts.push(`"unmappedObjects":${hasUnknownFields(value) ? '{}' : 'null'}`)
  return `{${parts.join(',')}}`
}

function valueJson(form: Form, value: unknown): string {
  if (value === undefined || value === null) return 'null'
  switch (form.is) {
    case 'text':
    case 'enum':
      return jsonText(value as string)
    case 'bytes':
      return `"${base64Encode(value as Uint8Array)}"`
    case 'record':
      return recordJson(form.record, value as Record<string, unknown>)
    case 'union': {
      const found = form.member((value as { $: string }).$)
      if (found) return recordJson(found.record, value as Record<string, unknown>, found.header)
      return `{"header":${(value as { header: number }).header},"unmappedObjects":null}`
    }
    default:
      return String(value)
  }
}

/** One line for the log. Secrets show masked, and what an entry leaves out never reaches it. */
export function logLine<V>(type: RecordType<V, never>, value: V): string {
  return recordLine(type as unknown as AnyRecord, value as Record<string, unknown>)
}

/** The same for one of several records. */
export const unionLine = <V>(type: Type<V>, value: V): string => valueLine(type.form, 'plain', value)

function recordLine(type: AnyRecord, value: Record<string, unknown>): string {
  // The answer of a single request shows no fields: they would fill the log with whole pages of history.
  const shown = type.word === 'tuple' ? [] : type.fields.filter((f) => f.shown !== 'hidden')
  const parts = shown.map(({ name, many, shown, type: { form } }) => {
    const v = value[name]
    if (!many) return `${name}=${valueLine(form, shown, v)}`
    const values = v as unknown[]
    return `${name}=${shown === 'count' ? values.length : `[${values.map((one) => valueLine(form, shown, one)).join(', ')}]`}`
  })
  return `${type.word} ${type.name}{${parts.join(', ')}}`
}

function valueLine(form: Form, shown: Shown, value: unknown): string {
  const isSet = value !== undefined && value !== null
  if (shown === 'set') return isSet ? 'set' : 'empty'
  if (!isSet) return 'null'
  if (shown === 'masked') return '***'
  switch (form.is) {
    case 'bytes': {
      const data = value as Uint8Array
      if (shown === 'digest') return bytesToHex(md5(data))
      return shown === 'signed' ? new Int8Array(data).join(',') : bytesToHex(data)
    }
    case 'record':
      return recordLine(form.record, value as Record<string, unknown>)
    case 'union': {
      const found = form.member((value as { $: string }).$)
      return found ? recordLine(found.record, value as Record<string, unknown>) : `unknown member ${(value as { header: number }).header}`
    }
    case 'text':
      return short(value as string)
    default:
      return String(value)
  }
}

const LONGEST_SHOWN = 200

/** The settings of a group can hold a megabyte. */
const short = (text: string): string =>
  text.length > LONGEST_SHOWN ? `${text.slice(0, LONGEST_SHOWN)}… (${text.length} characters)` : text
