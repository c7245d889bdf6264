/*
 * Puts the submissions list of one exam, with its filter, into a dialog. The frame opens at once,
 * and its body stays empty until useGroup has a group for the id.
 */
import { useGroup } from '../../app/peers/live'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import type { DialogProps } from '../../ui/main/modals/dialog'
import { ExamSubmissionsList } from './ExamSubmissionsList'

export default function ExamSubmissionsModal({ gid, isOwn = false, isOpen, onClose }: DialogProps<'examSubmissions'>) {
  // Without a group the list isn't mounted at all.
  const group = useGroup(gid)
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="sm"
      fullScreenBelow="sm"
      height="40rem"
      titleFormattedMessageId="modals.examSubmissions.modalTitle"
      isBare
      foot={null}
      testId="exam-submissions-modal"
    >
      {group && <ExamSubmissionsList group={group} isOwn={isOwn} hasFilter />}
    </ModalFrame>
  )
}
