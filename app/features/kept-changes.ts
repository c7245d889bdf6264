import { Api } from '../../api'
import { parseJson, writeJson } from '../../api/exact-json'
import type { UiPeer } from '../peers/peer'

/** A change of an item that the service hasn't answered yet. */
interface KeptChange {
  id: string
  peer: UiPeer
  rid: string
  fields: object
}

const KEY = 'item-changes'

export function keptChanges(): KeptChange[] {
  const stored = Api.preferencesGetString(KEY)
  if (!stored) return []
  try {
    // Written here and nowhere else.
    return parseJson(stored) as unknown as KeptChange[]
  } catch (error) {
    console.warn("Changes that weren't handed over can't be read", error)
    return []
  }
}

const store = (changes: readonly KeptChange[]): void => Api.preferencesPutString(KEY, changes.length > 0 ? writeJson(changes) : null)

export function keepChange({ fields, ...change }: Omit<KeptChange, 'id'>): string {
  const id = Api.createRandomId()
  // A field without a value is one that is taken away; JSON would leave it out.
  const whole = Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, value ?? null]))
  store([...keptChanges(), { id, ...change, fields: whole }])
  return id
}

export function forgetChange(id: string): void {
  const changes = keptChanges()
  const left = changes.filter((change) => change.id !== id)
  if (left.length < changes.length) store(left)
}
