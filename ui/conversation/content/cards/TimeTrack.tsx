/*
 * Shows one stretch of work as a net total above its details. Start and end are read as epoch
 * milliseconds, their distance becomes the span, and errands are taken off it for the total. A
 * missing time stays null up to the formatting, where it turns into a dash, so an unfinished entry
 * still gets a card.
 */
import { useIntl } from 'react-intl'
import { capital, clockDigits, formatDateByLocale, localizeDigits } from '../../../../app/texts'
import { TimeTrackIcon } from '../../../kit/icons'
import { MessageText } from '../../text/MessageText'
import { type CardData, lineOf, numberOf, timeOf } from './data'

const MINUTE = 60_000
const HOUR = 60 * MINUTE

const UNKNOWN = '–'
/**
 * Whole hours and the minutes left over: 5,400,000 ms gives 1 and 30. Hours don't wrap at a day,
 * so 26 hours stay 26.
 */
const spanText = (span: number): string => clockDigits(Math.floor(span / HOUR), Math.floor((span % HOUR) / MINUTE))
/**
 * Read in the time zone of the device, so the same entry can show other hours elsewhere.
 */
const timeText = (time: number | null): string =>
  time === null ? UNKNOWN : clockDigits(new Date(time).getHours(), new Date(time).getMinutes())

/** When somebody came and went, and what is left after errands. */
export function TimeTrackMessageView({ data }: { data: CardData }) {
  const intl = useIntl()
  const label = (name: string) => intl.formatMessage({ id: `modals.workgroup.workgroupTimeTrackAddOrUpdate.${name}` })
  const [start, end] = [timeOf(data.start_date), timeOf(data.end_date)]
  // Another program may leave the end out.
  const span = start === null || end === null ? null : Math.max(0, end - start)
  // Stored in minutes and turned into milliseconds to match the span: 90 becomes 5,400,000.
  // Missing, unreadable or negative values count as zero, which also drops the errands row. From a
  // span of 8 hours these 90 minutes leave 6:30, and the total stops at zero if errands are
  // longer.
  const errands = Math.max(0, numberOf(data.miscellaneous_duration) ?? 0) * MINUTE
  const description = lineOf(data.description)
  // The first part of a pair completes the text id of its label and is the React key too, so it
  // has to be unique.
  const rows = [
    ['date', start === null ? UNKNOWN : formatDateByLocale(start, 'D MMMM YYYY', 'jD jMMMM jYYYY')],
    ['entrance', timeText(start)],
    ['leave', timeText(end)],
    ['timeTrack', span === null ? UNKNOWN : spanText(span)],
    ...(errands ? [['miscellaneous', spanText(errands)]] : []),
  ] as const
  return (
    <div className="min-w-[min(15rem,100cqw-6rem)] py-1">
      <div className="flex items-center gap-2.5 border-current/12 border-b pb-2">
        <TimeTrackIcon className="w-6" color="primary" />
        <span className="text-sm">{capital(intl.formatMessage({ id: 'message.netTimeTrack' }))}</span>
        <strong className="ms-auto ps-4 text-base">{span === null ? UNKNOWN : spanText(Math.max(0, span - errands))}</strong>
      </div>
      <dl className="grid grid-cols-[1fr_auto] gap-x-6 gap-y-0.5 pt-2 text-sm leading-6">
        {rows.map(([name, value]) => (
          <div key={name} className="contents">
            <dt className="text-(--quiet)">{capital(label(name!))}</dt>
            <dd className="text-end">{localizeDigits(value!)}</dd>
          </div>
        ))}
      </dl>
      {description && <MessageText text={description} className="mt-2 border-current/12 border-t border-dashed pt-2 text-sm leading-5" />}
    </div>
  )
}
