/*
 * Folds content away under a title button, on top of React Aria's disclosure. Whether `onChange`
 * is given decides who holds the open state. With it the caller does, and has to pass the new
 * `isOpen` back for the panel to move. Without it `isOpen` counts at the first render only, and
 * the disclosure keeps the state itself.
 */
import type { ReactNode } from 'react'
import { Button, Disclosure, DisclosurePanel, Heading } from 'react-aria-components/Disclosure'
import { ChevronDownIcon } from '../icons'
import { cx } from './cx'

/** A part of a page that folds away under its title. */
export function Panel({
  title,
  isOpen,
  onChange,
  children,
  className,
}: {
  title: ReactNode
  /** Open at first; with `onChange` its caller keeps the state. */
  isOpen?: boolean
  onChange?: (isOpen: boolean) => void
  children: ReactNode
  className?: string
}) {
  // The `group` class on the root lets the chevron turn: it looks for `data-expanded` there, not
  // on the button.
  return (
    <Disclosure
      {...(onChange ? { isExpanded: isOpen, onExpandedChange: onChange } : { defaultExpanded: isOpen })}
      className={cx('group', className)}
    >
      <Heading>
        <Button
          slot="trigger"
          className="flex w-full items-center justify-between gap-2 rounded-lg px-2 py-2 text-start font-medium text-sm text-typo-primary hover:bg-background-backgroundLight"
        >
          {title}
          <ChevronDownIcon color="secondary" className="w-5 transition-transform group-data-expanded:rotate-180" />
        </Button>
      </Heading>
      <DisclosurePanel className="h-(--disclosure-panel-height) overflow-hidden transition-[height] duration-200">
        <div className="px-2 py-2">{children}</div>
      </DisclosurePanel>
    </Disclosure>
  )
}
