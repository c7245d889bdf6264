import { useEffect } from 'react'
import { Api } from '../../../api'
import { coverWith } from '../../../app/frame/looked-at'
import { onHost } from '../../../app/host'
import { isCovered, topLayer } from '../../kit/hooks/layers'

// Of a group's work a dialog may show the very messages that come, as in the discussion of a task.
const showsMessages = () => topLayer()?.dialog?.current?.querySelector('[data-testid=message-list]') != null
coverWith((part) => isCovered(part) && (part !== undefined || !showsMessages()))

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
