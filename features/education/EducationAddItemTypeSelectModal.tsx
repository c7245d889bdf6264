/*
 * Asks which kind of thing to add to a course, a section or a lesson. The choice is made here, and
 * the form for it is a second dialog, which gets the group, the kind and the section one came
 * from.
 */
import { openModal } from '../../app/modals'
import { NewItemModal } from '../../ui/elements/outline/NewItemModal'
import type { DialogProps } from '../../ui/main/modals/dialog'

export default function EducationAddItemTypeSelectModal({ gid, sectionId, ...frame }: DialogProps<'educationAddItemTypeSelect'>) {
  // Returns the handler instead of running it, so drawing the choices opens nothing.
  const make = (kind: 'section' | 'lesson') => () => openModal('educationAddOrUpdateItem', { gid, kind, sectionId })
  return (
    <NewItemModal
      {...frame}
      titleId="modals.EducationAddItemTypeSelect.modalTitle"
      choices={[
        { textId: 'education.educationItemTypes.section', icon: 'Section', testId: 'education-create-section', run: make('section') },
        { textId: 'education.educationItemTypes.lesson', icon: 'Lesson', testId: 'education-create-lesson', run: make('lesson') },
      ]}
    />
  )
}
