/*
 * Asks whether a new forum item is to be a section or a subject, then hands that kind, the group
 * and the section to the dialog that makes it.
 */
import { openModal } from '../../app/modals'
import { NewItemModal } from '../../ui/elements/outline/NewItemModal'
import type { DialogProps } from '../../ui/main/modals/dialog'

export default function ForumAddItemTypeSelectModal({ gid, sectionId, ...frame }: DialogProps<'forumAddItemTypeSelect'>) {
  // No `rid` goes along, which is what makes the next dialog create an item.
  const make = (kind: 'section' | 'subject') => () => openModal('forumAddOrUpdateItem', { gid, kind, sectionId })
  const section = { textId: 'forum.forumItemTypes.section', icon: 'Section', testId: 'forum-create-section', run: make('section') }
  const subject = { textId: 'forum.forumItemTypes.subject', icon: 'ChatBubbles', testId: 'forum-create-subject', run: make('subject') }
  return <NewItemModal {...frame} titleId="modals.forumAddItemTypeSelect.modalTitle" choices={sectionId ? [subject] : [section, subject]} />
}
