import { flag, type JsonRecord, text } from './read'

// Who answers what in a form, and who reads it: the service goes by this, and so do the screens.

/** What is read of a field. */
type Field = Readonly<Partial<Record<'tag' | 'forAdmin' | 'readOnlyForNonAdmins' | 'displayConditions', unknown>>>

/** Whether administrators answer in a field, and nobody else. */
export const isByAdmins = ({ forAdmin }: Field): boolean => flag(forAdmin)

/** Whether only administrators see a field. */
export const isForAdmins = (field: Field): boolean => isByAdmins(field) && !flag(field.readOnlyForNonAdmins)

/** The fields whose answers only administrators get. */
export function answersForAdmins(fields: readonly (Field | JsonRecord)[]): ReadonlySet<string> {
  const ofAdmins = fields.filter(isForAdmins)
  // Others may be shown by what administrators answer, as the next step after an approval.
  const conditions = ofAdmins.length === 0 ? '' : fields.map(({ displayConditions }) => text(displayConditions)).join()
  return new Set(ofAdmins.map(({ tag }) => text(tag)).filter((tag) => !conditions.includes(`"${tag}"`)))
}
