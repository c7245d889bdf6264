import { lasting } from '../../api/lasting'
import { type Database, openDatabase } from './database'

// What belongs to no single conversation.

/** 1 a country, then province, township, district, city, village. */
export type CountryDivisionType = 1 | 2 | 3 | 4 | 5 | 6

export interface CountryDivision {
  id: number
  value: string
  parentId?: number | null
  type: CountryDivisionType
}

interface SharedRows {
  country_divisions: CountryDivision
  temp_data: { key: string; data: string }
  emoji_tbl: { unified: string; count: number }
  tour_tbl: { location: string; status: boolean }
  file_data: { fileId: string; path: string; hash: string }
}

/** Unfinished forms are here alone. */
const NAME = lasting('account', 'shared')

const database = (): Database<SharedRows> =>
  openDatabase(
    {
      country_divisions: '&id, value, parentId, type',
      temp_data: '&key, data',
      emoji_tbl: '&unified, count',
      tour_tbl: '&location, status',
      file_data: '&fileId, path, hash',
    },
    NAME,
  )

const MOST_USED = 30

export const SharedDB = {
  delete: () => database().delete(),

  addOrUpdateBulkCountryDivisionData: (rows: readonly CountryDivision[]) => database().country_divisions.bulkPut(rows),
  /** The children of a division, of one level or all; without a parent the countries. */
  getCountryDivisionData(parentId?: number | null, type?: CountryDivisionType): Promise<CountryDivision[]> {
    const divisions = database().country_divisions
    if (type)
      return divisions
        .where('parentId')
        .equals(parentId!)
        .and((row) => row.type === type)
        .sortBy('id')
    return parentId ? divisions.where('parentId').equals(parentId).sortBy('id') : divisions.where('type').equals(1).sortBy('id')
  },
  getSingleDivision: (id: number) => database().country_divisions.get(id),

  setTempData: (key: string, data: string) => database().temp_data.put({ key, data }),
  getTempData: (key: string) => database().temp_data.get(key),
  removeTempData: (key: string) => database().temp_data.delete(key),

  addToEmojiTbl: (unified: string, count: number) => database().emoji_tbl.put({ unified, count }),
  getCount: (unified: string) => database().emoji_tbl.get(unified),
  getEmoji: () => database().emoji_tbl.orderBy('count').reverse().limit(MOST_USED).toArray(),

  /** Whether the one-time guide of a place was shown. */
  addTourData: (location: string, status: boolean) => database().tour_tbl.put({ location, status }),
  getTourStatus: (location: string) => database().tour_tbl.get(location),

  /** Local copies of files, with a digest that tells whether the copy is still the same. */
  addOrUpdateFileData: (fileId: string, path: string, hash: string) => database().file_data.put({ fileId, path, hash }),
  getFileData: (fileId: string) => database().file_data.get(fileId),
  removeFileData: (fileId: string) => database().file_data.delete(fileId),
}
