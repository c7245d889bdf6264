import { useIntl } from 'react-intl'
import { clockDigits, formatDateByLocale, localizeDigits } from '../../../../app/texts'
import { TimeTrackIcon } from '../../../kit/icons'
import { MessageText } from '../../text/MessageText'
import { type CardData, lineOf, numberOf } from './data'

const MINUTE = 60_000
const HOUR = 60 * MINUTE

const spanText = (span: number): string => clockDigits(Math.abs(Math.floor(span / HOUR)), Math.abs(Math.floor((span % HOUR) / MINUTE)))
const timeText = (date: Date): string => clockDigits(date.getHours(), date.getMinutes())

/** When somebody came and went, and what is left after errands. */
export function TimeTrackMessageView({ data }: { data: CardData }) {
  const intl = useIntl()
  const label = (name: string) => intl.formatMessage({ id: `modals.workgroup.workgroupTimeTrackAddOrUpdate.${name}` })
  const [start, end] = [numberOf(data.start_date) ?? 0, numberOf(data.end_date) ?? 0]
  const errands = (numberOf(data.miscellaneous_duration) ?? 0) * MINUTE
  const description = lineOf(data.description)
  const rows = [
    ['date', formatDateByLocale(start, 'D MMMM YYYY', 'jD jMMMM jYYYY')],
    ['entrance', timeText(new Date(start))],
    ['leave', timeText(new Date(end))],
    ['timeTrack', spanText(end - start)],
    ...(errands ? [['miscellaneous', spanText(errands)]] : []),
  ] as const
  return (
    <div className="min-w-[min(15rem,100cqw-6rem)] py-1">
      <div className="flex items-center gap-2.5 border-current/12 border-b pb-2">
        <TimeTrackIcon className="w-6" color="primary" />
        <span className="text-sm first-letter:uppercase">{intl.formatMessage({ id: 'message.netTimeTrack' })}</span>
        <strong className="ms-auto ps-4 text-base">{spanText(Math.max(0, end - start - errands))}</strong>
      </div>
      <dl className="grid grid-cols-[1fr_auto] gap-x-6 gap-y-0.5 pt-2 text-sm leading-6">
        {rows.map(([name, value]) => (
          <div key={name} className="contents">
            <dt className="text-(--quiet) first-letter:uppercase">{label(name!)}</dt>
            <dd className="text-end">{localizeDigits(value!)}</dd>
          </div>
        ))}
      </dl>
      {description && <MessageText text={description} className="mt-2 border-current/12 border-t border-dashed pt-2 text-sm leading-5" />}
    </div>
  )
}
