/*
 * Draws a task from loosely typed data and lends two of its parts to others. ItemHead is also the
 * head of AdminCard, and isStatus is also the test by which itemChanges decides whether a status
 * can be told. TaskCard narrows the unknown fields first, then leaves out the rows that have
 * nothing to show.
 */
import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import type { UiMessage } from '../../../../app/messages/message'
import { capital, localizeDigits } from '../../../../app/texts'
import { TaskStatusIcons } from '../../../kit/icons/status'
import { EmojiText } from '../../../kit/text/EmojiText'
import { MessageText } from '../../text/MessageText'
import { type CardData, lineOf } from './data'

/** The head of an item that people work on together: its name, and who changed it last. */
export function ItemHead({ title, message }: { title: string; message?: UiMessage }) {
  // The sender of the message is taken as the one who made the change, so without a message the
  // second line is left out and the title stands alone.
  const intl = useIntl()
  return (
    <>
      <div className="line-clamp-3 font-bold leading-6 [overflow-wrap:anywhere]">
        <bdi>
          <EmojiText text={title} />
        </bdi>
      </div>
      {message && (
        <span className="block truncate text-(--quiet) text-xs leading-5">
          {capital(intl.formatMessage({ id: 'message.changedBy' }))}{' '}
          <bdi className="font-bold text-(--link)">
            <EmojiText text={message.sender.title} />
          </bdi>
        </span>
      )}
    </>
  )
}

/**
 * The label stays inline with its value, and long values are cut after six lines so that one
 * description can't stretch the card.
 */
const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="line-clamp-6 text-sm leading-6 [overflow-wrap:anywhere]">
    <span className="inline-block text-(--quiet)">{capital(label)}:</span> {children}
  </div>
)

/**
 * The keys of the icon table are the list of known statuses, so a status added there passes
 * isStatus at once and then also needs its text under modal.editTask.statuses.
 */
type StatusName = keyof typeof TaskStatusIcons
/**
 * Asks for own keys, since a plain "in" test would let inherited names such as "toString" through
 * as a status.
 */
export const isStatus = (value: unknown): value is StatusName => typeof value === 'string' && Object.hasOwn(TaskStatusIcons, value)

/** A task as a message: its name, where it stands, and what it is about. */
export function TaskCard({ data, message }: { data: CardData; message?: UiMessage }) {
  const intl = useIntl()
  const { _status: status } = data
  const description = lineOf(data._description)
  // A status that isn't known gives null here and no status row below, so neither an icon nor a
  // text id is ever looked up for it.
  const StatusIcon = isStatus(status) ? TaskStatusIcons[status] : null
  return (
    <div className="min-w-[min(13rem,100cqw-6rem)] py-1">
      <ItemHead
        title={lineOf(data._title) || lineOf(data.text) || capital(intl.formatMessage({ id: 'contentTypes.task' }))}
        {...(message && { message })}
      />
      <div className="mt-1.5 border-current/12 border-t pt-1.5">
        {isStatus(status) && (
          <Row label={intl.formatMessage({ id: 'message.json.status' })}>
            <span className="inline-flex items-center gap-1 align-bottom">
              {StatusIcon && <StatusIcon className="w-5" />}
              {capital(intl.formatMessage({ id: `modal.editTask.statuses.${status}` }))}
            </span>
          </Row>
        )}
        {lineOf(data.num) && <Row label={intl.formatMessage({ id: 'message.json.number' })}>{localizeDigits(lineOf(data.num))}</Row>}
        {description && (
          <Row label={intl.formatMessage({ id: 'message.json.description' })}>
            <MessageText text={description} className="w-fit max-w-full" />
          </Row>
        )}
      </div>
    </div>
  )
}
