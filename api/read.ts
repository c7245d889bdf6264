import type { Json } from './exact-json'

// Readers of JSON that other programs wrote. Each takes whatever stands there, and none fails. What they agree on:
// - a list or record is no text and no number, and a list is no record;
// - an endless number ("1e999") is none, since it would spoil every sum;
// - 0 is no id and no point in time: that is how many programs write "none".

export type JsonRecord = Readonly<Record<string, Json>>

export const isRecord = (value: unknown): value is JsonRecord => typeof value === 'object' && value !== null && !Array.isArray(value)

export const textOrNull = (value: unknown): string | null =>
  value === undefined || value === null || typeof value === 'object' ? null : String(value)
export const text = (value: unknown): string => textOrNull(value) ?? ''

export function numberOrNull(value: unknown): number | null {
  const read = Number(textOrNull(value) || Number.NaN)
  return Number.isFinite(read) ? read : null
}
export const number = (value: unknown): number => numberOrNull(value) ?? 0

/** An id, date or sort key as decimal text, which no length rounds; empty for none. */
export const long = (value: unknown): string => (Number(text(value)) === 0 ? '' : text(value))

/** So far from its beginning a calendar can count. */
const FARTHEST = 8.64e15
/** Epoch milliseconds. */
export function timeOrNull(value: unknown): number | null {
  const time = number(value)
  return time !== 0 && Math.abs(time) <= FARTHEST ? time : null
}

export const flag = (value: unknown): boolean => value === true || value === 'true'

export const record = (value: unknown): JsonRecord => (isRecord(value) ? value : {})
export const list = (value: unknown): readonly Json[] => (Array.isArray(value) ? value : [])

/** The ids of people, each once. */
export const people = (value: unknown): readonly number[] =>
  [...new Set(list(value).map(number))].filter((id) => Number.isSafeInteger(id) && id > 0)

/** All that a text message says. Some programs write the words in another form alone, or on cards that hang below them. */
export function wordsIn({ text: plain, ext }: { readonly text?: unknown; readonly ext?: unknown }): string {
  const { markdown, text: styled, attaches } = record(ext)
  const words = text(plain) || text(markdown) || text(styled)
  const cards = list(attaches).flatMap((attach) => {
    const card = record(attach)
    const fields = list(card.fields).map((field) => {
      const { title, value } = record(field)
      return [title, value].map(text).filter(Boolean).join(': ')
    })
    return [text(card.title), text(card.text), ...fields]
  })
  return [...new Set([words, ...cards])].filter(Boolean).join('\n')
}
