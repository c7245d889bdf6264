/*
 * Draws numbered steps below each other and shows the content of the current one. It has no state:
 * a press on a title reports its index through onChange, and the caller answers with a new
 * `current`. Whether a closed step can be pressed is up to isOpenable.
 */
import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { cx } from '../../kit/components/cx'
import { CheckIcon } from '../../kit/icons'

export interface Step {
  /**
   * Used as the React key, so it has to be unique within the list.
   */
  id: string
  title: string
  /**
   * Mounted only while its step is open. State that has to outlast a change of step must be kept
   * outside of it.
   */
  content: ReactNode
}

/** Steps below each other, of which one is open. Another one opens with a press on its title. */
export function StepList({
  steps,
  current,
  isOpenable,
  onChange,
}: {
  steps: readonly Step[]
  /**
   * Counted from zero, while the circles show one more: index 0 is step 1.
   */
  current: number
  isOpenable: (index: number) => boolean
  onChange: (index: number) => void
}) {
  const intl = useIntl()
  return (
    <ol className="flex flex-col">
      {steps.map(({ id, title, content }, index) => {
        const isOpen = index === current
        // Goes by position alone, not by what was filled in. Going back from the third step to the
        // first takes the tick off the second.
        const isDone = index < current
        return (
          <li key={id} aria-current={isOpen ? 'step' : undefined} className="relative flex flex-col pb-1">
            {index < steps.length - 1 && <span className="absolute start-[13px] top-10 bottom-0 w-0.5 rounded bg-dividerBorder" />}
            <button
              type="button"
              disabled={isOpen || !isOpenable(index)}
              onClick={() => onChange(index)}
              className="flex min-h-11 w-full items-center gap-3 rounded-lg text-start disabled:cursor-default"
            >
              <span
                className={cx(
                  'flex size-7 shrink-0 items-center justify-center rounded-full font-medium text-xs transition-colors',
                  isOpen || isDone
                    ? 'bg-primary text-primary-contrastText [--icon-color:currentcolor]'
                    : 'bg-background-backgroundDark text-typo-secondary',
                )}
              >
                {isDone ? <CheckIcon className="w-4" /> : intl.formatNumber(index + 1)}
              </span>
              <span className={cx('text-sm', isOpen ? 'font-medium text-typo-primary' : 'text-typo-secondary')}>{capital(title)}</span>
            </button>
            {isOpen && <div className="flex flex-col ps-10 pt-1 pb-2 animate-[fade-in_160ms_ease-out]">{content}</div>}
          </li>
        )
      })}
    </ol>
  )
}
