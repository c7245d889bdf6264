/*
 * Supplies the named day, if there is one, for a moment in time. The table in the browser answers
 * first; when it is empty the collection service is asked, and its items are parsed and stored for
 * the next start. The hook keeps the whole list in the query cache without letting it go stale, so
 * choosing another day is a search in memory.
 */
import { useQuery } from '@tanstack/react-query'
import { Api, type JsCollectionItem } from '../../api'
import { getWhitebrandValues } from '../../app/brand'
import { openDatabase } from '../../app/storage/database'
import { toJalali } from '../../app/texts/dates'

/** A day of the year that has a name, as the service describes it. */
export interface Occasion {
  id: number
  day: number
  month: number
  persianDescription: string
  isHoliday?: boolean
}

const COMMON = 2
const ALL = 10_000

const table = () =>
  openDatabase<{ events: Occasion }>(
    { events: '&id, calendarType, day, month, englishDescription, isHoliday, persianDescription' },
    'tavrune_collection_data',
  ).events

export function readOccasions(items: readonly Pick<JsCollectionItem, 'id' | 'value'>[]): Occasion[] {
  return items.flatMap(({ id, value }) => {
    try {
      const data = JSON.parse(value || '{}') as Partial<Occasion>
      // The item's own id comes after the spread and wins over one inside the JSON. Number turns
      // "30" into 30, which the strict comparison in occasionOf needs; a missing day becomes NaN
      // and matches no date.
      return [{ ...data, id, day: Number(data.day), month: Number(data.month), persianDescription: String(data.persianDescription ?? '') }]
    } catch {
      return [] // one unreadable day takes no other with it
    }
  })
}

async function loadCalendarOccasions(): Promise<readonly Occasion[]> {
  const stored = await table().orderBy('id').toArray()
  if (stored.length > 0) return stored
  const { isWhitebrand, appId } = getWhitebrandValues()
  // An appId of 7 asks for collection 1007. An empty answer falls back to the common collection.
  const own = isWhitebrand ? await Api.loadCollectionData(0, Number(appId) + 1000, ALL, null) : []
  const items = own.length > 0 ? own : await Api.loadCollectionData(0, COMMON, ALL, null)
  const occasions = readOccasions(items)
  await table().bulkPut(occasions)
  return occasions
}

/** What a day is known for, by the Jalali calendar. */
export function occasionOf(occasions: readonly Occasion[], time: number): Occasion | undefined {
  const { month, day } = toJalali(new Date(time))
  return occasions.find((one) => one.month === month && one.day === day)
}

export const useOccasion = (time: number): Occasion | undefined => {
  const { data } = useQuery({ queryKey: ['occasions'], queryFn: loadCalendarOccasions, staleTime: Number.POSITIVE_INFINITY })
  return data && occasionOf(data, time)
}
