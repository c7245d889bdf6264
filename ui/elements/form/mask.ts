type Slot = { any: true } | { any: false; character: string }

/** "#" stands for any character, everything else for itself; a backslash guards the character after it. */
function slotsOf(mask: string): Slot[] {
  const slots: Slot[] = []
  for (let at = 0; at < mask.length; at++) {
    if (mask[at] === '#') slots.push({ any: true })
    else slots.push({ any: false, character: mask[at] === '\\' ? (mask[++at] ?? '') : mask[at]! })
  }
  return slots
}

/** What was typed, with the fixed characters of the mask in their places. */
export function applyMask(mask: string, typed: string): string {
  let text = ''
  let at = 0
  for (const slot of slotsOf(mask)) {
    if (at >= typed.length) break
    if (slot.any) text += typed[at++]
    else {
      text += slot.character
      if (typed[at] === slot.character) at++
    }
  }
  return text
}
