import { useLayoutEffect } from 'react'
import { expectDialog } from '../page/early-keys'

/** Stands in the place of what is on its way: what is typed meanwhile belongs into its first field. */
export function Coming() {
  useLayoutEffect(expectDialog, [])
  return null
}
