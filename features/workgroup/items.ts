import { groupItems, type Item, long, number, prose, text } from '../../app/features/plain-items'
import { decimalText } from '../../app/texts'
import { moneyRules } from '../finance/currency'

const task = { _title: text, _status: text, _description: prose }
const transaction = { title: prose, amount: decimalText, type: text }
const time_track = { start_date: long, end_date: long, miscellaneous_duration: number, description: text }

/** What the members of a workgroup put between their messages. */
export const work = groupItems({ task, transaction, time_track }, { transaction: moneyRules })

export type Task = Item<typeof task>
export type Payment = Item<typeof transaction>
export type TimeTrack = Item<typeof time_track>

export default work.code
