/*
 * Turns the chosen ids into labels under a heading whose button opens the `meetingTags` dialog.
 * The choice is not kept here: the dialog hands it straight to `onChoose`.
 */
import { openModal } from '../../../app/modals'
import { ChipLabel } from '../../../ui/kit/components/ChipLabel'
import { tagsOf } from '../card/MeetingLabels'
import type { Tag } from '../model'
import { Section } from './Section'

/** The labels of a meeting, and the way to choose others. */
export function TagsSection({
  gid,
  tags,
  chosen,
  onChoose,
}: {
  gid: number
  tags: readonly Tag[]
  chosen: readonly string[]
  /**
   * Gets the whole new choice, not just what was added to it.
   */
  onChoose: (rids: readonly string[]) => void
}) {
  // When this is empty, only the heading and its button are drawn.
  const shown = tagsOf(tags, chosen)
  return (
    <Section titleId="modals.meeting.tags" icon="Tag" onAdd={() => openModal('meetingTags', { gid, chosen, onChoose })}>
      {shown.length > 0 && (
        <div className="flex flex-wrap gap-1.5">
          {shown.map(({ rid, title, color }) => (
            <ChipLabel key={rid} text={title} backgroundColor={color || undefined} data-testid="tag-label" />
          ))}
        </div>
      )}
    </Section>
  )
}
