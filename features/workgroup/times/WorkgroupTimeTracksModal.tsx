/*
 * Adds up the working times in a group between two days, at first from the beginning of this month
 * until today. The two days are plain instants in state, and `totalsOf` widens them to whole days
 * and sums anew at each render. Sums are held back in two cases: they stay blank while the days
 * are the wrong way round, and a spinner stands in for them while the group is loading.
 */
import { startOfMonth } from '@internationalized/date'
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { useUpToDate } from '../../../app/history/up-to-date'
import { capital } from '../../../app/texts'
import { dayIn } from '../../../app/texts/calendar'
import { CatchingUp } from '../../../ui/elements/CatchingUp'
import { DateField, instantOf } from '../../../ui/kit/components/fields/DateField'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { Spinner } from '../../../ui/kit/components/Spinner'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { work } from '../items'
import { hoursText, totalsOf } from './working-time'

const TEXTS = 'modals.workgroup.workgroupTimeTracksReport'
/**
 * Each row pairs a key of what `totalsOf` returns with the message id of its label, in the order
 * shown. The literal types from `as const` let `totals[name]` be checked.
 */
const TOTALS = [
  ['operating', 'totalOperatingHours'],
  ['miscellaneous', 'totalMiscellaneousHours'],
  ['net', 'netOperatingHours'],
] as const

/** How long the members have worked between two days. */
export default function WorkgroupTimeTracksModal({ isOpen, onClose, peer }: DialogProps<'workgroupTimeTracks'>) {
  const intl = useIntl()
  // The month is counted in the calendar of the date that `dayIn` returns, and the field needs it
  // as an instant again.
  const [from, setFrom] = useState(() => instantOf(startOfMonth(dayIn(Date.now()))))
  const [until, setUntil] = useState(Date.now)
  const tracks = work.use(peer)?.time_track ?? []
  // Sums over half of them would be wrong.
  const upToDate = useUpToDate(peer)
  // Compares the midnight that begins the first day, not its instant as it stands. From 15:00
  // until 1:00 of the same day is a proper range of one day, though the first instant is the later
  // one.
  const isWrong = new Date(from).setHours(0, 0, 0, 0) > until
  // With the days the wrong way round no track can lie between them and each sum is 0. That would
  // read like a real result, which is why the rows check `isWrong` first.
  const totals = totalsOf(tracks, from, until)
  const error = (id: string) => (isWrong ? intl.formatMessage({ id: `modals.workgroup.workgroupTimeTrackAddOrUpdate.error.${id}` }) : null)
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      titleFormattedMessageId={`${TEXTS}.modalTitle`}
      testId="workgroup-time-tracks-modal"
    >
      <div className="flex gap-3">
        <DateField
          labelId={`${TEXTS}.fromDate`}
          value={from}
          onChange={(day) => day !== null && setFrom(day)}
          clearable={false}
          error={error('startDate')}
          showError
          className="flex-1"
          testId="time-tracks-from"
        />
        <DateField
          labelId={`${TEXTS}.untilDate`}
          value={until}
          onChange={(day) => day !== null && setUntil(day)}
          clearable={false}
          error={error('endDate')}
          showError
          className="flex-1"
          testId="time-tracks-until"
        />
      </div>
      <CatchingUp isShown={upToDate === 'catching up'} />
      <h3 className="mb-2 font-medium text-sm text-typo-primary">{capital(intl.formatMessage({ id: `${TEXTS}.ofAllMembers` }))}</h3>
      <dl>
        {TOTALS.map(([name, id]) => (
          <div key={name} className="flex items-baseline justify-between border-dividerBorder border-t py-3">
            <dt className="text-sm text-typo-secondary">{capital(intl.formatMessage({ id: `${TEXTS}.${id}` }))}</dt>
            <dd dir="ltr" className="font-bold text-lg text-typo-primary" data-testid={`time-tracks-${name}`}>
              {isWrong ? '' : upToDate === 'loading' ? <Spinner className="size-4" /> : hoursText(totals[name])}
            </dd>
          </div>
        ))}
      </dl>
    </ModalFrame>
  )
}
