import { useState } from 'react'

/** A record as it was when somebody began to change it, where its form shows it in other fields than it has. */
export function useBefore<Item>(item: Item, hasChanges: boolean): Item {
  const [before, setBefore] = useState(item)
  // After a reload the changes are there before the record is.
  if (before !== item && (!hasChanges || before === undefined)) setBefore(item)
  return before
}
