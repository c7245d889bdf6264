/*
 * Shows the students of a course in a dialog and leads to the one picked. The list is the same
 * view the course itself uses; here picking navigates to the student's place and then closes the
 * dialog.
 */
import { useLocation } from 'react-router'
import { peerFromPath } from '../../app/peers/routes'
import { pathOf, readPlace } from '../../ui/elements/outline/place'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import { useNavigateKeepSearch } from '../../ui/kit/hooks/router'
import type { DialogProps } from '../../ui/main/modals/dialog'
import { EducationStudentsListView } from './EducationStudentsListView'

export default function EducationStudentListModal({ gid, isOpen, onClose }: DialogProps<'educationStudentList'>) {
  const { pathname } = useLocation()
  const navigate = useNavigateKeepSearch()
  // In the course's own chat the base of the current path is kept. From any other chat, picking a
  // student of group 5 starts from `/im/g5`.
  const open = (studentId: number) => {
    // The dialog may have been opened from elsewhere than the course itself.
    const base = peerFromPath(pathname)?.id === gid ? readPlace(pathname).base : `/im/g${gid}`
    navigate(pathOf(base, { studentId }))
    onClose()
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="sm"
      height="32rem"
      titleFormattedMessageId="education.common.chats"
      isBare
      foot={null}
    >
      <EducationStudentsListView gid={gid} onOpen={open} />
    </ModalFrame>
  )
}
