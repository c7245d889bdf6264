/*
 * Lays out pairs of message id and value as a description list. Rows with '', null, undefined or
 * false are dropped, so callers can pass optional facts without checking them first, while a 0 is
 * kept and shown. The id is also the React key, so it must not occur twice in one list.
 */
import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { capital } from '../../app/texts'

/** Names and values in rows; those without a value are left out. Values can be selected. */
export function Facts({ facts }: { facts: readonly (readonly [textId: string, value: ReactNode])[] }) {
  const intl = useIntl()
  return (
    <dl>
      {facts
        .filter(([, value]) => value !== '' && value !== null && value !== undefined && value !== false)
        .map(([id, value]) => (
          <div key={id} className="flex items-baseline justify-between gap-6 border-dividerBorder border-t py-2.5 first:border-t-0">
            <dt className="shrink-0 text-sm text-typo-secondary">{capital(intl.formatMessage({ id }))}</dt>
            <dd className="min-w-0 select-text break-words text-end text-sm text-typo-primary">
              <bdi>{value}</bdi>
            </dd>
          </div>
        ))}
    </dl>
  )
}
