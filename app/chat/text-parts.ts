export const MAX_MESSAGE_LENGTH = 4096
/** A cut is only moved back to a line break or blank that stands this near the end. */
const SEARCH = 512

/** Cuts a text into pieces that aren't longer than one message, at a line break or blank where there is one. */
export function textParts(text: string, longest = MAX_MESSAGE_LENGTH): string[] {
  const parts: string[] = []
  let rest = text
  while (rest.length >= longest) {
    const cut = placeToCut(rest.slice(0, longest))
    parts.push(rest.slice(0, cut))
    // Tabs in front are empty cells of a table.
    rest = rest.slice(cut).replace(/^(?:\s+$|[^\S\t]+)/, '')
  }
  if (rest || parts.length === 0) parts.push(rest)
  return parts
}

function placeToCut(part: string): number {
  for (const separator of ['\n', ' ']) {
    const at = part.lastIndexOf(separator)
    if (at >= part.length - SEARCH) return at
  }
  // Never between the two halves of one character.
  return /[\uD800-\uDBFF]$/.test(part) ? part.length - 1 : part.length
}
