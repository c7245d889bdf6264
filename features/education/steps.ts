import type { Entry, Outline } from '../../ui/elements/outline/entries'
import type { Place } from '../../ui/elements/outline/place'

const placeOf = ({ kind, rid, sectionId }: Entry): Place =>
  kind === 'section' ? { sectionId: rid } : { ...(sectionId && { sectionId }), kind, itemId: rid }

/**
 * The way through a course: a section is entered at its own page, its items follow in order, and after the last one comes what
 * stands behind the section.
 */
export function neighbours(outline: Outline, { sectionId, itemId }: Place): { previous: Place | null; next: Place | null } {
  const way = outline.root.flatMap((entry) => [entry, ...(outline.inside.get(entry.rid) ?? [])])
  const at = way.findIndex(({ rid }) => rid === (itemId ?? sectionId))
  if (at < 0) return { previous: null, next: null }
  const here = way[at]!
  const inSection = here.sectionId !== ''
  // From the top level one steps over what lies in sections.
  const before = inSection ? way[at - 1] : way.slice(0, at).findLast((entry) => !entry.sectionId)
  const after = inSection || (here.kind === 'section' && !itemId) ? way[at + 1] : way.slice(at + 1).find((entry) => !entry.sectionId)
  return { previous: before ? placeOf(before) : null, next: after ? placeOf(after) : null }
}
