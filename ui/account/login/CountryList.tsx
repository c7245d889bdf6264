/*
 * Shows the countries in a popover under a search field and reports the one taken. The search text
 * filters by name or calling code; Autocomplete ties the field to the ListBox, so the arrow keys
 * move through the rows while the focus stays in the field, and Virtualizer renders the rows
 * around the visible part. A click and Enter both end in take. CountryField mounts the list while
 * it is open, so each opening starts with an empty search.
 */
import { type RefObject, useState } from 'react'
import { Autocomplete } from 'react-aria-components/Autocomplete'
import { ListBox, ListBoxItem } from 'react-aria-components/ListBox'
import { Popover } from 'react-aria-components/Popover'
import { ListLayout, Virtualizer } from 'react-aria-components/Virtualizer'
import { searchFor } from '../../../api/search'
import { latinDigits, localizeDigits } from '../../../app/texts'
import { cx } from '../../kit/components/cx'
import { POPOVER } from '../../kit/components/fields/options'
import { SearchBar } from '../../kit/components/SearchBar'
import { useLayer } from '../../kit/hooks/layers'
import { useKitTexts } from '../../kit/texts'
import type { Country } from './countries'
import { Flag } from './Flag'

/**
 * Row height in pixels, used by the layout and by the list's own height, which have to agree. Two
 * countries give 2 * 44 + 12 = 100, where 12 is the layout's padding of 6 at both ends. An empty
 * list keeps room for one row, 56, and from seven rows on the height stays at 320 and the list
 * scrolls.
 */
const ROW = 44

/** The countries, found by name or code. */
export default function CountryList({
  countries,
  value,
  choose,
  close,
  button,
  'aria-label': label,
}: {
  countries: readonly Country[]
  value: Country | undefined
  choose: (country: Country) => void
  close: () => void
  button: RefObject<HTMLButtonElement | null>
  'aria-label': string
}) {
  const text = useKitTexts()
  const [search, setSearch] = useState('')
  useLayer(true, { close, isPassing: true })
  // Typing +۴۴ gives 44, and a name without digits gives an empty string.
  const digits = latinDigits(search).replace(/\D/g, '')
  const isFound = searchFor(search)
  // A code matches from its start: 44 finds +44 but not +244. The check that there are digits
  // matters, because startsWith('') is true and a typed name would otherwise match every country.
  const found = search
    ? countries.filter(({ name, code }) => isFound(name) || (digits && code.replace(/\D/g, '').startsWith(digits)))
    : countries
  // Closes even when no country was found for the id; choose isn't called then.
  const take = (country: Country | undefined) => {
    if (country) choose(country)
    close()
  }
  return (
    <Popover
      isOpen
      onOpenChange={(isOpen) => !isOpen && close()}
      triggerRef={button}
      aria-label={label}
      offset={4}
      className={POPOVER}
      style={{ width: button.current?.offsetWidth }}
    >
      <Autocomplete inputValue={search} onInputChange={setSearch}>
        <div
          className="p-1.5 pb-0"
          // On the way down: the search field keeps the key.
          onKeyDownCapture={({ key, target }) => {
            // Whoever types and presses Enter means the first that is found, also before the list has marked it.
            const [first] = found
            // Once a row is marked, aria-activedescendant is set and Enter belongs to that row
            // through onAction. Acting here as well would choose twice, and perhaps another
            // country. With an empty search nothing is taken, so Enter can't pick the first of the
            // whole list by accident.
            if (key === 'Enter' && search && first && !(target as Element).getAttribute('aria-activedescendant')) take(first)
          }}
        >
          <SearchBar value={search} onChange={setSearch} autoFocus className="h-9" />
        </div>
        <Virtualizer layout={ListLayout} layoutOptions={{ rowHeight: ROW, padding: 6 }}>
          <ListBox
            aria-label={label}
            items={found}
            // No selection: choosing the same country again is a choice too.
            onAction={(id) => take(countries.find((country) => country.id === id))}
            style={{ height: Math.min(Math.max(found.length, 1) * ROW + 12, 320) }}
            className="w-full overflow-y-auto outline-none"
            renderEmptyState={() => (
              <div className="flex h-10 items-center justify-center text-sm text-typo-secondary">{text('nothingFound')}</div>
            )}
          >
            {(country) => (
              <ListBoxItem
                id={country.id}
                textValue={country.name}
                className="flex h-full cursor-default select-none items-center gap-3 rounded-lg px-2.5 text-sm -outline-offset-2 outline-primary data-focus-visible:outline-2 data-focused:bg-background-backgroundLight data-hovered:bg-background-backgroundLight"
              >
                <Flag src={country.flag} />
                <span className={cx('min-w-0 flex-1 truncate text-typo-primary', country.id === value?.id && 'font-medium')}>
                  {country.name}
                </span>
                {/* Arabic digits would change places around the space. */}
                <span dir="ltr" className="shrink-0 text-typo-secondary tabular-nums [unicode-bidi:bidi-override]">
                  {localizeDigits(country.code)}
                </span>
              </ListBoxItem>
            )}
          </ListBox>
        </Virtualizer>
      </Autocomplete>
    </Popover>
  )
}
