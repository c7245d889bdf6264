import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { useIsPending } from '../../../app/bridge/pending'
import { useUser } from '../../../app/peers/live'
import { capital, formatDateByLocale } from '../../../app/texts'
import { useMessagesByRids } from '../../../ui/elements/form/place'
import { Avatar } from '../../../ui/kit/components/Avatar'
import { useKitTexts } from '../../../ui/kit/texts'
import type { Submission } from '../forms'

export const whenText = (time: number, at: string): string =>
  `${formatDateByLocale(time, 'dddd D MMMM YYYY', 'dddd jD jMMMM jYYYY')} ${at} ${formatDateByLocale(time, 'HH:mm', 'HH:mm')}`

/** Says that a submission, or a change to it, hasn't reached the service yet. */
export function Waiting({ submission: { rid, senderId } }: { submission: Submission }) {
  const text = useKitTexts()
  const message = useMessagesByRids(senderId === Api.getUid() ? [rid] : [])?.[0]
  const isChanged = useIsPending(rid)
  return (message?.state === 'pending' || isChanged) && <span className="shrink-0 text-warning text-xs">{text('statePending')}</span>
}

/** Who has filled in a form, and when. What was changed since, perhaps by an administrator, says so. */
export function Sender({ submission }: { submission: Submission }) {
  const { senderId, date } = submission
  const intl = useIntl()
  const user = useUser(senderId)
  const changed = useMessagesByRids([submission.rid])?.[0]?.updateDate
  const when = (time: number) => whenText(time, intl.formatMessage({ id: 'moment.at' }))
  return (
    <div className="mb-5 flex items-center gap-3">
      <Avatar src={user?.avatar} name={user?.completeName} placeholder={user?.placeholder ?? 'empty'} />
      <div className="min-w-0 flex-1">
        <bdi className="block truncate font-medium text-sm text-typo-primary">{user?.completeName}</bdi>
        <span className="block text-typo-secondary text-xs">{when(date)}</span>
        {!!changed && (
          <span className="block text-typo-secondary text-xs">
            {/* Of a change from before this device knew the form, nobody here knows the date. */}
            {capital(
              changed > date
                ? intl.formatMessage({ id: 'modals.formSubmission.changedOn' }, { date: when(changed) })
                : intl.formatMessage({ id: 'message.edited' }),
            )}
          </span>
        )}
      </div>
      <Waiting submission={submission} />
    </div>
  )
}
