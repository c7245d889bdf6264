/*
 * Decides when to suggest installing the page on iOS and draws that suggestion over the whole
 * screen. A single stored value links the two halves: the check reads it, and the prompt moves it
 * on when it appears, from nothing to the time of the first showing and then to 'true'. While it
 * is up, the prompt also adds start pictures to the head of the document, for the installed page
 * to use.
 */
import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { lasting } from '../../api/lasting'
import { isIos } from '../../app/host'
import { readStored, writeStored } from '../../app/storage/local'
import { Button } from '../kit/components/Button'
import { SvgIcon } from '../kit/components/SvgIcon'
import { Typography } from '../kit/components/Typography'
import { ArrowDownIcon } from '../kit/icons'

const SHOWN = lasting('device', 'iOS_addToHomeScreenShowed')
const DAY = 86_400_000

/** Whether the prompt is due: at the first start and once more a day later. */
export function isPromptDue(shown: string | null, now: number): boolean {
  if (!shown) return true
  const first = Date.parse(shown)
  // 'true', stored at the second showing, parses to NaN and so ends the reminders. A time is due
  // once more than a day has passed: exactly 24 hours is still too early.
  return !Number.isNaN(first) && first + DAY < now
}

/**
 * Safari on iOS sets this property; elsewhere it is undefined, which counts as not installed.
 */
const isOnHomeScreen = () => (navigator as { standalone?: boolean }).standalone === true

export const shouldPromptForHomeScreen = (): boolean => isIos() && !isOnHomeScreen() && isPromptDue(readStored(SHOWN), Date.now())

const ICON = './pictures/icon-512.png'
const ICON_SIZE = 128

/**
 * What the system shows while the installed page starts: the icon on the page's ground. It takes only a picture of exactly the
 * screen's size, so that is drawn here, for each way to hold the device.
 */
async function addStartPictures(): Promise<void> {
  const icon = new Image()
  icon.src = ICON
  // Waits until the icon can be drawn. A failed load rejects here, before any picture is added.
  await icon.decode()
  // Sorted by size, so the result is the same however the device is held: 390 and 844 give a
  // portrait of 390 × 844 and a landscape of 844 × 390.
  const [short, long] = [screen.width, screen.height].sort((a, b) => a - b) as [number, number]
  for (const [orientation, width, height] of [['portrait', short, long] as const, ['landscape', long, short] as const]) {
    const canvas = document.createElement('canvas')
    // The canvas counts device pixels: 390 × 844 at a ratio of 3 makes 1170 × 2532. The scale
    // below lets the drawing go on in CSS pixels, which puts the icon at x (390 − 128) / 2 = 131
    // and y 358.
    canvas.width = width * devicePixelRatio
    canvas.height = height * devicePixelRatio
    const context = canvas.getContext('2d')!
    context.scale(devicePixelRatio, devicePixelRatio)
    context.fillStyle = '#fff'
    context.fillRect(0, 0, width, height)
    context.drawImage(icon, (width - ICON_SIZE) / 2, (height - ICON_SIZE) / 2, ICON_SIZE, ICON_SIZE)
    const link = Object.assign(document.createElement('link'), {
      rel: 'apple-touch-startup-image',
      media: `(orientation: ${orientation})`,
      href: canvas.toDataURL(),
    })
    document.head.append(link)
  }
}

/** Browsers of iOS have no way to offer the installation, so the page tells how it goes. */
export function AddToHomeScreenPrompt({ onSkip }: { onSkip: () => void }) {
  const intl = useIntl()
  const [isUpright, setUpright] = useState(() => innerHeight >= innerWidth)
  useEffect(() => {
    // Must run once for each showing, hence the empty dependency list: a second run would find the
    // time just written and store 'true', losing the reminder a day later.
    writeStored(SHOWN, readStored(SHOWN) ? 'true' : new Date().toISOString())
    // Not awaited, and a failure is just logged, as the instructions work without the pictures.
    addStartPictures().catch((error) => console.warn('The installed page will start without a picture', error))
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
          {/* The button as it looks in these browsers. */}
          <SvgIcon color="primary">
            <path d="M12 1.6 7.8 5.8l1.4 1.4L11 5.4V15h2V5.4l1.8 1.8 1.4-1.4L12 1.6ZM5 9v13h14V9h-4v2h2v9H7v-9h2V9H5Z" />
          </SvgIcon>
          {intl.formatMessage({ id: 'addToHomeScreen.instruction' })}
        </p>
      </section>
      <Button size="small" onPress={onSkip}>
        {intl.formatMessage({ id: 'addToHomeScreen.skip' })}
      </Button>
      {isUpright && /iPhone|iPod/.test(navigator.userAgent) && (
        <ArrowDownIcon color="primary" className="absolute bottom-4 w-9 animate-bounce" />
      )}
    </div>
  )
}
