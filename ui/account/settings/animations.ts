import { writeStored } from '../../../app/storage/local'

// Read by a small script before the page draws anything, so entry and mark keep their names.

export const areAnimationsEnabled = (): boolean => document.documentElement.dataset.still === undefined

export function enableAnimations(isEnabled: boolean): void {
  writeStored('animations_enabled', String(isEnabled))
  if (isEnabled) delete document.documentElement.dataset.still
  else document.documentElement.dataset.still = ''
}
