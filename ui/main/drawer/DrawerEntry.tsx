/*
 * Draws one row of the drawer as a button with an icon, a label and optional content at its end.
 * Passing isChecked, even as false, turns the row into a switch; leaving it out keeps a plain
 * button. The row holds no state: the caller changes isChecked in response to onClick.
 */
import type { ReactNode } from 'react'
import { capital } from '../../../app/texts'
import { cx } from '../../kit/components/cx'
import { Icon } from '../../kit/icons/Icon'

export const DrawerEntry = ({
  icon,
  children,
  onClick,
  testId,
  end,
  isOn,
  isChecked,
}: {
  icon: string
  children: ReactNode
  onClick: () => void
  testId?: string
  /**
   * Comes after the label, which takes the remaining width and is cut off when too long.
   */
  end?: ReactNode
  /**
   * Only colours the icon; it is independent of isChecked.
   */
  isOn?: boolean
  /** Given for a switch. */
  isChecked?: boolean
}) => (
  <button
    type="button"
    {...(isChecked !== undefined && { role: 'switch', 'aria-checked': isChecked })}
    data-testid={testId}
    onClick={onClick}
    className={cx(
      '-outline-offset-2 flex min-h-11 w-full shrink-0 items-center gap-4 px-5 text-start text-sm text-typo-primary hover:bg-background-backgroundLight',
      isOn ? '[--icon-color:var(--color-primary)]' : '[--icon-color:var(--color-text-secondary)]',
    )}
  >
    <Icon name={icon} className="w-5.5" />
    <span className="min-w-0 flex-1 truncate">{capital(children)}</span>
    {end}
    {isChecked !== undefined && (
      <span
        className={cx('flex h-6 w-10 shrink-0 items-center rounded-full px-1 transition-colors', isChecked ? 'bg-primary' : 'bg-field')}
      >
        <span
          className={cx('size-4 rounded-full bg-white shadow-1 transition-transform', isChecked && 'translate-x-4 rtl:-translate-x-4')}
        />
      </span>
    )}
  </button>
)
