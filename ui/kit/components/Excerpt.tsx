import type { ReactNode } from 'react'

/** What a question is about, in its own words. */
export const Excerpt = ({ children }: { children: ReactNode }) => (
  <div className="my-2 border-dividerBorder border-s-2 ps-2.5 text-sm text-typo-secondary">{children}</div>
)
