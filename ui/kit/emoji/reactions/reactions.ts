import { type ReactionEmoji, reactionEmojis } from '../../../../emoji-data/reactions'

// Two emoji stand in the table twice; the row with a moving picture is the one to show, at the first one's place.
const byNative = new Map<string, ReactionEmoji>()
for (const row of reactionEmojis) if (row.animationName || !byNative.has(row.native)) byNative.set(row.native, row)
const all = [...byNative.values()]

const byFirstCharacter = new Map(all.map((row) => [row.native.codePointAt(0), row]))

/** The row of an emoji that somebody gave. Programs write a heart with and without the mark behind it, so the first character decides. */
export const knownReaction = (emoji: string): ReactionEmoji | undefined => byFirstCharacter.get(emoji.codePointAt(0))

/**
 * The reactions that a conversation allows, by the group's setting "meta-reaction": "ALL", "NONE" or a JSON list of emoji.
 * A setting that can't be read counts as not set.
 */
export function allowedReactions(setting?: string | null): readonly ReactionEmoji[] {
  if (!setting || setting === 'ALL') return all
  if (setting === 'NONE') return []
  try {
    const allowed: unknown = JSON.parse(setting)
    if (!Array.isArray(allowed)) return all
    const rows = new Set(allowed.map((emoji) => knownReaction(String(emoji))))
    return all.filter((row) => rows.has(row))
  } catch {
    return all
  }
}
