/*
 * Creates a section or subject, or changes the one that `rid` names. The entry comes from the
 * forum's current state, so the dialog notices when it disappears; saving goes to forumItems.add
 * or changeItem.
 */
import { changeItem } from '../../app/features/items'
import { groupPeer } from '../../app/peers/peer'
import { EntryModal } from '../../ui/elements/outline/EntryModal'
import { nextSortKey } from '../../ui/elements/outline/entries'
import { useGone } from '../../ui/elements/use-gone'
import type { DialogProps } from '../../ui/main/modals/dialog'
import { forumItems, useForum } from './forum'

/** A section or subject of a forum. */
export default function ForumAddOrUpdateItemModal({ gid, rid, kind, sectionId, ...frame }: DialogProps<'forumAddOrUpdateItem'>) {
  const forum = useForum({ id: gid })
  const entry = rid === undefined ? undefined : forum?.outline.byRid.get(rid)
  // Only a forum that was read can tell that an entry is gone. Without that check, a dialog opened
  // early would take an entry that hasn't loaded for a deleted one.
  const isGone = rid !== undefined && !!forum && !entry
  useGone(isGone, frame)
  if (!forum || isGone) return null
  const peer = groupPeer(gid)
  const { outline } = forum
  // A given kind wins. Otherwise the entry's own counts, and whatever isn't a section is treated
  // as a subject.
  const shownKind = kind ?? (entry?.kind === 'section' ? 'section' : 'subject')
  return (
    <EntryModal
      {...frame}
      peer={peer}
      titleId={`modals.ForumAddOrUpdateItem.${rid === undefined ? 'create' : 'update'}.${shownKind}`}
      entry={entry}
      sectionId={sectionId}
      sections={shownKind === 'section' ? undefined : outline.sections}
      inside={outline.inside.get(rid ?? '')?.length}
      save={(changes, seen) =>
        rid === undefined
          ? forumItems.add(peer, shownKind, { ...changes, sort_key: nextSortKey(outline) }, { isPublic: true }).sent
          : changeItem(peer, rid, changes, { seen })
      }
      remove={() => forumItems.remove(peer, [rid!])}
    />
  )
}
