/*
 * Gives the education feature its view and its two toolbar commands, one for the list of students
 * and one for switching edit mode. The commands appear for administrators only, and only while no
 * single item is open.
 */
import { useLocation } from 'react-router'
import { openModal, useModal } from '../../app/modals'
import type { FeatureScreen } from '../../ui/conversation/page/feature-screen'
import { readPlace, usePlace } from '../../ui/elements/outline/place'
import { toggleEditing, useCourseOrNone } from './course'
import { EducationView } from './EducationView'
import { useUnseen } from './unseen'

export default {
  View: EducationView,
  useCommands({ peer, group, isAdmin }) {
    const { isEditing, outline } = useCourseOrNone(group)
    const { ofStudents } = useUnseen(peer.key, outline, isAdmin)
    const { go } = usePlace()
    const { place } = readPlace(useLocation().pathname)
    const isListOpen = useModal('educationStudentList')?.isOpen ?? false
    // Has to stay below the hooks, which must run in the same order on every render.
    if (!isAdmin || place.itemId) return []
    return [
      {
        textId: 'tooltip.toolbar.educationMembers',
        icon: 'Members',
        testId: 'education-members-button',
        isOn: isListOpen || place.tab === 'students',
        badge: ofStudents,
        // On the students tab a press leaves the tab again; anywhere else it opens the list as a
        // modal.
        run: () => (place.tab === 'students' ? go({}) : openModal('educationStudentList', { gid: group.id })),
      },
      {
        textId: 'tooltip.toolbar.educationEdit',
        icon: isEditing ? 'Check' : 'Edit',
        testId: 'education-EditingToggle',
        isOn: isEditing,
        run: () => toggleEditing(group.id),
      },
    ]
  },
} satisfies FeatureScreen
