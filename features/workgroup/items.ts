import { called, groupItems, type Item, last, long, minutes, moment, number, prose, text, wordsBy } from '../../app/features/plain-items'
import { direction, money } from '../finance/currency'

const task = { _title: text, _status: last(text), _description: prose }
const transaction = { title: prose, amount: money, type: direction }
const TIMES = 'modals.workgroup.workgroupTimeTrackAddOrUpdate'
const time_track = {
  start_date: called(`${TIMES}.entranceTime`, long, moment),
  end_date: called(`${TIMES}.leavingTime`, long, moment),
  miscellaneous_duration: called(`${TIMES}.miscellaneous`, number, minutes),
  description: text,
}

/** What the members of a workgroup put between their messages. */
export const work = groupItems({ task, transaction, time_track })

/** What was typed in the dialog of any of them. */
export const typedWords = wordsBy({ ...transaction, ...task, description: text })

export type Task = Item<typeof task>
export type Payment = Item<typeof transaction>
export type TimeTrack = Item<typeof time_track>

export default work.code
