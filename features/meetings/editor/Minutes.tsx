/*
 * Works out from the meeting and from the attendee that `isOwn` picks which single step is open,
 * and draws one button for it, or nothing at all. The button changes nothing by itself: it opens
 * the `meetingMinutes` dialog with that step, and the request is sent from there.
 */
import { useIntl } from 'react-intl'
import { openModal } from '../../../app/modals'
import { Button } from '../../../ui/kit/components/Button'
import { SignIcon, SuccessIcon } from '../../../ui/kit/icons'
import { DONE, type Meeting } from '../model'
import { type Attendee, isOwn } from '../people/attendees'

/** What is left to do with the minutes of a meeting that was held: to close them, then to sign them. */
export function Minutes({
  gid,
  meeting,
  people,
  canEdit,
}: {
  gid: number
  meeting: Meeting
  people: readonly Attendee[]
  canEdit: boolean
}) {
  const intl = useIntl()
  const { rid, isFinalized, status } = meeting
  const me = people.find(isOwn)
  // Closed minutes can only be signed, by an own attendee who has not signed, whatever `canEdit`
  // says. Open ones can only be finalized, once the status is `DONE`, by somebody who can edit.
  const step = isFinalized ? me && !me.hasSigned && 'sign' : status === DONE && canEdit && 'finalize'
  if (!step) return null
  const text = (id: string) => intl.formatMessage({ id })
  const isSigning = step === 'sign'
  return (
    <div className="mb-5 flex flex-col gap-3 rounded-xl bg-success/10 p-4">
      {!isSigning && <p className="text-sm text-typo-primary leading-6">{text('modals.meeting.concludeMeetingHint')}</p>}
      <Button
        variant="contained"
        color="success"
        fullWidth
        startIcon={isSigning ? <SignIcon className="w-5" /> : <SuccessIcon className="w-5" />}
        onPress={() => openModal('meetingMinutes', { gid, rid, step })}
        data-testid={isSigning ? 'sign-button' : 'meeting-finalization-button'}
      >
        {text(`modals.meeting.meetingCardButtons.${isSigning ? 'confirmConclusion' : 'finishMeeting'}`)}
      </Button>
    </div>
  )
}
