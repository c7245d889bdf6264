import { useIntl } from 'react-intl'
import { useUser } from '../../../app/peers/live'
import { formatDateByLocale } from '../../../app/texts'
import { Avatar } from '../../../ui/kit/components/Avatar'
import type { Submission } from '../forms'

export const whenText = (time: number, at: string): string =>
  `${formatDateByLocale(time, 'dddd D MMMM YYYY', 'dddd jD jMMMM jYYYY')} ${at} ${formatDateByLocale(time, 'HH:mm', 'HH:mm')}`

/** Who has filled in a form, and when. */
export function Sender({ submission: { senderId, date } }: { submission: Submission }) {
  const intl = useIntl()
  const user = useUser(senderId)
  return (
    <div className="mb-5 flex items-center gap-3">
      <Avatar src={user?.avatar} name={user?.completeName} placeholder={user?.placeholder ?? 'empty'} />
      <div className="min-w-0">
        <bdi className="block truncate font-medium text-sm text-typo-primary">{user?.completeName}</bdi>
        <span className="text-typo-secondary text-xs">{whenText(date, intl.formatMessage({ id: 'moment.at' }))}</span>
      </div>
    </div>
  )
}
