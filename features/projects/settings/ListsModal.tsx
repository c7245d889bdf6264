/*
 * Shows a project's unarchived lists with their number of cards, and opens the dialogs that add or
 * change one. The frame needs only `gid`; `WithGroup` then supplies the group, and `Lists` reads
 * the project from it. Deleting goes through a question if the list has cards, and straight to the
 * write if not.
 */
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { openModal } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import { localizeDigits } from '../../../app/texts'
import { Button } from '../../../ui/kit/components/Button'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { EmojiText } from '../../../ui/kit/text/EmojiText'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { useProject } from '../use-project'
import { removeItems } from '../writes'
import { EntryRows } from './EntryRows'
import { WithGroup } from './SettingsFrame'

/** The project's lists, to be named, added and deleted. */
export default function ListsModal({ isOpen, onClose, gid }: DialogProps<'projectLists'>) {
  const intl = useIntl()
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      titleFormattedMessageId="modals.projectLists.title"
      testId="project-lists-modal"
      foot={
        <Button variant="contained" data-testid="project-lists-modal-add-list" onPress={() => openModal('projectList', { gid })}>
          {intl.formatMessage({ id: 'button.add' })}
        </Button>
      }
    >
      <WithGroup gid={gid}>{(group) => <Lists group={group} />}</WithGroup>
    </ModalFrame>
  )
}

/**
 * Split from the dialog so that `useProject` gets a group that is known.
 */
function Lists({ group }: { group: JsGroup }) {
  const intl = useIntl()
  const project = useProject(group)
  // Until the project is there the body stays blank, which keeps it distinct from a project
  // without lists. The return stands after the hooks, whose order must not change.
  if (!project) return null
  // Goes through all tasks on each call, and sees the project as it was at the last render.
  const count = (rid: string) => project.tasks.filter(({ LIST_ID }) => LIST_ID === rid).length
  return (
    <EntryRows
      entries={project.lists
        .filter(({ IS_ARCHIVED }) => !IS_ARCHIVED)
        .map(({ RANDOM_ID: rid, TITLE }) => {
          // Shared by both ways of deleting: called at once for an empty list, or handed to the
          // question as its `onConfirm`.
          const remove = () => removeItems(groupPeer(group.id), [rid])
          return {
            id: rid,
            name: TITLE,
            content: (
              <>
                <p className="truncate text-sm text-typo-primary">
                  <EmojiText text={TITLE} />
                </p>
                <p className="text-typo-secondary text-xs">
                  {intl.formatMessage({ id: 'entities.project.cardsCount' }, { num: localizeDigits(count(rid)) })}
                </p>
              </>
            ),
            // The `listId` is what sets this apart from the add button, which opens the same
            // dialog without one.
            edit: () => openModal('projectList', { gid: group.id, listId: rid }),
            // With 0 cards the list goes at once; with 3 the question opens, and `remove` runs
            // when it is confirmed.
            remove: () => (count(rid) > 0 ? openModal('confirm', { textID: 'modals.confirm.deleteList', onConfirm: remove }) : remove()),
          }
        })}
    />
  )
}
