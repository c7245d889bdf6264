import { isLookedAt, onLook } from '../../app/frame/looked-at'
import { UiStore } from '../../app/frame/ui'
import '../kit/persian-controls'
import '../kit/theme/index.css'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { HashRouter } from 'react-router'
import { getWhitebrandValues } from '../../app/brand'
import { dismissNotice, NoticeStore } from '../../app/notices'
import { reportCrash } from '../../app/start/crash-reports'
import { EngineStore } from '../../app/start/engine'
import { useSelected, useStore } from '../../app/state'
import { formatText, getI18n, getLanguage } from '../../app/texts'
import { ErrorBoundary } from '../kit/components/ErrorBoundary'
import { showSnackBar } from '../kit/components/SnackBar'
import { KitProvider } from '../kit/KitProvider'
import { setBrandColor } from '../kit/theme/color'
import { AddToHomeScreenPrompt, shouldPromptForHomeScreen } from './AddToHomeScreenPrompt'
import { AppRoutes } from './AppRoutes'
import { EngineFailedPage, ErrorPage } from './ErrorPage'

/** Everything that the page shows. */
export default function Root() {
  const isNight = useSelected(UiStore, (state) => state.isNightModeEnabled)
  const color = useSelected(UiStore, (state) => state.primaryColor) ?? getWhitebrandValues().color
  useLayoutEffect(() => setBrandColor(color), [color])
  return (
    <KitProvider language={getLanguage()} messages={getI18n().messages} isNight={isNight}>
      <ErrorBoundary onError={reportCrash} fallback={(error, _, place) => <ErrorPage error={error} place={place} />}>
        {/* The page of a new address is drawn at once. Otherwise a quick press still meets the last one, and does what that stands for. */}
        <HashRouter useTransitions={false}>
          <Page />
        </HashRouter>
      </ErrorBoundary>
      <Notices />
    </KitProvider>
  )
}

function Page() {
  const hasFailed = useStore(EngineStore) === 'failed'
  // Decided once: showing the prompt changes the answer for the next start.
  const [isPrompting, setPrompting] = useState(shouldPromptForHomeScreen)
  const homeScreen = document.getElementById('iOS-add-to-home-screen')
  if (hasFailed) return <EngineFailedPage />
  if (homeScreen && isPrompting) return createPortal(<AddToHomeScreenPrompt onSkip={() => setPrompting(false)} />, homeScreen)
  return <AppRoutes />
}

const NOTICE_LASTS = 6000

/** Shows in passing what the program has to tell. */
function Notices() {
  const notices = useStore(NoticeStore)
  const shown = useRef(new Map<number, () => void>())
  const [looks, setLooks] = useState(0)
  useEffect(() => onLook(() => setLooks((count) => count + 1)), [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: what came while nobody looked is shown once somebody does
  useEffect(() => {
    for (const [id, close] of shown.current) {
      if (notices.some((notice) => notice.id === id)) continue
      close()
      shown.current.delete(id)
    }
    if (!isLookedAt()) return
    for (const { id, textId, values } of notices) {
      if (shown.current.has(id)) continue
      shown.current.set(id, showSnackBar({ text: formatText(textId, values), duration: NOTICE_LASTS }))
      setTimeout(dismissNotice, NOTICE_LASTS, id)
    }
  }, [notices, looks])
  return null
}
