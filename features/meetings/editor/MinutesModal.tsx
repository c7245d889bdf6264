/*
 * Confirms the step it is given, `sign` or finalize, for one meeting of a group. It reads the
 * meeting from the group's state by `rid`, words everything after the step, and sends the request
 * when the button is pressed. Success closes the dialog; a failure leaves it open, with the error
 * above the button.
 */
import { useIntl } from 'react-intl'
import { groupPeer } from '../../../app/peers/peer'
import { formatDateByLocale } from '../../../app/texts'
import { SendButton } from '../../../ui/elements/SendButton'
import { Failure } from '../../../ui/kit/components/Failure'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { useRequest } from '../../../ui/kit/hooks/request'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { finalize, sign, useMeetings } from '../meetings'
import { clockText } from '../texts'

/** Asks once more before minutes are closed or signed, and says what to look through first. */
export default function MinutesModal({ isOpen, onClose, gid, rid, step }: DialogProps<'meetingMinutes'>) {
  const intl = useIntl()
  // Looked up again on each render, so the dialog draws nothing once the meeting is no longer in
  // the state.
  const meeting = useMeetings({ id: gid })?.meetings.find((one) => one.rid === rid)
  const isSigning = step === 'sign'
  // Hooks must run in the same order each time, so this stands before the early return. `meeting!`
  // holds because the button that calls `run` is drawn only with a meeting.
  const { isBusy, error, run } = useRequest(`The minutes were not ${isSigning ? 'signed' : 'closed'}`, async () => {
    await (isSigning ? sign : finalize)(groupPeer(gid), meeting!)
    // Reached only when the request has succeeded, as a rejected one throws at the `await`.
    onClose()
  })
  if (!meeting) return null
  const texts = isSigning ? 'modals.meetingSign.' : 'modals.meetingFinalize.'
  const { date, title } = meeting
  // False for a meeting without a date, which the text below turns into a dash.
  const when =
    date !== null &&
    `${formatDateByLocale(date, 'D MMMM YYYY', 'jD jMMMM jYYYY')} ${intl.formatMessage({ id: 'common.hourLabel' })} ${clockText(date)}`
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="sm"
      titleFormattedMessageId={`${texts}title`}
      testId={`meeting-${step}-modal`}
      foot={
        <>
          <Failure error={error} className="w-full" />
          {/* Later somebody else may have changed what is to be closed or signed now. */}
          <SendButton
            textId={`modals.meeting.meetingCardButtons.${isSigning ? 'confirmConclusion' : 'finishMeeting'}`}
            color="success"
            fullWidth
            isBusy={isBusy}
            onPress={() => void run()}
            data-testid="confirm-minutes"
          />
        </>
      }
    >
      <div className="flex flex-col gap-3 text-sm text-typo-primary leading-7">
        <p>
          {intl.formatMessage(
            { id: `${texts}descriptionTitle` },
            {
              title,
              date: <b key="date">{when || '–'}</b>,
              // Called for the part of the message inside its `b` tag. `bdi` keeps a title in a
              // script of the other direction from reordering the words around it.
              b: (part) => (
                <b key="title">
                  <bdi>{part}</bdi>
                </b>
              ),
            },
          )}
        </p>
        <p>{intl.formatMessage({ id: `${texts}descriptionFirstPart` })}</p>
        <p>{intl.formatMessage({ id: `${texts}descriptionSecondPart` })}</p>
      </div>
    </ModalFrame>
  )
}
