/*
 * Shows SheetList, with its filter, in a dialog for one exam. The frame is there from the start,
 * and the list joins it once useGroup has found the group.
 */
import { useGroup } from '../../app/peers/live'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import type { DialogProps } from '../../ui/main/modals/dialog'
import { SheetList } from './SheetList'

export default function SheetListModal({ gid, isOwn = false, isOpen, onClose }: DialogProps<'examSubmissions'>) {
  // Until then the dialog can already be closed.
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
      {group && <SheetList group={group} isOwn={isOwn} hasFilter />}
    </ModalFrame>
  )
}
