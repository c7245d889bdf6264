import { useEffect } from 'react'
import { startUpdater } from './updater'

/** Keeps the program current while the main screen is shown. */
export default function Updater() {
  useEffect(startUpdater, [])
  return null
}
