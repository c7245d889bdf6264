/*
 * Gives the settings their common look: Section puts a rule and an optional heading above its
 * children, and Entry is a full-width button for one action. Both take message ids, not finished
 * texts, and translate them here.
 */
import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { cx } from '../../kit/components/cx'
import { ChevronRightIcon } from '../../kit/icons'
import { Icon } from '../../kit/icons/Icon'

/** What belongs together, under a heading. */
export function Section({ titleId, children }: { titleId?: string; children: ReactNode }) {
  const intl = useIntl()
  return (
    <section className="border-background-backgroundLight border-t-8 px-6 forced-colors:border-t py-3">
      {titleId && <h3 className="pb-1 font-medium text-primary text-sm leading-7">{capital(intl.formatMessage({ id: titleId }))}</h3>}
      {children}
    </section>
  )
}

/** Opens something. */
export function Entry({
  icon,
  textId,
  onClick,
  isDanger,
  hasPage,
  testId,
}: {
  /**
   * The name under which Icon finds the drawing.
   */
  icon: string
  /**
   * Translated and then passed through capital, as the heading of a Section is.
   */
  textId: string
  onClick: () => void
  /**
   * Changes the colours of text and icon, nothing else: a question before a dangerous step is up
   * to onClick.
   */
  isDanger?: boolean
  /** It leads to a page of the same dialog. */
  hasPage?: boolean
  testId?: string
}) {
  const intl = useIntl()
  return (
    <button
      type="button"
      data-testid={testId}
      onClick={onClick}
      className={cx(
        '-mx-3 flex min-h-11 w-[calc(100%+1.5rem)] items-center gap-4 rounded-lg px-3 text-start text-sm hover:bg-background-backgroundLight',
        isDanger ? 'text-error [--icon-color:var(--color-error)]' : 'text-typo-primary [--icon-color:var(--color-text-secondary)]',
      )}
    >
      <Icon name={icon} className="w-5.5 shrink-0" />
      <span className="min-w-0 flex-1">{capital(intl.formatMessage({ id: textId }))}</span>
      {hasPage && <ChevronRightIcon className="w-5" />}
    </button>
  )
}
