import { useIntl } from 'react-intl'
import { ChipLabel } from '../../../ui/kit/components/ChipLabel'
import { DynamicLabels } from '../../../ui/kit/components/DynamicLabels'
import type { Tag } from '../model'

/** Those of the group's tags that an item carries. */
export const tagsOf = (all: readonly Tag[], ids: readonly string[]): Tag[] => all.filter(({ rid }) => ids.includes(rid))

/** As many labels as fit, and how many more there are. */
export function MeetingLabels({ tags }: { tags: readonly Tag[] }) {
  const intl = useIntl()
  if (tags.length === 0) return null
  return (
    <DynamicLabels
      items={tags.map((tag) => ({ id: tag.rid, data: tag }))}
      height={65}
      renderItems={({ title, color }) => <ChipLabel text={title} backgroundColor={color || undefined} data-testid="meeting-label" />}
      renderReminder={({ reminder }) => (
        <ChipLabel text={`+ ${intl.formatMessage({ id: 'modals.meeting.moreTags' }, { count: reminder })}`} />
      )}
    />
  )
}
