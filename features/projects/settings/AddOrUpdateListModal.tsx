/*
 * Draws one dialog for two jobs: with a `listId` it renames that list, without one it adds a list.
 * The title stays in a draft until the shell's save button runs `save`, which picks the write. As
 * an item, the write is handed over by the shell rather than run through its busy state.
 */
import { groupPeer } from '../../../app/peers/peer'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { useProject } from '../use-project'
import { addList, renameList } from '../writes'
import { ProjectSettingsDialogShell, withGroup } from './ProjectSettingsDialogShell'

/** The name of a list, or a new list. */
export default withGroup<'addOrUpdateList'>(function AddOrUpdateListModal({ group, dialog: { listId, isOpen, onClose } }) {
  const peer = groupPeer(group.id)
  const list = useProject(group)?.lists.find(({ rid }) => rid === listId)
  const { fields, set, seen, hasChanges } = useDraft({ title: list?.title ?? '' })
  // Surrounding blanks are cut from what is written, not from the field: " Sprint " stays so while
  // typing and is sent as "Sprint".
  const title = fields.title.trim()
  const save = async () => {
    // With a `listId` and no changes nothing is written, but the promise still resolves, so the
    // shell goes on as after a save.
    if (!listId) await addList(peer, title)
    else if (hasChanges) await renameList(peer, listId, title, seen)
  }
  return (
    <ProjectSettingsDialogShell
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      titleFormattedMessageId={`modals.addOrUpdateList.${listId ? 'updateTitle' : 'addTitle'}`}
      save={save}
      isItem
    >
      <TextField
        labelId="modal.addOrUpdateList.title"
        value={fields.title}
        onChange={(title) => set('title', title)}
        autoFocus
        testId="newListTitle"
      />
    </ProjectSettingsDialogShell>
  )
})
