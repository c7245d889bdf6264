/*
 * Draws the open list of options for a choice field, and holds the class names for the popover
 * around such a list. One row height, worked out from the options and the text scale, goes into
 * the list's own height, each row and the virtualizer's layout, so the three have to stay the same
 * number. Whether the list is virtualized is settled when it mounts; the same list element is then
 * returned bare or wrapped.
 */
import { type ReactNode, useState } from 'react'
import { ListBox, ListBoxItem } from 'react-aria-components/ListBox'
import { ListLayout, Virtualizer } from 'react-aria-components/Virtualizer'
import { asRead } from '../../../../api/direction'
import { capital } from '../../../../app/texts'
import { textScale } from '../../hooks/layout'
import { CheckIcon } from '../../icons'
import { useKitTexts } from '../../texts'
import { cx } from '../cx'
import { Spinner } from '../Spinner'

export type OptionId = string | number

export interface Option<Id extends OptionId = string> {
  id: Id
  label: string
  description?: string
  picture?: ReactNode
  disabled?: boolean
}

export const POPOVER =
  'flex w-(--trigger-width) min-w-48 flex-col overflow-hidden rounded-xl border border-dividerBorder bg-background-backgroundPaper shadow-8 outline-none data-entering:animate-[pop-in_120ms_ease-out] data-exiting:animate-[fade-in_80ms_reverse]'

/** Longer lists are drawn only where they are in sight. In a short one the keyboard reaches the chosen option wherever it stands. */
const SHORT = 100

/**
 * A single option with a description raises every row from 40 to 52, since the virtualizer's
 * layout gets one height for all rows.
 */
const rowHeight = (options: readonly Option<OptionId>[]) => textScale() * (options.some(({ description }) => description) ? 52 : 40)

/** The open list of a choice. */
export function OptionList<Id extends OptionId>({
  options,
  isBusy,
  emptyText,
  testId,
}: {
  options: readonly Option<Id>[]
  /**
   * Matters only while there are no options: the spinner then takes the place of the empty text.
   */
  isBusy?: boolean
  emptyText?: string
  testId?: string
}) {
  const text = useKitTexts()
  const height = rowHeight(options)
  // Settled at the opening: a search must not take the list from under the keyboard.
  const [isShort] = useState(options.length <= SHORT)
  // The rows plus 12, for a padding of 6 above and below, up to 300. At a scale of 1, three plain
  // rows give 3 * 40 + 12 = 132, and eight would give 332 and are cut to 300. An empty list counts
  // as one row, to leave room for the spinner or the empty text.
  const list = (
    <ListBox
      items={options}
      data-testid={testId}
      style={{ height: Math.min(Math.max(options.length, 1) * height + 12, 300) }}
      className={cx('w-full overflow-y-auto outline-none', isShort && 'p-1.5')}
      renderEmptyState={() => (
        <div className="flex h-10 items-center justify-center text-sm text-typo-secondary">
          {isBusy ? <Spinner label={text('loading')} /> : capital(emptyText ?? text('nothingFound'))}
        </div>
      )}
    >
      {(option) => (
        <ListBoxItem
          id={option.id}
          textValue={option.label}
          isDisabled={option.disabled}
          style={{ height }}
          className="group flex cursor-default select-none items-center gap-3 rounded-lg px-2.5 text-sm -outline-offset-2 outline-primary data-focus-visible:outline-2 data-disabled:opacity-45 data-focused:bg-background-backgroundLight data-hovered:bg-background-backgroundLight"
        >
          {option.picture}
          <span className="flex min-w-0 flex-1 flex-col">
            <bdi className="truncate text-typo-primary group-data-selected:font-medium">{asRead(option.label)}</bdi>
            {option.description && <span className="truncate text-typo-secondary text-xs">{option.description}</span>}
          </span>
          <CheckIcon color="primary" className="invisible w-5 group-data-selected:visible" />
        </ListBoxItem>
      )}
    </ListBox>
  )
  // The padding comes from a class in the short list and from the layout in the long one, so a
  // change to one needs the other.
  return isShort ? (
    list
  ) : (
    <Virtualizer layout={ListLayout} layoutOptions={{ rowHeight: height, padding: 6 }}>
      {list}
    </Virtualizer>
  )
}
