import type { ReactNode } from 'react'
import pattern from './wallpaper.svg'

/** The ground that messages lie on. It stays while they scroll. */
export const Wallpaper = ({ children }: { children: ReactNode }) => (
  <div
    className="@container relative min-h-0 flex-1 overflow-hidden bg-[#e9eff5] dark:bg-background-background"
    style={{ backgroundImage: `url("${pattern}")` }}
  >
    {children}
  </div>
)
