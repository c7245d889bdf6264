/*
 * Shows as a coloured dot whether the data of the workspace is complete, and loads it on a press.
 * The state from outside first goes through `useBusy`, which draws out short loading, and all that
 * is shown follows from the result. So a failure, too, is told only after loading has been seen
 * long enough. A popover then asks for another try, by itself only the first time.
 */
import { useEffect, useRef, useState } from 'react'
import { Dialog } from 'react-aria-components/Dialog'
import { Popover } from 'react-aria-components/Popover'
import { useIntl } from 'react-intl'
import { Button } from '../../ui/kit/components/Button'
import { cx } from '../../ui/kit/components/cx'
import { IconButton } from '../../ui/kit/components/IconButton'
import { SyncIcon } from '../../ui/kit/icons'
import type { SyncState } from './loading'

/**
 * In milliseconds.
 */
const SHOWN_FOR = 2000

/** Loading is seen for two seconds at least, or the button would only flicker. */
function useBusy(isLoading: boolean): boolean {
  // The instant up to which loading has to be seen, or 0 when there is nothing left to wait for.
  const [until, setUntil] = useState(0)
  useEffect(() => {
    // Counted from the start of loading, not from its end, so slow loading isn't drawn out any
    // further.
    if (isLoading) setUntil(Date.now() + SHOWN_FOR)
  }, [isLoading])
  useEffect(() => {
    // The timer begins only when loading is over. After 300 ms of loading it runs for the other
    // 1700; after five seconds the rest would be negative and becomes 0. If loading starts again
    // meanwhile, the cleanup stops the timer, which would otherwise end the new wait too early.
    if (isLoading || until === 0) return
    const timer = setTimeout(() => setUntil(0), Math.max(0, until - Date.now()))
    return () => clearTimeout(timer)
  }, [isLoading, until])
  // `isLoading` covers the first render, before the effect has set `until`, and `until` covers the
  // rest of the wait afterwards.
  return isLoading || until > 0
}

/** Whether all of the user's projects and meetings are on this device, and the way to get them. */
export function SyncButton({ state, load }: { state: SyncState; load: () => void }) {
  const intl = useIntl()
  const button = useRef<HTMLButtonElement>(null)
  const isBusy = useBusy(state === 'loading')
  // Holds for each state but a complete one, a failed one included. It turns the dot red and is
  // the only case in which the button can be pressed.
  const isNeeded = !isBusy && state !== 'complete'
  // The page loads by itself; people are asked only where that didn't work.
  const hasFailed = !isBusy && state === 'failed'
  const [isOpen, setOpen] = useState(false)
  // A ref, as nothing drawn depends on it. It is never set back: later failures while the button
  // stays mounted show in the dot alone and don't interrupt again.
  const wasOpen = useRef(false)
  useEffect(() => {
    // A new try makes the button busy, which takes `hasFailed` back and closes the popover, even
    // if loading was started from elsewhere.
    if (!hasFailed) setOpen(false)
    else if (!wasOpen.current) {
      wasOpen.current = true
      setOpen(true)
    }
  }, [hasFailed])
  // Shared by the button and the popover. Closing comes first, so the question is gone at once and
  // doesn't wait for the state to change.
  const sync = () => {
    setOpen(false)
    load()
  }
  const text = (id: string) => intl.formatMessage({ id: `workspace.sync.${id}` })
  return (
    <>
      <IconButton
        ref={button}
        aria-label={text(isNeeded ? 'syncToContinue' : 'sync')}
        disabled={!isNeeded}
        onPress={sync}
        data-testid="workspace-sync"
        data-state={isBusy ? 'loading' : state}
        className="disabled:opacity-100"
      >
        <span className="relative flex">
          <SyncIcon color="secondary" className={cx(isBusy && 'animate-spin')} />
          <span
            className={cx(
              'absolute -end-0.5 -top-0.5 size-2.5 rounded-full border-2 border-background-backgroundPaper',
              isBusy ? 'bg-warning' : isNeeded ? 'bg-error' : 'bg-success',
            )}
          />
        </span>
      </IconButton>
      <Popover
        triggerRef={button}
        isOpen={isOpen}
        onOpenChange={setOpen}
        placement="bottom end"
        offset={8}
        className="w-72 overflow-y-auto rounded-2xl border border-dividerBorder bg-background-backgroundPaper shadow-8 data-entering:animate-[pop-in_120ms_ease-out]"
      >
        <Dialog className="flex flex-col gap-1.5 p-4 outline-none" aria-label={text('syncNeeded')} data-testid="workspace-sync-needed">
          <h2 className="font-semibold text-sm text-typo-primary">{text('syncNeeded')}</h2>
          <p className="text-sm text-typo-secondary leading-6">{text('syncRequired')}</p>
          <div className="mt-2 flex justify-end gap-2">
            <Button slot={null} size="small" color="secondary" onPress={() => setOpen(false)}>
              {text('close')}
            </Button>
            <Button slot={null} size="small" variant="contained" onPress={sync}>
              {text('sync')}
            </Button>
          </div>
        </Dialog>
      </Popover>
    </>
  )
}
