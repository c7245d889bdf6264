import { useEffect, useRef } from 'react'
import { useNavigate } from 'react-router'
import { Api } from '../../../api'
import { lasting } from '../../../api/lasting'
import { join } from '../../../app/frame/join'
import { isIos, onHost } from '../../../app/host'
import { openModal } from '../../../app/modals'
import { readStored } from '../../../app/storage/local'
import { closeUnchangedLayers } from '../../kit/hooks/layers'
import { closeMenu } from '../menus/menu'

/** Whether somebody has heard of the other browser. */
export const DISMISSED = lasting('device', 'shouldNotShowBrowserRecommendation')

/** What the desktop program and the browser around the page ask for, and what a fresh main screen starts. */
export function useHostMessages(): void {
  const navigate = useNavigate()
  const go = useRef(navigate)
  go.current = navigate
  useEffect(() => {
    void Api.loadUserFromServer(Api.getUid())
    Api.onUserVisible(Api.getUserPeer(Api.getUid()))

    const isChrome = navigator.userAgent.includes('Chrome')
    // There all browsers are the same inside.
    if (!Api.isElectron() && !isChrome && !isIos() && readStored(DISMISSED) !== 'true') openModal('browserRecommendation')

    // A device that runs out of room deletes first what nobody asked to keep. Firefox would ask the person.
    if (!navigator.userAgent.includes('Firefox')) navigator.storage?.persist?.().catch(console.warn)

    const ends = [
      onHost('gohome', () => {
        closeMenu()
        // People put the window away with half a form in it. It is there when they come back.
        if (closeUnchangedLayers()) void go.current('/im')
      }),
      // A page loaded anew would lose what is half written, and calls and uploads with it. Measuring again is all that's needed.
      onHost('reload', () => window.dispatchEvent(new Event('resize'))),
      onHost('join', ({ token }) => join(token, (path) => void go.current(path, { replace: true }))),
    ]
    return () => {
      for (const end of ends) end()
    }
  }, [])
}
