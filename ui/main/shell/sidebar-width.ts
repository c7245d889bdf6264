/*
 * Holds the divider's place in React state and in device storage; a starting value that is zero or
 * no number becomes 360.
 */
import { useState } from 'react'
import { lasting } from '../../../api/lasting'
import { persistedValue } from '../../../app/storage/local'

const stored = persistedValue(lasting('device', 'sidebar-width'), 360)

/** Where the person left the divider. */
export function useSidebarWidth(): [number, (width: number) => void] {
  const [width, setWidth] = useState(() => Number(stored.defaultValue) || 360)
  return [width, (next) => setWidth(stored.setValue(next))]
}
