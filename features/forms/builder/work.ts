import { useEffect, useState } from 'react'
import { SharedDB } from '../../../app/storage/shared'
import { isRecord, readJson } from '../../../ui/elements/form/element'
import type { FormDefinition } from '../definition'

/** A form as it was when somebody began to change it, and as it is to be. */
export interface Work {
  from: FormDefinition
  to: FormDefinition
}

/** Unsaved work on a form. It outlives the page, until it is saved or given up. */
export function useWork(gid: number): [Work | null, (work: Work | null) => void] {
  const [work, setWork] = useState<Work | null>(null)
  const key = `design ${gid}`
  useEffect(() => {
    SharedDB.getTempData(key).then(
      (row) => {
        const stored = readJson(row?.data, null)
        if (isRecord(stored) && isRecord(stored.from) && isRecord(stored.to)) setWork((begun) => begun ?? (stored as unknown as Work))
      },
      (error) => console.warn('Unsaved work on a form can not be read', error),
    )
  }, [key])
  return [
    work,
    (next) => {
      setWork(next)
      const kept = next ? SharedDB.setTempData(key, JSON.stringify(next)) : SharedDB.removeTempData(key)
      kept.catch((error) => console.warn('Unsaved work on a form can not be kept', error))
    },
  ]
}
