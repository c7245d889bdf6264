import { useState } from 'react'
import { useLocation } from 'react-router'
import { createValue, useStore } from '../../../app/state'
import { capital } from '../../../app/texts'
import { CloseIcon } from '../icons'
import { useKitTexts } from '../texts'
import { Button } from './Button'
import { cx } from './cx'
import { IconButton } from './IconButton'

export interface SnackBarContent {
  text: string
  /** One thing to do about it. */
  action?: { text: string; run: () => void }
  /** How long it stays; 0 keeps it until it is closed. */
  duration?: number
  isError?: boolean
}

interface Shown extends SnackBarContent {
  id: number
}

const ShownBars = createValue<readonly Shown[]>([])
let lastId = 0

const remove = (id: number): void => ShownBars.change((shown) => shown.filter((one) => one.id !== id))

/** Shows a line at the edge of the window; the result takes it away again. The same text is shown once. */
export function showSnackBar(content: SnackBarContent): () => void {
  const id = ++lastId
  const close = () => remove(id)
  ShownBars.change((shown) => [...shown.filter((one) => one.text !== content.text), { ...content, id }].slice(-3))
  const duration = content.duration ?? (content.action ? 6000 : 4000)
  if (duration > 0) setTimeout(close, duration)
  return close
}

interface BarProps {
  bar: Shown
  testId: string
  className: string
}

function Bar({ bar: { id, text: line, action, duration, isError }, testId, className }: BarProps) {
  const text = useKitTexts()
  return (
    <div
      data-testid={testId}
      className={cx(
        'pointer-events-auto min-h-12 w-full animate-[pop-in_160ms_ease-out] items-center gap-2 bg-[#24333f] py-1.5 ps-4 pe-2 text-sm text-white [--color-text-primary:#fff] [--icon-color:#fff]',
        className,
      )}
    >
      {isError && <span className="size-2 shrink-0 rounded-full bg-[#ff8096]" />}
      <span className="min-w-0 flex-1 py-1 pe-2">{capital(line)}</span>
      {action && (
        <Button
          size="small"
          color="#9cc2ff"
          onPress={() => {
            remove(id)
            action.run()
          }}
        >
          {action.text}
        </Button>
      )}
      {duration === 0 && (
        <IconButton size="small" aria-label={text('close')} tooltip={false} onPress={() => remove(id)}>
          <CloseIcon fontSize="small" />
        </IconButton>
      )}
    </div>
  )
}

export function SnackBars() {
  const bars = useStore(ShownBars)
  return (
    // Stays in the page while it is empty: only a region that was there before is read out.
    <div
      role="status"
      aria-live="polite"
      data-react-aria-top-layer="true"
      // Clear of the buttons that people need next: on phones below the header, elsewhere above the round one.
      className="pointer-events-none fixed inset-x-4 top-16 z-[200] flex flex-col items-center gap-2 tablet:top-auto tablet:bottom-22 tablet:items-start"
    >
      {bars.map((bar) => (
        <Bar
          key={bar.id}
          bar={bar}
          testId="snackbar"
          className={cx(
            'max-w-md rounded-xl shadow-8 tablet:flex tablet:w-auto forced-colors:border',
            bar.duration === 0 ? 'hidden' : 'flex',
          )}
        />
      ))}
    </div>
  )
}

/** On phones there is no free corner: what stays until it is closed has a line of its own there, and covers nothing. */
export function StandingBars() {
  const { pathname } = useLocation()
  return (
    <div role="status" className="shrink-0 tablet:hidden">
      <BarsOfPage key={pathname} />
    </div>
  )
}

/** They push the page down, and so come with the next one: nothing moves while a thumb is on its way. */
function BarsOfPage() {
  const [newest] = useState(() => lastId)
  const bars = useStore(ShownBars)
  return bars.map((bar) => bar.duration === 0 && bar.id <= newest && <Bar key={bar.id} bar={bar} testId="standing-bar" className="flex" />)
}
