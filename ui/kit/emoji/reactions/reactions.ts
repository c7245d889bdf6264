import { type ReactionEmoji, reactionEmojis } from '../../../../emoji-data/reactions'

// Two emoji stand in the table twice; the row with a moving picture is the one to show, at the first one's place.
const byNative = new Map<string, ReactionEmoji>()
for (const row of reactionEmojis) if (row.animationName || !byNative.has(row.native)) byNative.set(row.native, row)
const all = [...byNative.values()]

const byFirstCharacter = new Map(all.map((row) => [row.native.codePointAt(0), row]))

/** The row of an emoji that somebody gave. Programs write a heart with and without the mark behind it, so the first character decides. */
export const knownReaction = (emoji: string): ReactionEmoji | undefined => byFirstCharacter.get(emoji.codePointAt(0))

/** The emoji of a group's setting "meta-reaction", which is "ALL", "NONE" or a JSON list; null for all. What can't be read counts as not set. */
export function listedReactions(setting?: string | null): readonly string[] | null {
  if (!setting || setting === 'ALL') return null
  if (setting === 'NONE') return []
  try {
    const listed: unknown = JSON.parse(setting)
    // Other programs may allow some that aren't known here.
    return Array.isArray(listed) ? [...new Set(listed.map((emoji) => knownReaction(String(emoji))?.native ?? String(emoji)))] : null
  } catch {
    return null
  }
}

/** The reactions that a conversation allows. */
export function allowedReactions(setting?: string | null): readonly ReactionEmoji[] {
  const listed = listedReactions(setting)
  return listed ? all.filter(({ native }) => listed.includes(native)) : all
}
