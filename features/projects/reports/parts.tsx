import type { ReactNode } from 'react'
import { capital } from '../../../app/texts'

export const Heading = ({ icon, children }: { icon: ReactNode; children: ReactNode }) => (
  <h3 className="flex min-w-0 items-center gap-2 font-medium text-sm text-typo-primary [--icon-color:var(--color-primary)]">
    {icon}
    <span className="min-w-0">{capital(children)}</span>
  </h3>
)

/** A name and its value at the end of the line; with the colour that it has in a ring. */
export const Fact = ({ icon, color, name, children }: { icon?: ReactNode; color?: string; name: string; children: ReactNode }) => (
  <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-0.5 text-sm">
    <dt className="flex items-center gap-2 text-typo-secondary">
      {color && <span className="size-2.5 shrink-0 rounded-full" style={{ backgroundColor: color }} />}
      {icon}
      {capital(name)}
    </dt>
    <dd className="ms-auto text-end text-typo-primary">{children}</dd>
  </div>
)
