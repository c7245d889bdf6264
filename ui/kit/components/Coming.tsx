import { useLayoutEffect } from 'react'
import { expectDialog } from '../page/early-keys'

/** Stands in the place of what is on its way: what is typed meanwhile belongs into its first field. `onLeft` takes it if its writer goes elsewhere. */
export function Coming({ onLeft }: { onLeft?: (typed: string) => void }) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, while it is on its way
  useLayoutEffect(() => expectDialog(onLeft), [])
  return null
}
