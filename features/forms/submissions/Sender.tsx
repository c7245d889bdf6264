import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { ContentHeader } from '../../../api/headers'
import { useIsPending } from '../../../app/bridge/pending'
import { followMessages } from '../../../app/messages/follow'
import { useUser } from '../../../app/peers/live'
import { capital, formatDateByLocale } from '../../../app/texts'
import { useFormPlace, useMessagesByRids } from '../../../ui/elements/form/place'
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

/** Who has changed a submission last. Its sender gets no notes of changes, but his device hears of each when it is made. */
function useChanger({ rid }: Submission, heard: number | null | undefined): string {
  const { peer } = useFormPlace()
  const [noted, setNoted] = useState<number | null>(null)
  const peerKey = peer?.key
  useEffect(() => {
    if (!peerKey) return
    return followMessages(
      peerKey,
      { under: rid },
      ({ message, date, senderUid }) => (message.header === ContentHeader.SERVICE ? { date, senderUid } : undefined),
      (notes) => setNoted([...notes.values()].sort((a, b) => a.date - b.date).at(-1)?.senderUid ?? null),
    ).end
  }, [peerKey, rid])
  return useUser(heard ?? noted ?? 0)?.completeName ?? ''
}

/** Who has filled in a form, and when. What was changed since, perhaps by an administrator, says so. */
export function Sender({ submission }: { submission: Submission }) {
  const { senderId, date } = submission
  const intl = useIntl()
  const user = useUser(senderId)
  const message = useMessagesByRids([submission.rid])?.[0]
  const changed = message?.updateDate
  const changer = useChanger(submission, message?.updatedBy)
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
            {changer && (
              <>
                {' · '}
                <bdi className="inline-block">{changer}</bdi>
              </>
            )}
          </span>
        )}
      </div>
      <Waiting submission={submission} />
    </div>
  )
}
