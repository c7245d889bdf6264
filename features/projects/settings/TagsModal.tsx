/*
 * Lists a project's tags as chips, each with an edit and a remove action, under a dialog with a
 * button for adding one. Adding and editing open the same `projectTag` dialog, told apart by
 * whether a `tagId` is passed. The frame and its button stand outside `WithGroup` and need only
 * the `gid`, while the rows need the group and its project.
 */
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { openModal } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import { Button } from '../../../ui/kit/components/Button'
import { ChipLabel } from '../../../ui/kit/components/ChipLabel'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { normalizeColor } from '../model'
import { useProject } from '../use-project'
import { removeItems } from '../writes'
import { EntryRows } from './EntryRows'
import { WithGroup } from './SettingsFrame'

/** The labels that tasks of the project can have. */
export default function TagsModal({ isOpen, onClose, gid }: DialogProps<'projectTags'>) {
  const intl = useIntl()
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      titleFormattedMessageId="modals.projectTags.title"
      testId="project-tags-modal"
      foot={
        <Button variant="contained" data-testid="project-tags-modal-add-tag" onPress={() => openModal('projectTag', { gid })}>
          {intl.formatMessage({ id: 'button.add' })}
        </Button>
      }
    >
      <WithGroup gid={gid}>{(group) => <Tags group={group} />}</WithGroup>
    </ModalFrame>
  )
}

function Tags({ group }: { group: JsGroup }) {
  // Without a project nothing is drawn; a project that has no tags still gets its `EntryRows`,
  // with an empty list.
  const project = useProject(group)
  return (
    project && (
      <EntryRows
        entries={project.tags.map(({ RANDOM_ID: rid, TITLE, COLOR }) => ({
          id: rid,
          name: TITLE,
          content: <ChipLabel text={TITLE} backgroundColor={normalizeColor(COLOR)} className="max-w-full" />,
          edit: () => openModal('projectTag', { gid: group.id, tagId: rid }),
          // The id removed is the tag's `RANDOM_ID`, the same one that editing passes on as
          // `tagId`.
          remove: () => removeItems(groupPeer(group.id), [rid]),
        }))}
      />
    )
  )
}
