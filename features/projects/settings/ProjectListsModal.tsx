/*
 * Lists the project's unarchived lists with their card counts and wires the dialogs for adding and
 * renaming. `useWholeProject` supplies the data, and its `isLoading` is passed on so that
 * `EntriesModal` locks delete until the counts can be relied on.
 */
import { useIntl } from 'react-intl'
import { openModal } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import { cx } from '../../../ui/kit/components/cx'
import { cutOff } from '../../../ui/kit/text/cut-off'
import { EmojiText } from '../../../ui/kit/text/EmojiText'
import { deleteList } from '../deleting'
import { useWholeProject } from '../use-project'
import { EntriesModal } from './EntriesModal'
import { withGroup } from './ProjectSettingsDialogShell'

/** The project's lists, to be named, added and deleted. */
export default withGroup<'projectLists'>(function ProjectListsModal({ group, dialog: { gid, ...dialog } }) {
  const intl = useIntl()
  const { project, isLoading } = useWholeProject(group)
  // Stays undefined without a project, which `EntriesModal` draws as a blank body and not as
  // "nothing to show".
  const entries = project?.lists
    .filter(({ isArchived }) => !isArchived)
    .map(({ rid: listId, title }) => {
      // Covers the tasks read so far, so the row shows "…" in its place while loading.
      const count = project.tasks.filter((task) => task.listId === listId).length
      return {
        id: listId,
        name: title,
        content: (
          <>
            <bdi className={cx(cutOff(title), 'block text-sm text-typo-primary')}>
              <EmojiText text={title} />
            </bdi>
            <p className="text-typo-secondary text-xs">
              {isLoading ? '…' : intl.formatMessage({ id: 'entities.project.cardsCount' }, { count })}
            </p>
          </>
        ),
        // With `listId` the dialog edits; the add button leaves it out and gets a new list.
        edit: () => openModal('addOrUpdateList', { gid, listId }),
        // No question is asked here and the result is dropped, as `remove` has nothing to return.
        // The button is disabled during loading, so this runs from a press after that.
        remove: () => void deleteList(groupPeer(gid), listId),
      }
    })
  return (
    <EntriesModal
      {...dialog}
      titleFormattedMessageId="modals.projectLists.title"
      testId="project-lists-modal"
      entries={entries}
      isLoading={isLoading}
      add={() => openModal('addOrUpdateList', { gid })}
      addTestId="project-lists-modal-add-list"
    />
  )
})
