/*
 * Draws a path of names in one row, with a button for each crumb that has an open function and
 * plain text marked as the current page for one that has none. The first crumb doesn't shrink and
 * takes at most a third of the width, while later ones are cut off when room runs out.
 */
import type { ReactNode } from 'react'
import { cx } from '../../kit/components/cx'

export interface Crumb {
  /**
   * Can be any node, so it can't serve as a key; the crumbs are keyed by their position instead.
   */
  name: ReactNode
  /** None for the place where one is. */
  open?: (() => void) | undefined
}

/** The bar that says where one is inside an outline. `children` stand at its end. */
export const Crumbs = ({ crumbs, children, testId }: { crumbs: readonly Crumb[]; children?: ReactNode; testId: string }) => (
  <nav
    className="flex h-12 shrink-0 items-center gap-1 border-dividerBorder border-b bg-background-backgroundPaper px-2 tablet:px-3"
    data-testid={testId}
  >
    <ol className="flex min-w-0 flex-1 items-center">
      {crumbs.map(({ name, open }, index) => (
        <li key={index} className={cx('flex min-w-0 items-center', index === 0 && 'max-w-1/3 shrink-0')}>
          {index > 0 && <span className="mx-1 h-4 w-px shrink-0 bg-dividerBorder" />}
          {open ? (
            <button
              type="button"
              onClick={open}
              className="min-w-0 truncate rounded-md px-2 py-1 text-sm text-typo-secondary hover:text-primary"
            >
              <bdi className="inline-block max-w-full truncate align-bottom">{name}</bdi>
            </button>
          ) : (
            <bdi aria-current="page" className="min-w-0 truncate px-2 font-medium text-sm text-typo-primary">
              {name}
            </bdi>
          )}
        </li>
      ))}
    </ol>
    {children}
  </nav>
)
