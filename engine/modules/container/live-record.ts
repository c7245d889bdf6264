import { ValueModel } from '../values/value-model'

export type Live<T> = { readonly [K in keyof T]: ValueModel<T[K]> }
type Same<T> = { readonly [K in keyof T]?: (a: NonNullable<T[K]>, b: NonNullable<T[K]>) => boolean }

/** An observable value for each member of a plain record. `same` tells when a value is no news, for those that aren't compared as they are. */
export function live<T extends object>(record: T, same: Same<T> = {}): Live<T> {
  const models = Object.entries(record).map(([key, value]) => [key, new ValueModel(value, same[key as keyof T] as never)])
  return Object.fromEntries(models)
}

/** Takes over the values of a newer record; says whether any of them changed. */
export function refresh<T extends object>(models: Live<T>, record: T): boolean {
  let changed = false
  for (const key in record) {
    const absent = record[key] == null && models[key].get() == null
    if (!absent && models[key].change(record[key])) changed = true
  }
  return changed
}
