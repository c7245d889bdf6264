import { type ReactNode, Suspense, useEffect, useState } from 'react'
import { Navigate, Route, Routes, useLocation } from 'react-router'
import { LoginStore } from '../../app/account/login'
import { getWhitebrandValues } from '../../app/brand'
import { DialogsProgressStore } from '../../app/history/dialogs-progress'
import { EngineStore } from '../../app/start/engine'
import { useStore } from '../../app/state'
import LoginPage from '../account/login/LoginPage'
import { lazyUnit } from '../kit/lazy-unit'
import { DeactivatedPage } from './DeactivatedPage'
import { ForceUpdatePage } from './ForceUpdatePage'
import { LoadingScreen } from './LoadingScreen'
import { Splash } from './Splash'

const Main = lazyUnit(() => import('../main/shell/Main'))

const AUTH = '/auth'

function home(): string {
  const { defaultTab } = getWhitebrandValues()
  return defaultTab === 'home' ? '/im' : `/im/${defaultTab}`
}

/** The address alone decides what is shown. */
export function AppRoutes() {
  const isLoggedIn = useStore(LoginStore)
  const main = <ForUser isLoggedIn={isLoggedIn}>{<DialogsGate />}</ForUser>
  return (
    <Routes>
      <Route path="auth/*" element={isLoggedIn ? <LoggedInRedirect /> : <LoginPage />} />
      <Route path="deactivated" element={<DeactivatedPage />} />
      <Route path="forceupdatepage" element={<ForceUpdatePage />} />
      <Route path="im/*" element={main} />
      <Route path="join/:token/*" element={main} />
      <Route path="*" element={<Navigate to={home()} replace />} />
    </Routes>
  )
}

/** Somebody who followed a join link logs in first and then goes on to it. */
function ForUser({ isLoggedIn, children }: { isLoggedIn: boolean; children: ReactNode }) {
  const { pathname, search } = useLocation()
  if (isLoggedIn) return children
  return <Navigate to={pathname.startsWith('/join/') ? AUTH + pathname + search : AUTH} replace />
}

function LoggedInRedirect() {
  const { pathname, search } = useLocation()
  return <Navigate to={pathname.includes('/join/') ? pathname.slice(AUTH.length) + search : home()} replace />
}

/** The main screen shows once the list of conversations is there. */
function DialogsGate() {
  const isReady = useStore(EngineStore) === 'ready'
  const progress = useStore(DialogsProgressStore)
  const [isFetched, setFetched] = useState(false)
  // Fetched while the engine starts and the list loads.
  useEffect(() => void Main.fetchAhead().then(() => setFetched(true)), [])
  if (!isReady) return <Splash />
  if (progress < 100) return <LoadingScreen progress={progress} />
  // Not a fallback: after one React shows nothing new for 300 ms.
  if (!isFetched) return <Splash />
  return (
    <Suspense fallback={<Splash />}>
      <Main />
    </Suspense>
  )
}
