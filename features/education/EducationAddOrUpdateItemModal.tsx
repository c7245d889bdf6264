/*
 * One form serves both for creating and for changing an entry: without `rid` it adds, with `rid`
 * it changes what is there. A new entry gets a sort key worked out from the whole outline, and a
 * change is sent with what the form had seen. Surveys and forms are found too, since the lookup
 * goes through `everything`.
 */
import { changeItem } from '../../app/features/items'
import { groupPeer } from '../../app/peers/peer'
import { EntryModal } from '../../ui/elements/outline/EntryModal'
import { nextSortKey } from '../../ui/elements/outline/entries'
import { useGone } from '../../ui/elements/use-gone'
import type { DialogProps } from '../../ui/main/modals/dialog'
import { courseItems, useCourse } from './course'

/** A section or item of a course. */
export default function EducationAddOrUpdateItemModal({ gid, rid, kind, sectionId, ...frame }: DialogProps<'educationAddOrUpdateItem'>) {
  const course = useCourse({ id: gid })
  const entry = rid === undefined ? undefined : course?.everything.byRid.get(rid)
  // An unread course isn't a deleted entry: only a course that was read and lacks the `rid` counts
  // as gone.
  const isGone = rid !== undefined && !!course && !entry
  useGone(isGone, frame)
  if (!course || isGone) return null
  const peer = groupPeer(gid)
  const { everything: outline } = course
  // Editing passes just the `rid`, so the kind then comes from the entry.
  const shownKind = kind ?? entry?.kind ?? 'lesson'
  return (
    <EntryModal
      {...frame}
      peer={peer}
      titleId={`modals.EducationAddOrUpdateItem.${rid === undefined ? 'create' : 'update'}.${shownKind}`}
      {...(shownKind === 'lesson' && { hintId: 'modals.EducationAddOrUpdateItem.lessonHelper' })}
      entry={entry}
      sectionId={sectionId}
      sections={shownKind === 'section' ? undefined : outline.sections}
      inside={outline.inside.get(rid ?? '')?.length}
      hasPicture
      save={(changes, seen) =>
        rid === undefined
          ? courseItems.add(peer, shownKind as 'lesson', { ...changes, sort_key: nextSortKey(outline) }).sent
          : changeItem(peer, rid, changes, { seen })
      }
      remove={() => courseItems.remove(peer, [rid!])}
    />
  )
}
