/*
 * Keeps the filled forms of a group, in the database and in the state that the screen reads.
 * Events take two paths: `process` writes them to the tables, and `apply` brings the state in
 * memory up to date without reading the tables again. `read` builds that state from the stored
 * rows, and both turn rows into submissions in the same way and order. `rules` lets changes by
 * several people be merged answer by answer.
 */
import { type FeatureCode, type ItemEvent, removedBy, withRows } from '../../app/features/feature'
import { type Data, members } from '../../app/features/fields'
import { useFeatureState } from '../../app/features/group-items'
import { setting } from '../../app/peers/group'
import type { UiPeer } from '../../app/peers/peer'
import type { Database } from '../../app/storage/database'
import { type CountryDivision, SharedDB } from '../../app/storage/shared'
import { FORM_TABLES, FormDB, type FormRows, type Submission as Row } from '../../app/tables/forms'
import { answerWords } from '../../ui/elements/form/answer-words'
import { type Cell, type FormElement, isRecord, readCells, readElements } from '../../ui/elements/form/element'
import { answersBy } from '../../ui/elements/form/merging'
import { giveBackForm } from './editing'

/** A filled form, as somebody sent it. */
export interface Submission {
  rid: string
  senderId: number
  /** Epoch milliseconds. */
  date: number
  /** Counted by the service; null until it has. */
  number: number | null
  answers: readonly Cell[]
  /** The whole of what it holds, also what isn't known here. */
  content: Readonly<Record<string, unknown>>
}

export interface FormState {
  /** The latest first. */
  submissions: readonly Submission[]
}

/**
 * 'messagesent' is missing on purpose of storage: `process` then only corrects the date of the
 * row, while `apply` adds that kind itself.
 */
const WRITTEN: readonly ItemEvent['kind'][] = ['messageload', 'messagereceive', 'messagesend', 'messagechange']

async function process(database: Database<FormRows>, events: readonly ItemEvent[]): Promise<void> {
  const db = FormDB(database)
  // Rows are written together before the other events are gone through, so a submission that
  // arrives and is deleted in one batch ends up deleted.
  const rows = events.flatMap(({ kind, rid, date, senderId, item }): Row[] =>
    item && WRITTEN.includes(kind) ? [{ date, senderUserId: senderId, randomId: rid, data: item.data }] : [],
  )
  if (rows.length > 0) await db.putSubmissions(rows)
  for (const { kind, peer, rid, rids, date, collectionData } of events) {
    if (kind === 'messagesent') await db.updateDataDate(date, rid)
    else if (kind === 'messageerror') await db.removeData([rid])
    else if (kind === 'messagedelete') await db.removeData(rids ?? [])
    else if (kind === 'dialogdelete') await giveBackForm(peer)
    else if (kind === 'collectiondataload') {
      // Entries without a value or a type are dropped first, which is what the cast below relies
      // on.
      const divisions = (collectionData ?? []).filter(({ value, type }) => value !== null && type !== null)
      await SharedDB.addOrUpdateBulkCountryDivisionData(divisions as CountryDivision[])
    }
  }
}

const newestFirst = (a: Submission, b: Submission) => b.date - a.date

/**
 * Content that isn't a record counts as empty, so a damaged row still gives a submission. A number
 * of 0 stays 0; only a missing one becomes null.
 */
const toSubmission = ({ randomId, senderUserId, date, data }: Row): Submission => {
  const content = isRecord(data.content) ? data.content : {}
  return {
    rid: randomId,
    senderId: senderUserId,
    date,
    number: data.num === undefined || data.num === null ? null : Number(data.num),
    answers: readCells(content.fields),
    content,
  }
}

const cellsIn = ({ content }: Data) => readCells(isRecord(content) ? content.fields : [])

/** Each answer by itself, as its element asks for it. */
function rules(group: Parameters<typeof setting>[0]) {
  // The definition is read when an answer is first looked at, and then kept along with the map by
  // tag. Both last as long as this set of rules, so a changed definition needs a new call.
  let read: readonly FormElement[] | undefined
  const elements = () => (read ??= readElements(setting(group, 'meta-schema')))
  let byTag: ReadonlyMap<string, FormElement> | undefined
  const elementOf = (tag: string) => (byTag ??= new Map(elements().map((element) => [element.tag, element]))).get(tag)
  const words = (to: Data, from: Data) => answerWords(elements(), cellsIn(to), cellsIn(from))
  return { wg_form: { fields: { content: members({ fields: answersBy(elementOf) }) }, words } }
}

export default {
  tables: FORM_TABLES,
  rules,
  process,
  read: async (database) => {
    const rows = await FormDB(database).getAllData()
    return { submissions: rows.map(toSubmission).sort(newestFirst) }
  },
  // A sent submission counts here if its event carries the item. Rows are matched by `rid`, so it
  // takes the place of the one shown while sending.
  apply({ submissions }, events) {
    const written = events.flatMap(({ kind, rid, date, senderId, item }) =>
      item && (kind === 'messagesent' || WRITTEN.includes(kind))
        ? toSubmission({ date, senderUserId: senderId, randomId: rid, data: item.data })
        : [],
    )
    return { submissions: withRows(submissions, ({ rid }) => rid, written, removedBy(events), newestFirst) }
  },
} satisfies FeatureCode<FormRows, FormState>

/** The submissions of a form; null until they were read. */
export const useSubmissions = (peer: Pick<UiPeer, 'id'>): readonly Submission[] | null =>
  useFeatureState<FormState>(peer)?.submissions ?? null
