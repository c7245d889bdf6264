import { useState } from 'react'
import { Autocomplete } from 'react-aria-components/Autocomplete'
import { ListBox, ListBoxItem } from 'react-aria-components/ListBox'
import { Button, Popover, Select, SelectValue } from 'react-aria-components/Select'
import { ListLayout, Virtualizer } from 'react-aria-components/Virtualizer'
import { useIntl } from 'react-intl'
import { searchFor } from '../../../api/search'
import { latinDigits, localizeDigits } from '../../../app/texts'
import { box } from '../../kit/components/fields/field'
import { POPOVER } from '../../kit/components/fields/options'
import { SearchBar } from '../../kit/components/SearchBar'
import { ChevronDownIcon, FlagIcon } from '../../kit/icons'
import { useKitTexts } from '../../kit/texts'
import type { Country } from './countries'

const ROW = 44

function Flag({ src }: { src: string | null }) {
  const [broken, setBroken] = useState<string | null>(null)
  if (!src || src === broken) return <FlagIcon color="disabled" className="w-6" />
  // Rows serve one country after the other; the flag before must not stay until the next is there.
  return <img key={src} src={src} alt="" loading="lazy" className="size-6" onError={() => setBroken(src)} />
}

const Code = ({ code }: { code: string }) => (
  <span dir="ltr" className="shrink-0 text-typo-secondary tabular-nums">
    {localizeDigits(code)}
  </span>
)

/** The country whose calling code stands before the phone number. It is found by name or code. */
export function CountryField({
  countries,
  value,
  onChange,
  disabled,
}: {
  countries: readonly Country[]
  value: Country | undefined
  onChange: (country: Country) => void
  disabled?: boolean
}) {
  const intl = useIntl()
  const text = useKitTexts()
  const [search, setSearch] = useState('')
  const digits = latinDigits(search).replace(/\D/g, '')
  const isFound = searchFor(search)
  const found = search
    ? countries.filter(({ name, code }) => isFound(name) || (digits && code.replace(/\D/g, '').startsWith(digits)))
    : countries
  return (
    <Select
      aria-label={intl.formatMessage({ id: 'login.welcome.phoneNumberSecondHeader' })}
      value={value?.id ?? null}
      onChange={(id) => {
        const country = countries.find((one) => one.id === id)
        if (country) onChange(country)
      }}
      onOpenChange={(isOpen) => !isOpen && setSearch('')}
      isDisabled={disabled}
      allowsEmptyCollection
    >
      <Button data-testid="country-select" className={box(false, 'h-12 cursor-pointer gap-3 px-3 text-start text-base outline-none')}>
        {value && <Flag key={value.id} src={value.flag} />}
        <SelectValue className="min-w-0 flex-1 truncate">{value?.name}</SelectValue>
        <ChevronDownIcon color="secondary" className="w-5" />
      </Button>
      <Popover offset={4} className={POPOVER}>
        <Autocomplete inputValue={search} onInputChange={setSearch}>
          <div className="p-1.5 pb-0">
            <SearchBar value={search} onChange={setSearch} autoFocus className="h-9" />
          </div>
          <Virtualizer layout={ListLayout} layoutOptions={{ rowHeight: ROW, padding: 6 }}>
            <ListBox
              items={found}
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
                  className="flex h-full cursor-default select-none items-center gap-3 rounded-lg px-2.5 text-sm -outline-offset-2 outline-primary data-focus-visible:outline-2 data-focused:bg-background-backgroundLight data-hovered:bg-background-backgroundLight data-selected:font-medium"
                >
                  <Flag src={country.flag} />
                  <span className="min-w-0 flex-1 truncate text-typo-primary">{country.name}</span>
                  <Code code={country.code} />
                </ListBoxItem>
              )}
            </ListBox>
          </Virtualizer>
        </Autocomplete>
      </Popover>
    </Select>
  )
}
