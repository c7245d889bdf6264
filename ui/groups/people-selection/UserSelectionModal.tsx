/*
 * Puts UserSelectionPanel into a dialog and enters its properties in Modals under the name
 * userSelection. The frame gets no foot of its own, since the panel brings one with the save
 * button.
 */
import { ModalFrame } from '../../kit/components/ModalFrame'
import type { DialogProps } from '../../main/modals/dialog'
import { UserSelectionPanel, type UserSelectionProps } from './UserSelectionPanel'

declare module '../../../app/modals' {
  interface Modals {
    userSelection: UserSelectionProps & { modalTitleId?: string }
  }
}

/** Chooses people or conversations for whoever opens it. */
export default function UserSelectionModal({ isOpen, onClose, modalTitleId, onConfirmClick, ...panel }: DialogProps<'userSelection'>) {
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="sm"
      height="min(680px, 92vh)"
      isBare
      foot={null}
      titleFormattedMessageId={modalTitleId ?? 'modals.userSelection.modalTitle'}
      testId="user-selection-modal"
    >
      <UserSelectionPanel
        {...panel}
        onConfirmClick={(chosen) => {
          // The choice is handed out first, then the dialog closes without waiting for work the
          // caller may have started with it.
          onConfirmClick?.(chosen)
          onClose()
        }}
      />
    </ModalFrame>
  )
}
