/*
 * Lists the project's labels as coloured chips and opens the dialog to add or edit one. Entries
 * stay undefined until the project is there, and delete is locked by `EntriesModal` while tasks
 * are still loading, since the count in the question depends on them.
 */
import { ask, openModal } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import { ChipLabel } from '../../../ui/kit/components/ChipLabel'
import { normalizeColor } from '../model'
import { useWholeProject } from '../use-project'
import { removeItems } from '../writes'
import { EntriesModal } from './EntriesModal'
import { withGroup } from './ProjectSettingsDialogShell'

/** The labels that tasks of the project can have. */
export default withGroup<'projectTags'>(function ProjectTagsModal({ group, dialog: { gid, ...dialog } }) {
  const { project, isLoading } = useWholeProject(group)
  const entries = project?.tags.map(({ rid: tagId, title, color }) => ({
    id: tagId,
    name: title,
    content: <ChipLabel text={title} backgroundColor={normalizeColor(color)} className="max-w-full" />,
    edit: () => openModal('addOrUpdateTag', { gid, tagId }),
    remove: async () => {
      // `some` counts a task once, however its tags are arranged.
      const count = project.tasks.filter(({ tags }) => tags.some(({ rid }) => rid === tagId)).length
      // An unused label goes without a question, as the first half already decides. With 4 tasks
      // the question names that number, and a refusal ends it here.
      if (count === 0 || (await ask('modals.confirm.deleteTag', { what: title, effects: [['itemsOfTag', count]] })))
        removeItems(groupPeer(gid), [tagId])
    },
  }))
  return (
    <EntriesModal
      {...dialog}
      titleFormattedMessageId="modals.projectTags.title"
      testId="project-tags-modal"
      entries={entries}
      isLoading={isLoading}
      add={() => openModal('addOrUpdateTag', { gid })}
      addTestId="project-tags-modal-add-tag"
    />
  )
})
