import type { UiMessage } from '../../../../app/messages/message'
import { type CardData, lineOf } from './data'
import { ItemHead } from './Task'

/** A list or a tag that a group's work is sorted by. */
export const AdminCard = ({ data, message }: { data: CardData; message?: UiMessage }) => (
  <div className="min-w-40 py-1">
    <ItemHead title={lineOf(data.title)} {...(message && { message })} />
    <div className="text-sm leading-6">{lineOf(data.text)}</div>
  </div>
)
