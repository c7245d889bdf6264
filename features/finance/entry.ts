import { writtenAt } from '../../ui/elements/entry-day'
import type { Label, Transaction, TransactionDirection } from './book'

/** Hours of the day that stand for its parts; "now" is the hour of saving. */
export const DAY_TIMES = ['9', '12', '15', '18', '21', 'now'] as const
export type DayTime = (typeof DAY_TIMES)[number]

/** A transaction as its editor shows it. */
export interface Entry {
  type: TransactionDirection
  categoryId: string | null
  /** Midnight at which the day begins. */
  day: number
  dayTime: DayTime
  sourceId: string | null
  amount: string
  title: string
  tagIds: readonly string[]
  memberId: number | null
}

const midnight = (time: number): number => new Date(time).setHours(0, 0, 0, 0)

export const dayTimeOf = (time: number): DayTime => {
  const hour = new Date(time).getHours()
  return DAY_TIMES.find((one) => hour <= Number(one)) ?? '21'
}

export const entryOf = (transaction: Transaction | null, type: TransactionDirection, now: number): Entry => ({
  type: transaction?.type ?? type,
  categoryId: transaction?.category?.rid ?? null,
  day: midnight(transaction?.time ?? now),
  dayTime: transaction ? dayTimeOf(transaction.time) : '9',
  sourceId: transaction?.source?.rid ?? null,
  amount: transaction?.amount ?? '',
  title: transaction?.title ?? '',
  tagIds: transaction?.tags.map(({ rid }) => rid) ?? [],
  memberId: transaction?.memberId ?? null,
})

/** The categories for a transaction. The own one stays among them, also where it was given to the other direction since. */
export const categoriesFor = (type: TransactionDirection, categories: readonly Label[], stored?: Transaction | null): readonly Label[] =>
  categories.filter((label) => label.type === `CAT_${type}` || (stored?.type === type && stored.category === label))

/** The chosen category, unless it belongs to the other direction. */
export const categoryOf = (
  { categoryId, type }: Pick<Entry, 'categoryId' | 'type'>,
  categories: readonly Label[],
  stored?: Transaction | null,
): Label | undefined => categoriesFor(type, categories, stored).find(({ rid }) => rid === categoryId)

/**
 * The fields that a change of the editor writes. Whoever corrects a word leaves the time as it was: the parts of the day are
 * coarser than what is stored.
 */
export function fieldsOf(entry: Entry, changes: Partial<Entry>, stored: Transaction | null, categories: readonly Label[], now: number) {
  const isChanged = (...names: (keyof Entry)[]) => !stored || names.some((name) => name in changes)
  const hasNewCategory = isChanged('categoryId', 'type')
  // Some programs write the category among the tags: it stays there until another is chosen.
  const category = hasNewCategory ? undefined : stored?.category?.rid
  const time = () => {
    const isNow = entry.dayTime === 'now'
    if (isNow && !stored && !('day' in changes)) return now
    const day = new Date(entry.day)
    if (!isNow && (!stored || 'dayTime' in changes)) return day.setHours(Number(entry.dayTime))
    // The day that is shown counts: "now" is only an hour.
    const clock = new Date(isNow ? now : stored!.time)
    return day.setHours(clock.getHours(), clock.getMinutes(), clock.getSeconds(), clock.getMilliseconds())
  }
  return {
    ...(isChanged('title') && { title: entry.title.trim() }),
    ...(isChanged('day', 'dayTime') && writtenAt(time())),
    ...(isChanged('type') && { type: entry.type }),
    ...(isChanged('amount') && { amount: Number.isSafeInteger(Number(entry.amount)) ? Number(entry.amount) : BigInt(entry.amount) }),
    ...(isChanged('sourceId') && { source_id: entry.sourceId }),
    ...(isChanged('memberId') && { member_user_ids: entry.memberId === null ? null : [entry.memberId] }),
    ...((hasNewCategory || isChanged('tagIds')) && {
      tag_ids: [...entry.tagIds, ...(category && stored!.tagIds.includes(category) ? [category] : [])],
    }),
    ...(hasNewCategory && { category_id: categoryOf(entry, categories, stored)?.rid ?? null }),
  }
}
