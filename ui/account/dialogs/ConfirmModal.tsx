import { useIntl } from 'react-intl'
import { Button } from '../../kit/components/Button'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { Typography } from '../../kit/components/Typography'
import type { DialogProps } from '../../main/modals/dialog'

/** A question with two answers. */
export default function ConfirmModal({ isOpen, onClose, textID, onConfirm, onReject }: DialogProps<'confirm'>) {
  const intl = useIntl()
  const text = (id: string, values?: Record<string, string | number>) => intl.formatMessage({ id }, values)
  const reject = () => {
    onReject?.()
    onClose()
  }
  const confirm = () => {
    onConfirm()
    onClose()
  }
  const { id, values } = typeof textID === 'string' ? { id: textID, values: undefined } : textID
  // Sentences name the kind of group in the language of the page, callers by its type.
  const type = values && 'type' in values ? text(`groupTypes.${values.type}.title`) : undefined
  const question = text(id, type ? { ...values, type } : values)
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={reject}
      noHeader
      width="xs"
      fullScreenBelow="never"
      aria-label={question}
      testId="confirm-modal"
      className="max-w-[380px]"
      foot={
        <>
          <Button color="secondary" onPress={reject} className="px-4">
            {text('button.cancel')}
          </Button>
          <Button variant="contained" autoFocus onPress={confirm} data-testid="confirm-modal-confirm-button" className="min-w-20">
            {text('button.ok')}
          </Button>
        </>
      }
    >
      <Typography variant="body1" className="whitespace-pre-line pt-4 leading-7">
        {question}
      </Typography>
    </ModalFrame>
  )
}
