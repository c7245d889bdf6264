import { type ReactNode, useEffect } from 'react'
import { createValue, useSelected } from '../../app/state'
import type { MenuCommand } from '../kit/components/CommandMenu'
import { cx } from '../kit/components/cx'
import { isCovered } from '../kit/hooks/layers'

/** The group whose page fills the window; only an open one can. */
const FullscreenStore = createValue<number | null>(null)

export const useFullscreen = (gid: number): boolean => useSelected(FullscreenStore, (shown) => shown === gid)

/** Whether a page covers all else. */
export const useAnyFullscreen = (): boolean => useSelected(FullscreenStore, (shown) => shown !== null)

export const leaveFullscreen = (): void => FullscreenStore.set(null)

/** The entry of the group's header. */
export const fullscreenCommand = (gid: number, isFullscreen: boolean): MenuCommand => ({
  textId: 'call.fullScreen',
  icon: 'Corners',
  isOn: isFullscreen,
  testId: 'toggle-fullscreen',
  run: () => FullscreenStore.set(isFullscreen ? null : gid),
})

/** A group's page that can fill the window. It brings its own way back for those without a keyboard. */
export function Fullscreen({ gid, className, children }: { gid: number; className?: string; children: ReactNode }) {
  const isFullscreen = useFullscreen(gid)
  // Leaving the group leaves the full screen too: nothing else could.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each group
  useEffect(() => leaveFullscreen, [gid])
  useEffect(() => {
    if (!isFullscreen) return
    const onKey = (event: KeyboardEvent) => {
      // In a dialog, menu or field it means something else.
      if (event.key === 'Escape' && !event.defaultPrevented && !isCovered()) leaveFullscreen()
    }
    document.addEventListener('keydown', onKey)
    return () => document.removeEventListener('keydown', onKey)
  }, [isFullscreen])
  return <div className={cx('flex h-full min-w-0 flex-col', className, isFullscreen && 'fixed inset-0 z-40')}>{children}</div>
}
