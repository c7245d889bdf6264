/*
 * Shows a loading bar and, once progress has stood still for too long, an alert with two ways out.
 * Progress takes two paths from the same prop: an interval copies the newest value into what the
 * bar draws, while each changed value restarts the countdown to the alert. The bar therefore moves
 * in calm steps however fast values come, and the alert goes away by itself when progress resumes.
 */
import { useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { clearCache, setLoggedOut } from '../../app/account/login'
import { APP_VERSION } from '../../app/brand'
import { UiStore } from '../../app/frame/ui'
import { useSelected } from '../../app/state'
import { SplashLogo } from '../kit/components/BrandLogo'
import { Button } from '../kit/components/Button'
import { ProgressLine } from '../kit/components/EmptyScreen'
import { FullHeight } from '../kit/components/FullHeight'
import { Typography } from '../kit/components/Typography'

/**
 * Milliseconds between two updates of the bar.
 */
const SHOW_EVERY = 500
/** Without any progress for so long, something is wrong. */
const LOCKED_AFTER = 120_000

/** After the first login: how much of the list of conversations has come. */
export function LoadingScreen({ progress = 0 }: { progress?: number }) {
  const intl = useIntl()
  const isNight = useSelected(UiStore, (state) => state.isNightModeEnabled)
  // Stays 0 until the first tick that finds progress; until then a pulsing bar without a value is
  // drawn.
  const [shown, setShown] = useState(0)
  const [isLocked, setLocked] = useState(false)
  // Lets the interval read the newest progress without depending on it. Were it restarted by each
  // value, values 400 ms apart would keep a 500 ms interval from ever firing.
  const latest = useRef(progress)
  latest.current = progress
  useEffect(() => {
    const timer = setInterval(() => setShown(latest.current), SHOW_EVERY)
    return () => clearInterval(timer)
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: every step of progress begins the wait anew
  useEffect(() => {
    // Takes back an alert already shown, as progress has come after all.
    setLocked(false)
    // The third argument is handed to the setter, so this sets true when the time is up.
    const timer = setTimeout(setLocked, LOCKED_AFTER, true)
    // Runs before the next wait begins and on unmount, so at most one countdown is pending.
    return () => clearTimeout(timer)
  }, [progress])
  return (
    <FullHeight fullWidth>
      <main className="main flex h-full flex-col items-center justify-center gap-5 bg-background-background px-6 text-center">
        <SplashLogo isNight={isNight} className="mt-auto h-32 object-contain" />
        {isLocked && (
          <div role="alert" className="flex flex-col items-center gap-3">
            <Typography variant="body2" color="error">
              {intl.formatMessage({ id: 'loading.locked' })}
            </Typography>
            <div className="flex gap-2">
              <Button variant="tonal" onPress={() => void clearCache()}>
                {intl.formatMessage({ id: 'clearCache' })}
              </Button>
              <Button variant="tonal" onPress={() => void setLoggedOut(false)}>
                {intl.formatMessage({ id: 'loading.loginAgain' })}
              </Button>
            </div>
          </div>
        )}
        <Typography variant="body2" color="textSecondary">
          {intl.formatMessage({ id: 'loading.loading' })}
        </Typography>
        {shown > 0 ? (
          <ProgressLine value={shown} className="w-56" />
        ) : (
          <div
            role="progressbar"
            aria-label={intl.formatMessage({ id: 'loading.loading' })}
            className="h-1 w-56 animate-pulse rounded-full bg-primary opacity-50"
          />
        )}
        <span dir="ltr" className="mt-auto pb-4 text-typo-secondary text-xs">
          Ver {APP_VERSION}
        </span>
      </main>
    </FullHeight>
  )
}
