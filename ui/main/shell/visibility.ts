import { useEffect } from 'react'
import { Api } from '../../../api'
import { onHost } from '../../../app/host'

/**
 * Tells the engine whether the person looks at the page: it notifies and marks as online by that. A page beside another window is
 * visible but not looked at.
 */
export function useVisibilityReports(): void {
  useEffect(() => {
    let isVisible: boolean | undefined
    const report = (next: boolean) => {
      if (next === isVisible) return
      isVisible = next
      if (next) Api.onAppVisible()
      else Api.onAppHidden()
    }
    const look = () => report(document.visibilityState === 'visible' && document.hasFocus())
    look()
    addEventListener('focus', look)
    addEventListener('blur', look)
    document.addEventListener('visibilitychange', look)
    const unlisten = onHost('focus', ({ isFocused }) => report(isFocused))
    return () => {
      removeEventListener('focus', look)
      removeEventListener('blur', look)
      document.removeEventListener('visibilitychange', look)
      unlisten()
    }
  }, [])
}
