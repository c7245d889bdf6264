import { type ComponentType, lazy } from 'react'
import type { ModalKey } from '../../../app/modals'
import type { DialogTable } from './dialog'

// Each folder names its own dialogs; nobody keeps a list.
const tables = import.meta.glob<{ default: DialogTable }>(['/ui/**/dialogs.ts', '/features/**/dialogs.ts'], { eager: true })

type AnyDialog = ComponentType<{ isOpen: boolean; onClose: () => void }>
type Load = () => Promise<{ default: AnyDialog }>

// The slice knows which fields belong to which key; from here on only the key matters.
const loads = Object.assign({}, ...Object.values(tables).map((table) => table.default)) as { [Key in ModalKey]?: Load }

const units = new Map<ModalKey, AnyDialog>()

/** The unit of a dialog. A unit that could not be fetched is fetched again with the next opening. */
export function dialogUnit(key: ModalKey): AnyDialog | null {
  const load = loads[key]
  if (!load) return null
  let unit = units.get(key)
  if (!unit) {
    unit = lazy(() =>
      load().catch((error: unknown) => {
        units.delete(key)
        throw error
      }),
    )
    units.set(key, unit)
  }
  return unit
}
