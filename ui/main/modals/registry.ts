import type { ComponentType } from 'react'
import type { ModalKey } from '../../../app/modals'
import { lazyUnit } from '../../kit/lazy-unit'
import type { DialogTable } from './dialog'

// Each folder names its own dialogs; nobody keeps a list.
const tables = import.meta.glob<{ default: DialogTable }>(['/ui/**/dialogs.ts', '/features/**/dialogs.ts'], { eager: true })

type AnyDialog = ComponentType<{ isOpen: boolean; onClose: () => void }>
type Load = () => Promise<{ default: AnyDialog }>

// The slice knows which fields belong to which key; from here on only the key matters.
const loads = Object.assign({}, ...Object.values(tables).map((table) => table.default)) as { [Key in ModalKey]?: Load }

type Unit = AnyDialog & { fetchAhead(): Promise<void> }

const units = new Map<ModalKey, Unit>()

export function dialogUnit(key: ModalKey): Unit | null {
  const load = loads[key]
  if (!load) return null
  let unit = units.get(key)
  if (!unit) {
    unit = lazyUnit(load)
    units.set(key, unit)
  }
  return unit
}

// The question dialog is loaded beforehand, so that it can be shown without a connection too.
loads.confirm?.().catch((error) => console.warn('The question could not be fetched', error))
