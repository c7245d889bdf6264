import { gunzipSync, gzipSync } from 'node:zlib'
import { type Json, parseJson, writeJson } from '../api/exact-json'
import { itemWords } from '../api/items'
import { LARGEST_ITEM_BYTES } from '../api/limits'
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
  const { dataType, data = {} } = itemIn(content)
  return { ...summary('json', itemWords(data).join(' ')), dataType }
}

const summary = (kind: string, text: string): Summary => ({ kind, text: searchText(text), hasLink: LINK.test(text) })

/** What was unpacked stays with its record: a message is read for its size, its rights and its words. */
const texts = new WeakMap<JsonMessage, string | undefined>()

/** The JSON text of a message, unpacked; none when it can't be read. */
export function jsonOf(content: JsonMessage): string | undefined {
  if (!content.compress) return content.rawJson
  if (!texts.has(content)) texts.set(content, unpacked(content.rawBytes ?? new Uint8Array()))
  return texts.get(content)
}

function unpacked(bytes: Uint8Array): string | undefined {
  try {
    return gunzipSync(bytes, { maxOutputLength: LARGEST_ITEM_BYTES }).toString('utf8')
  } catch {
    return undefined // damaged, or made to burst
  }
}

/** What a client has to read of a content besides the bytes that travel. */
export const hiddenSize = (content: MessageContentUnion | undefined): number =>
  content?.$ === 'JsonMessage' && content.compress ? (jsonOf(content)?.length ?? LARGEST_ITEM_BYTES) : 0

export const jsonMessage = (text: string): JsonMessage =>
  text.length > PACKED_FROM
    ? JsonMessage({ rawJson: '', compress: 'gz', rawBytes: new Uint8Array(gzipSync(text)) })
    : JsonMessage({ rawJson: text })

export type Data = { readonly [name: string]: Json }

interface Item {
  dataType?: string
  data?: Data
}

const items = new WeakMap<JsonMessage, Item>()

export function itemIn(content: JsonMessage): Item {
  let item = items.get(content)
  if (!item) items.set(content, (item = readItem(jsonOf(content))))
  return item
}

function readItem(text: string | undefined): Item {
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

// ---- Changing single fields ---------------------------------------------------------------------------------------------

interface Member {
  name: string
  /** Where its value begins and ends in the text. */
  from: number
  to: number
}

const TOKEN = /"[^"\\]*(?:\\[\s\S][^"\\]*)*"|[{}[\],:]/g

/** The members of the object that begins at this place of a valid JSON text. */
function membersAt(text: string, open: number): { members: Member[]; end: number } {
  const members: Member[] = []
  let member: Member | undefined
  let depth = 0
  const token = new RegExp(TOKEN)
  token.lastIndex = open + 1
  for (let found = token.exec(text); found; found = token.exec(text)) {
    const [mark] = found
    const ends = mark === '}' || mark === ']'
    if (depth === 0 && (mark === ',' || ends)) {
      if (member) members.push({ ...member, to: found.index })
      if (ends) return { members, end: found.index }
      member = undefined
    } else if (depth === 0 && mark === ':') member!.from = token.lastIndex
    else if (depth === 0 && !member) member = { name: JSON.parse(mark) as string, from: 0, to: 0 }
    else if (mark === '{' || mark === '[') depth++
    else if (ends) depth--
  }
  throw new SyntaxError('The JSON text has no end')
}

/** Where the data of an item stand in its text. Of two members with one name the last one counts, as everywhere. */
function dataIn(text: string): { open: number; end: number; members: Member[] } {
  const data = membersAt(text, text.indexOf('{')).members.findLast(({ name }) => name === 'data')!
  const open = text.indexOf('{', data.from)
  return { open, ...membersAt(text, open) }
}

/** The text of an item. Another program may have sent one whose data are a list, or missing: it counts as empty. */
const itemText = (content: JsonMessage): string =>
  itemIn(content).data ? jsonOf(content)! : JSON.stringify({ dataType: itemIn(content).dataType, data: {} })

/** A field of an item's data as it is written, digit for digit. */
export function writtenField(content: JsonMessage, name: string): string | undefined {
  const text = itemText(content)
  const member = dataIn(text).members.findLast((one) => one.name === name)
  return member && text.slice(member.from, member.to).trim()
}

/** Writes fields into an item's data, or takes them out. The rest of the text stays as it was written, digit for digit. */
export function withFields(content: JsonMessage, fields: ReadonlyMap<string, string | undefined>): JsonMessage {
  if (fields.size === 0) return content
  const text = itemText(content)
  const { open, end, members } = dataIn(text)
  const all = [
    ...[...fields].filter(([, value]) => value !== undefined),
    ...members.filter(({ name }) => !fields.has(name)).map(({ name, from, to }) => [name, text.slice(from, to)] as const),
  ]
  const written = all.map(([name, value]) => `${JSON.stringify(name)}:${value}`)
  return jsonMessage(`${text.slice(0, open + 1)}${written.join(',')}${text.slice(end)}`)
}

/** An item with these fields alone, each as it is written. */
export function withOnly(content: JsonMessage, names: ReadonlySet<string>): JsonMessage {
  const text = itemText(content)
  const fields = new Map(dataIn(text).members.flatMap(({ name, from, to }) => (names.has(name) ? [[name, text.slice(from, to)]] : [])))
  const written = [...fields].map(([name, value]) => `${JSON.stringify(name)}:${value}`)
  return jsonMessage(`{"dataType":${JSON.stringify(itemIn(content).dataType)},"data":{${written.join(',')}}}`)
}

const BEGINNING = 600

/** As much of a long message as an answer to it shows: the first words, and of an item what is short. */
export function beginningOf(content: MessageContentUnion): MessageContentUnion {
  // Without half a character at its end.
  const cut = (text: string) => text.slice(0, BEGINNING).replace(/[\uD800-\uDBFF]$/, '')
  if (content.$ === 'TextMessage') return { ...content, text: cut(content.text) }
  if (content.$ === 'DocumentMessage' && content.caption)
    return { ...content, caption: { ...content.caption, text: cut(content.caption.text) } }
  if (content.$ !== 'JsonMessage') return content
  const long = Object.entries(itemIn(content).data ?? {}).filter(([, value]) => writeJson(value).length > BEGINNING)
  return withFields(content, new Map(long.map(([name]) => [name, undefined])))
}

/**
 * Whether a message says nothing but what another one does. Programs write an item anew when they send it on: they may leave out fields that
 * they don't know, and write a long number as a text.
 */
export function saysNothingElse(sent: MessageContentUnion, source: MessageContentUnion): boolean {
  if (sent.$ === 'TextMessage' && source.$ === sent.$) return sent.text === source.text
  if (sent.$ === 'DocumentMessage' && source.$ === sent.$) {
    const words = ({ caption }: typeof sent) => caption?.text ?? ''
    return sent.fileId === source.fileId && sent.name === source.name && words(sent) === words(source)
  }
  if (sent.$ !== 'JsonMessage' || source.$ !== sent.$) return Buffer.compare(writeContent(sent), writeContent(source)) === 0
  const [one, other] = [itemIn(sent), itemIn(source)]
  return one.dataType === other.dataType && isPartOf(one.data, other.data)
}

function isPartOf(value: Json | undefined, whole: Json | undefined): boolean {
  if (value === undefined || value === null || value === '') return true
  if (typeof value !== 'object') return typeof whole !== 'object' && String(value) === String(whole)
  if (typeof whole !== 'object' || whole === null || Array.isArray(value) !== Array.isArray(whole)) return false
  return Object.entries(value).every(([name, one]) => isPartOf(one, Object.hasOwn(whole, name) ? (whole as Data)[name] : undefined))
}

export const record = (value: Json | undefined): Data => (typeof value === 'object' && value !== null && !Array.isArray(value) ? value : {})

/** Lists and records stand in items and settings as they are, or as their JSON text. */
export function read(value: Json | undefined): Json | undefined {
  if (typeof value !== 'string') return value
  try {
    return parseJson(value)
  } catch {
    return undefined
  }
}
export const rowsIn = (value: Json | undefined): Data[] => {
  const rows = read(value)
  return Array.isArray(rows) ? rows.map(record) : []
}
export const textOf = (value: Json | undefined): string => (value === undefined || value === null ? '' : String(value))
