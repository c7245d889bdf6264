import { parseLong } from '../../api/exact-json'
import type { ExtListArg, JsExtMap } from '../../api/types'
import * as api from '../schema'

/** Settings by their keys. The keys are others' words, so the object is made from entries, which leave prototypes alone. */
export const toExt = (ext: api.MapValue | undefined): JsExtMap | null =>
  ext ? Object.fromEntries(ext.items.map(({ key, value }) => [key, plainValue(value)])) : null

function plainValue(value: api.RawValueUnion): JsExtMap[string] {
  switch (value.$) {
    case 'StringValue':
      return value.text
    case 'BoolValue':
      return value.value
    case 'LongValue':
      return value.value.toString()
    case 'MapValue':
      return toExt(value)
    default:
      return null
  }
}

/** Entries of another form are left out; nothing left counts as none. */
export function extFromJs(entries: ExtListArg | undefined): api.MapValue | undefined {
  const items = (entries ?? []).flatMap((entry) => {
    const value = entry && recordValue(entry.content, entry.value)
    return value ? [api.MapValueItem({ key: entry.key, value })] : []
  })
  return items.length > 0 ? api.MapValue({ items }) : undefined
}

function recordValue(kind: string, value: string): api.RawValueUnion | undefined {
  if (kind === 'string') return api.StringValue({ text: value })
  if (kind === 'bool') return api.BoolValue({ value: String(value).toLowerCase() === 'true' })
  if (kind !== 'long') return undefined
  const long = parseLong(value)
  if (long === null) throw new Error(`Not a number: ${value}`)
  return api.LongValue({ value: long })
}
