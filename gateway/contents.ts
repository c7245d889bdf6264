import { gunzipSync, gzipSync } from 'node:zlib'
import { parseJson } from '../api/exact-json'
import { searchText } from '../api/search'
import { decode, encode, of, struct } from '../engine/schema/codec'
import { JsonMessage, MessageContentUnion } from '../engine/schema/structs'

const Stored = struct('Stored', { content: of(1, MessageContentUnion) })

export const writeContent = (content: MessageContentUnion): Uint8Array => encode(Stored, Stored({ content }))
export const readContent = (bytes: Uint8Array): MessageContentUnion => decode(Stored, bytes).content

/** What history filters and searches ask of a message. */
export interface Summary {
  readonly kind: string
  readonly dataType?: string | undefined
  readonly text: string
  readonly hasLink: boolean
}

const LINK = /https?:\/\/|www\./i
/** Longer texts travel packed. */
const PACKED_FROM = 4096
const LARGEST = 8 * 1024 * 1024

export function summaryOf(content: MessageContentUnion): Summary {
  if (content.$ === 'TextMessage') return summary('text', content.text)
  if (content.$ === 'ServiceMessage') return { kind: 'service', text: '', hasLink: false }
  if (content.$ === 'StickerMessage') return { kind: 'sticker', text: '', hasLink: false }
  if (content.$ === 'DocumentMessage') {
    const kinds: Record<string, string> = {
      DocumentExPhoto: 'photo',
      DocumentExVideo: 'video',
      DocumentExVoice: 'voice',
      DocumentExAnimation: 'animation',
    }
    return summary(kinds[content.ext?.$ ?? ''] ?? 'document', `${content.name} ${content.caption?.text ?? ''}`)
  }
  if (content.$ !== 'JsonMessage') return { kind: 'other', text: '', hasLink: false }
  const { dataType, data } = itemIn(content)
  const words = data && ['text', 'title', 'description', 'name'].map((key) => data[key]).filter((value) => typeof value === 'string')
  return { ...summary('json', words ? [...new Set(words)].join(' ') : ''), dataType }
}

const summary = (kind: string, text: string): Summary => ({ kind, text: searchText(text), hasLink: LINK.test(text) })

/** The JSON text of a message, unpacked; none when it can't be read. */
export function jsonOf(content: JsonMessage): string | undefined {
  if (!content.compress) return content.rawJson
  try {
    return gunzipSync(content.rawBytes ?? new Uint8Array(), { maxOutputLength: LARGEST }).toString('utf8')
  } catch {
    return undefined // damaged, or made to burst
  }
}

export const jsonMessage = (text: string): JsonMessage =>
  text.length > PACKED_FROM
    ? JsonMessage({ rawJson: '', compress: 'gz', rawBytes: new Uint8Array(gzipSync(text)) })
    : JsonMessage({ rawJson: text })

interface Item {
  dataType?: string
  data?: { [key: string]: unknown }
}

export function itemIn(content: JsonMessage): Item {
  const text = jsonOf(content)
  if (text === undefined) return {}
  try {
    const value = parseJson(text)
    if (typeof value !== 'object' || value === null || Array.isArray(value)) return {}
    const { dataType, data } = value
    return {
      ...(typeof dataType === 'string' && { dataType }),
      ...(typeof data === 'object' && data !== null && !Array.isArray(data) && { data }),
    }
  } catch {
    return {}
  }
}

/** Puts the item's number into its data. The rest of the text stays as it was written, digit for digit. */
export function withNumber(content: JsonMessage, number: number): JsonMessage {
  const text = jsonOf(content)!
  const place = /"(?:[^"\\]|\\.)*"|[{}[\]]/gs
  let depth = 0
  for (let token = place.exec(text); token; token = place.exec(text)) {
    if (token[0] === '{' || token[0] === '[') depth++
    else if (token[0] === '}' || token[0] === ']') depth--
    else if (depth === 1 && token[0] === '"data"') {
      const opening = /^\s*:\s*\{(\s*\})?/.exec(text.slice(place.lastIndex))
      if (!opening) continue
      const at = text.indexOf('{', place.lastIndex) + 1
      return jsonMessage(`${text.slice(0, at)}"num":${number}${opening[1] ? '' : ','}${text.slice(at)}`)
    }
  }
  return content
}
