import { type Database, openDatabase } from '../storage/database'

export interface Submission {
  date: number
  senderUserId: number
  randomId: string
  /** The answers, as the item holds them. */
  data: Record<string, unknown>
}

export interface FormRows {
  form_data: Submission
  /** Choices that depend on each other, grouped by their parent; those without one under `firstLevel`. */
  form_cascade: { tagId: string; cascadeData: Record<string, unknown[]> }
  /** Which version of a field's choices is stored. */
  form_cascade_version: { id: string; versionKey: string }
}

export const FORM_TABLES: Record<keyof FormRows, string> = {
  form_data: '&[senderUserId+randomId], randomId',
  form_cascade: '&tagId',
  form_cascade_version: '&id',
}

/** The tables of one form, by its group or from the database that a feature was handed. */
export function FormDB(form: number | Database<FormRows>) {
  const db = typeof form === 'number' ? openDatabase<FormRows>(FORM_TABLES, String(form)) : form
  return {
    putSubmissions: (rows: readonly Submission[]) => db.form_data.bulkPut(rows),
    /** Resolves with the number of submissions that were changed. */
    updateDataDate: (date: number, randomId: string) => db.form_data.where('randomId').equals(randomId).modify({ date }),
    getData: (randomId: string) => db.form_data.where('randomId').equals(randomId).first(),
    getAllData: () => db.form_data.toArray(),
    removeData: (randomIds: readonly string[]) =>
      db.form_data
        .where('randomId')
        .anyOf([...randomIds])
        .delete(),

    putCascade: (tagId: string, cascadeData: Record<string, unknown[]>) => db.form_cascade.put({ tagId, cascadeData }),
    getCascadeById: async (tagId: string) => (await db.form_cascade.get(tagId))?.cascadeData,
    addOrUpdateCascadeVersion: (id: string, versionKey: string) => db.form_cascade_version.put({ id, versionKey }),
    removeCascadeVersionKey: (id: string) => db.form_cascade_version.delete(id),
    getCascadeVersion: async (id: string) => (await db.form_cascade_version.get(id))?.versionKey,
  }
}
