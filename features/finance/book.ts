import { Api, type JsGroup } from '../../api'
import type { Json } from '../../api/exact-json'
import { readFeature, useFeatureState } from '../../app/features/group-items'
import { called, groupItems, last, list, long, moment, number, order, prose, text, whole } from '../../app/features/plain-items'
import type { UiPeer } from '../../app/peers/peer'
import { personName } from '../../app/peers/people'
import { formatText } from '../../app/texts'
import { timeHere } from '../../ui/elements/entry-day'
import { direction, money } from './currency'

export type TransactionDirection = 'IN' | 'OUT'
export type FinanceTagType = 'CAT_IN' | 'CAT_OUT' | 'TAG'

/** A category or a tag: they differ by type, and only tags have a colour. */
export interface Label {
  rid: string
  isNew: boolean
  title: string
  color: string
  type: FinanceTagType
}

/** Where the money is: a bank account or a cash box. */
export interface Source {
  rid: string
  isNew: boolean
  title: string
  type: 'BANK' | 'CASH'
  card: string
  account: string
}

export interface Transaction {
  rid: string
  /** When it was written down, in epoch milliseconds. */
  date: number
  senderId: number
  isNew: boolean
  title: string
  /** When the money moved, by the clock of whoever wrote it down: the same day for everybody. */
  time: number
  type: TransactionDirection
  /** Decimal text, which no length rounds. */
  amount: string
  source: Source | undefined
  /** Whom it is assigned to. */
  memberId: number | null
  category: Label | undefined
  tags: readonly Label[]
  /** Its tags as they are stored, those that are gone and a category of other programs among them. */
  tagIds: readonly string[]
}

/** What a finance group has written down. */
export interface Book {
  /** In the order in which the money moved. */
  transactions: readonly Transaction[]
  sources: readonly Source[]
  categories: readonly Label[]
  tags: readonly Label[]
}

/** Written as a number, also one that no JavaScript number holds. */
const amount: (value: Json | undefined) => string | number | bigint = money

const SOURCE = 'modals.financeSourceAddOrUpdate'

/** What sources and labels are called, as far as they were drawn. */
const titles = new Map<string, string>()
const titleOf = (rid: string): string | null => (rid ? (titles.get(rid) ?? null) : '')

const items = groupItems({
  transaction: {
    title: prose,
    transaction_date: called('finance.date', long, moment),
    transaction_clock: last(text),
    type: direction,
    amount,
    source_id: called('finance.source', long, titleOf),
    // Only one person is in charge.
    member_user_ids: called('finance.export.assignee', whole(list(number)), ([uid]) => personName(uid ?? null)),
    tag_ids: list(text),
    category_id: called('finance.category', long, titleOf),
  },
  admin_source: {
    title: text,
    type: called(`${SOURCE}.type`, text, (type) => formatText(`${SOURCE}.sourceTypes.${type === 'CASH' ? type : 'BANK'}`)),
    card_num: called(`${SOURCE}.cardNumber`, text),
    account_num: called(`${SOURCE}.accountNumber`, text),
    sort_key: order,
  },
  admin_tag: { title: text, type: last(text), color: last(text), sort_key: order },
})

type Items = Awaited<ReturnType<typeof items.code.read>>

export function toBook({ transaction, admin_source, admin_tag }: Items): Book {
  const sources = admin_source.map(
    ({ rid, isNew, title, type, card_num, account_num }): Source => ({
      ...{ rid, isNew },
      title,
      type: type === 'CASH' ? 'CASH' : 'BANK',
      card: card_num,
      account: account_num,
    }),
  )
  const labels = admin_tag.map(({ rid, isNew, title, color, type }): Label => ({ rid, isNew, title, color, type: type as FinanceTagType }))
  const labelOf = new Map(labels.map((label) => [label.rid, label]))
  const sourceOf = new Map(sources.map((source) => [source.rid, source]))
  const transactions = transaction.map((item): Transaction => {
    // Some programs write the category among the tags.
    const own = labels.length === 0 ? [] : [item.category_id, ...item.tag_ids].flatMap((rid) => labelOf.get(rid) ?? [])
    return {
      rid: item.rid,
      date: item.date,
      senderId: item.senderId,
      isNew: item.isNew,
      title: item.title,
      time: timeHere(item) ?? item.date,
      type: item.type === 'IN' ? 'IN' : 'OUT',
      amount: String(item.amount),
      source: sourceOf.get(item.source_id),
      memberId: item.member_user_ids[0] || null,
      category: own.find(({ type }) => type !== 'TAG'),
      tags: labels.filter((label) => label.type === 'TAG' && own.includes(label)),
      tagIds: item.tag_ids,
    }
  })
  return {
    transactions: transactions.sort((a, b) => a.time - b.time || a.date - b.date),
    sources,
    categories: labels.filter(({ type }) => type !== 'TAG'),
    tags: labels.filter(({ type }) => type === 'TAG'),
  }
}

export default items.code

const books = new WeakMap<Items, Book>()

/** Made once, however many dialogs ask for it. */
function bookOf(state: Items): Book {
  let book = books.get(state)
  if (!book) {
    books.set(state, (book = toBook(state)))
    for (const { rid, title } of [...state.admin_source, ...state.admin_tag]) titles.set(rid, title)
  }
  return book
}

/** What stands in a group's book; null until it was read. */
export function useBook(peer: Pick<UiPeer, 'id'>): Book | null {
  const state = useFeatureState<Items>(peer)
  return state && bookOf(state)
}

/** The same with everything that came until now, also while it isn't shown. */
export async function readBook(peer: Pick<UiPeer, 'id'>): Promise<Book | null> {
  const state = await readFeature<Items>(peer.id)
  return state && bookOf(state)
}

/** What was typed in the dialog of an entry. */
export const entryWords = (kind: 'transaction' | 'admin_source' | 'admin_tag') => items.code.rules[kind]!.words!
export const addEntry = items.add
export const changeEntry = items.change
export const removeEntry = (peer: UiPeer, rid: string): void => void items.remove(peer, [rid])

/** Administrators may change every transaction, other members those that they wrote down or that are assigned to them. */
export const canEditTransaction = ({ senderId, memberId }: Transaction, group: JsGroup): boolean =>
  group.isMember && (group.canEditAdmins || [senderId, memberId].includes(Api.getUid()))

/** Whoever was paid may correct a transaction, but not make it vanish. */
export const canDeleteTransaction = ({ senderId }: Transaction, group: JsGroup): boolean =>
  group.isMember && (group.canEditAdmins || senderId === Api.getUid())

/** Whose transaction it is. */
export const personOf = ({ senderId, memberId }: Transaction): number => memberId ?? senderId
