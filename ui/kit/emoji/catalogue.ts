import { updateRecentEmojis } from '../../../app/frame/ui'
import { SharedDB } from '../../../app/storage/shared'
import { type EmojiData, uncompressEmoji } from '../../../emoji-data/expand'

/** The emoji that were used most, on this device, stand first in the picker. */
async function restoreUsed({ emojis }: EmojiData): Promise<void> {
  try {
    const ids = new Map([...emojis.values()].map(({ id, image }) => [image, id]))
    const used = (await SharedDB.getEmoji()).flatMap(({ unified }) => ids.get(unified) ?? [])
    if (used.length > 0) updateRecentEmojis(used, 0)
  } catch (error) {
    console.warn('The emoji that were used are not known', error)
  }
}

let catalogue: EmojiData | undefined
let loading: Promise<EmojiData> | undefined

/** The catalogue if this session has loaded it already. */
export const loadedCatalogue = (): EmojiData | undefined => catalogue

/** Loads the catalogue once; a failed load is tried again with the next call. */
export function loadCatalogue(): Promise<EmojiData> {
  loading ??= import('../../../emoji-data/catalogue.json').then(
    async ({ default: raw }) => {
      const data = uncompressEmoji(raw)
      await restoreUsed(data)
      return (catalogue = data)
    },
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
