import { type EmojiData, uncompressEmoji } from '../../../emoji-data/expand'

let catalogue: EmojiData | undefined
let loading: Promise<EmojiData> | undefined

/** The catalogue if this session has loaded it already. */
export const loadedCatalogue = (): EmojiData | undefined => catalogue

/** Loads the catalogue once; a failed load is tried again with the next call. */
export function loadCatalogue(): Promise<EmojiData> {
  loading ??= import('../../../emoji-data/catalogue.json').then(
    ({ default: raw }) => (catalogue = uncompressEmoji(raw)),
    (error) => {
      loading = undefined
      throw error
    },
  )
  return loading
}

/** Catalogue ids of the given emoji, each once, in the catalogue's order. */
export async function loadEmojiIds(natives: readonly string[] = []): Promise<string[]> {
  if (natives.length === 0) return []
  const { emojis } = await loadCatalogue()
  const wanted = new Set(natives)
  return [...emojis.values()].filter(({ native }) => wanted.has(native)).map(({ id }) => id)
}
