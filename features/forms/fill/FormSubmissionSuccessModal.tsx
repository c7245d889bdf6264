/*
 * Tells whoever filled in a form what became of the answers: they arrived, they changed a
 * submission, or they wait for a connection. The number isn't part of `Sent`. It is looked up by
 * `rid` among the submissions on each render, so it can appear while the dialog is already open.
 * Each identifier element of the form gets a line made from that number.
 */
import { FormattedMessage, useIntl } from 'react-intl'
import { beforeAnswer, localizeDigits } from '../../../app/texts'
import { type FormElement, FormFieldType, identifierOf } from '../../../ui/elements/form/element'
import { Button } from '../../../ui/kit/components/Button'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { ClockIcon, SuccessIcon } from '../../../ui/kit/icons'
import type { ListView } from '../editing'
import type { Submission } from '../forms'

export interface Sent {
  rid: string
  isUpdate: boolean
  /** Otherwise it goes out once there is a connection. */
  hasArrived: boolean
  /** The list in which the person goes on. */
  list: ListView | undefined
}

/** The form was sent. Its number follows once the service has counted it. */
export function FormSubmissionSuccessModal({
  sent: { rid, isUpdate, hasArrived },
  elements,
  submissions,
  onClose,
}: {
  sent: Sent
  elements: readonly FormElement[]
  submissions: readonly Submission[]
  onClose: () => void
}) {
  const intl = useIntl()
  // `hasArrived` is asked first, so a change that still waits reads as kept and not as updated.
  // The same sentence names the dialog for screen readers.
  const sentence = intl.formatMessage({
    id: `form.${!hasArrived ? 'submissionKept' : isUpdate ? 'submissionUpdateSuccess' : 'submissionSuccess'}`,
  })
  // Undefined as long as the list holds no submission with this `rid`. The identifier lines are
  // drawn even then, so `identifierOf` has to take a missing number.
  const number = submissions.find((one) => one.rid === rid)?.number
  return (
    <ModalFrame
      onClose={onClose}
      width="xs"
      fullScreenBelow="never"
      testId="form-success"
      aria-label={sentence}
      foot={
        <Button variant="contained" autoFocus onPress={onClose} data-testid="form-success-ok">
          <FormattedMessage id="button.ok" />
        </Button>
      }
    >
      <div className="flex flex-col items-center gap-4 py-2 text-center">
        {hasArrived ? (
          <SuccessIcon color="success" className="w-18 animate-[pop-in_320ms_cubic-bezier(0.2,0,0,1.4)]" />
        ) : (
          <ClockIcon color="secondary" className="w-18" />
        )}
        <p className="font-medium text-base text-typo-primary">{sentence}</p>
        {elements
          .filter(({ type }) => type === FormFieldType.IDENTIFIER)
          .map((element) => (
            <p key={element.tag} className="text-sm text-typo-secondary">
              {beforeAnswer(element.title)}{' '}
              <b className="text-typo-primary tabular-nums">{localizeDigits(identifierOf(element, number))}</b>
            </p>
          ))}
      </div>
    </ModalFrame>
  )
}
