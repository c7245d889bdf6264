/*
 * Draws the confirmation shared by the dialogs for one message and for several. The caller brings
 * the question, the note and the deletion itself; the state kept here is whether the box for both
 * sides is ticked. Pressing the delete button hands that answer to onDelete and then closes, while
 * cancelling just closes.
 */
import { type ReactNode, useState } from 'react'
import { useIntl } from 'react-intl'
import { Button } from '../../kit/components/Button'
import { cx } from '../../kit/components/cx'
import { CheckboxField } from '../../kit/components/fields/choices'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { Typography } from '../../kit/components/Typography'

/** Asks before messages are deleted, and where that is possible, for whom. */
export function DeleteDialog({
  isOpen,
  onClose,
  question,
  forBothId,
  noteId,
  onDelete,
  children,
}: {
  isOpen: boolean
  onClose: () => void
  question: string
  /** Given when the other side's copy may be deleted too. */
  forBothId: string | null
  /** Says whom it concerns, unless the other side's copy goes too. */
  noteId: string
  onDelete: (isForBoth: boolean) => void
  /** What is deleted. */
  children?: ReactNode
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // Starts unticked, so deleting for the other side too takes a deliberate step.
  const [isForBoth, setForBoth] = useState(false)
  // The note turns invisible rather than being left out when the box is ticked, so it keeps its
  // room and the dialog doesn't change its height under the pointer.
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      noHeader
      width="xs"
      fullScreenBelow="never"
      aria-label={question}
      testId="delete-message-modal"
      className="max-w-[380px]"
      foot={
        <>
          <Button color="secondary" autoFocus onPress={onClose} className="px-4">
            {text('button.cancel')}
          </Button>
          <Button
            variant="contained"
            color="error"
            className="min-w-20"
            data-testid="delete-message-confirm"
            onPress={() => {
              // The tick counts only while the box is on offer: if forBothId has become null since
              // it was ticked, the answer is false. This runs before onClose, so an error thrown
              // here leaves the dialog open.
              onDelete(forBothId !== null && isForBoth)
              onClose()
            }}
          >
            {text('button.delete')}
          </Button>
        </>
      }
    >
      <Typography variant="body1" className="pt-4 leading-7">
        {question}
      </Typography>
      {children}
      {forBothId && (
        <CheckboxField value={isForBoth} onChange={setForBoth} testId="delete-for-both" className="mt-3">
          {text(forBothId)}
        </CheckboxField>
      )}
      <Typography variant="body2" color="textSecondary" className={cx('mt-1', forBothId && isForBoth && 'invisible')}>
        {text(noteId)}
      </Typography>
    </ModalFrame>
  )
}
