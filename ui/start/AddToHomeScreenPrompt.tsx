import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { readStored, writeStored } from '../../app/storage/local'
import { Button } from '../kit/components/Button'
import { Typography } from '../kit/components/Typography'
import { ArrowDownIcon, ShareIcon } from '../kit/icons'

const SHOWN = 'iOS_addToHomeScreenShowed'
const DAY = 86_400_000

/** Whether the prompt is due: at the first start and once more a day later. */
export function isPromptDue(shown: string | null, now: number): boolean {
  if (!shown) return true
  const first = Date.parse(shown)
  return !Number.isNaN(first) && first + DAY < now
}

/** Newer iPads call themselves a Mac; no Mac has a touch screen. */
const isIos = () => /iPhone|iPad|iPod/.test(navigator.userAgent) || (navigator.platform === 'MacIntel' && navigator.maxTouchPoints > 2)
const isOnHomeScreen = () => (navigator as { standalone?: boolean }).standalone === true

export const shouldPromptForHomeScreen = (): boolean => isIos() && !isOnHomeScreen() && isPromptDue(readStored(SHOWN), Date.now())

/** Browsers of iOS have no way to offer the installation, so the page tells how it goes. */
export function AddToHomeScreenPrompt() {
  const intl = useIntl()
  const [isUpright, setUpright] = useState(() => innerHeight >= innerWidth)
  useEffect(() => {
    writeStored(SHOWN, readStored(SHOWN) ? 'true' : new Date().toISOString())
    const onTurn = () => setUpright(innerHeight >= innerWidth)
    addEventListener('resize', onTurn)
    return () => removeEventListener('resize', onTurn)
  }, [])
  return (
    <div className="fixed inset-0 z-[300] flex flex-col items-center justify-center gap-6 bg-background-background p-6 text-center">
      <section className="flex w-full max-w-sm flex-col items-center gap-4 rounded-2xl bg-background-backgroundPaper p-6 shadow-8">
        <div className="flex items-center gap-3">
          {[0, 1, 2, 3, 4].map((place) =>
            place === 2 ? (
              <img key={place} src="./pictures/icon-192.png" alt="" className="size-14 rounded-xl shadow-4" />
            ) : (
              <span key={place} className="size-9 rounded-lg bg-background-backgroundDark" />
            ),
          )}
        </div>
        <Typography variant="subtitle1" component="h1" fontWeight="bold">
          {intl.formatMessage({ id: 'addToHomeScreen.title' })}
        </Typography>
        <Typography variant="body2">{intl.formatMessage({ id: 'addToHomeScreen.message' })}</Typography>
        <p className="flex items-center gap-2 rounded-lg bg-background-backgroundLight px-4 py-3 text-sm">
          <ShareIcon color="primary" />
          {intl.formatMessage({ id: 'addToHomeScreen.instruction' })}
        </p>
      </section>
      <Button size="small" onPress={() => location.reload()}>
        {intl.formatMessage({ id: 'addToHomeScreen.skip' })}
      </Button>
      {isUpright && /iPhone|iPod/.test(navigator.userAgent) && (
        <ArrowDownIcon color="primary" className="absolute bottom-4 w-9 animate-bounce" />
      )}
    </div>
  )
}
