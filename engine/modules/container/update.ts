import type { Of, RecordType } from '../../schema/codec'
import { logLine } from '../../schema/forms'
import * as updates from '../../schema/updates'

/** Any change that the service tells, told apart by `$`. */
export type Update = { [N in keyof typeof updates]: Of<(typeof updates)[N]> }[keyof typeof updates]

const types = new Map(Object.values(updates).map((type) => [type.name, type]))

// The update's name says that this is its type.
export const typeOfUpdate = (update: Update) => types.get(update.$) as unknown as RecordType<Update, never> & { header: number }

/** For the log. */
export const updateLine = (update: Update): string => logLine(typeOfUpdate(update), update)
