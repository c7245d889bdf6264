import type { ReactNode } from 'react'
import { useVisualViewport } from '../hooks/layout'
import { cx } from './cx'

/** A box as high as the visible part of the window, also while an on-screen keyboard is open. In a very low window it scrolls. */
export function FullHeight({ fullWidth, children }: { fullWidth?: boolean; children: ReactNode }) {
  const height = useVisualViewport()
  return (
    <div className={cx('h-full low:overflow-y-auto', fullWidth && 'w-full')} style={{ height: height || undefined }}>
      <div className="h-full low:h-80">{children}</div>
    </div>
  )
}
