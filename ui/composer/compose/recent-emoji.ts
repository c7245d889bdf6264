/*
 * Counts each emoji of a sent text in the shared database and then moves them to the front of the
 * recent list. A text without emoji changes nothing.
 */
import { UiStore, updateRecentEmojis } from '../../../app/frame/ui'
import { SharedDB } from '../../../app/storage/shared'
import { EmojiRegex } from '../../../emoji-data/regex'
import { loadCatalogue, loadEmojiIds } from '../../kit/emoji/catalogue'

const MOST = 32

/** The emoji of a text that was sent come first in the picker from now on. */
export async function rememberEmoji(text: string): Promise<void> {
  const natives = text.match(EmojiRegex)
  if (!natives) return
  const emojis = await loadEmojiIds(natives)
  if (emojis.length === 0) return
  const catalogue = await loadCatalogue()
  for (const id of emojis) {
    const unified = catalogue.emojis.get(id)!.image
    await SharedDB.addToEmojiTbl(unified, ((await SharedDB.getCount(unified))?.count ?? 0) + 1)
  }
  // The second argument is the excess over `MOST`: 31 others and 3 sent ones give 2.
  const others = UiStore.getState().recentEmojis.filter((id) => !emojis.includes(id))
  updateRecentEmojis(emojis, Math.max(0, others.length + emojis.length - MOST))
}
