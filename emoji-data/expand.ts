/** One emoji of the catalogue. */
export interface Emoji {
  /** Its first short name. */
  id: string
  names: readonly string[]
  native: string
  /** Code points in lower-case hexadecimal, joined by "-". */
  image: string
}

export interface EmojiCategory {
  id: string
  name: string
  emojis: readonly string[]
}

export interface EmojiData {
  categories: readonly EmojiCategory[]
  emojis: ReadonlyMap<string, Emoji>
}

/** As `catalogue.json` keeps it: in turns a category's id and title, and its emoji as code points and names. */
export type EmojiRawData = readonly unknown[]

/** Signs that stand in sequences but are no emoji by themselves. */
export const EXCLUDE_EMOJIS: readonly string[] = ['female_sign', 'male_sign', 'medical_symbol']

export const unifiedToNative = (unified: string): string =>
  String.fromCodePoint(...unified.split('-').map((point) => Number.parseInt(point, 16)))

export function uncompressEmoji(raw: EmojiRawData): EmojiData {
  const categories: EmojiCategory[] = []
  const emojis = new Map<string, Emoji>()
  for (let index = 0; index < raw.length; index += 2) {
    const [id, [name]] = raw[index] as [string, [string]]
    const ids: string[] = []
    for (const [unified, names] of raw[index + 1] as [string, string[]][]) {
      const first = names[0]!
      if (EXCLUDE_EMOJIS.includes(first)) continue
      ids.push(first)
      emojis.set(first, { id: first, names, native: unifiedToNative(unified), image: unified.toLowerCase() })
    }
    categories.push({ id, name, emojis: ids })
  }
  return { categories, emojis }
}
