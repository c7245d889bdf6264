/*
 * Shows the chosen country as a button and opens a searchable list for it. The list is a lazy
 * unit: hovering or focusing the button fetches its code ahead, and a click renders it. The
 * button's ref goes along, since the list takes its position and width from it. Choosing and
 * closing are separate callbacks, onChange from the parent and the local close, and the list calls
 * both after a choice.
 */
import { useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { tell } from '../../../app/notices'
import { box } from '../../kit/components/fields/field'
import { ChevronDownIcon } from '../../kit/icons'
import { LatePart, lazyUnit } from '../../kit/lazy-unit'
import type { Country } from './countries'
import { Flag } from './Flag'

// Most people never open it, and all wait for the page that it stands on.
const CountryList = lazyUnit(() => import('./CountryList'))

/** The country whose calling code stands before the phone number. */
export function CountryField({
  countries,
  value,
  onChange,
  disabled,
}: {
  countries: readonly Country[]
  /**
   * Undefined until LoginPage has loaded the countries. The button then shows neither flag nor
   * name, and its accessible name is the label alone.
   */
  value: Country | undefined
  onChange: (country: Country) => void
  disabled?: boolean
}) {
  const intl = useIntl()
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  const label = intl.formatMessage({ id: 'login.welcome.phoneNumberSecondHeader' })
  const close = () => setOpen(false)
  return (
    <>
      <button
        ref={button}
        type="button"
        disabled={disabled}
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        aria-label={value ? `${label}: ${value.name}` : label}
        onPointerEnter={CountryList.fetchAhead}
        onFocus={CountryList.fetchAhead}
        onClick={() => setOpen(true)}
        data-testid="country-select"
        className={box(false, 'h-12 cursor-pointer gap-3 px-3 text-start text-base outline-none disabled:cursor-default')}
      >
        {value && <Flag key={value.id} src={value.flag} />}
        <span className="min-w-0 flex-1 truncate">{value?.name}</span>
        <ChevronDownIcon color="secondary" className="w-5" />
      </button>
      {isOpen && (
        <LatePart
          onError={() => {
            // When the list can't be loaded, isOpen goes back to false, so the button doesn't
            // claim to be expanded with nothing to show.
            tell('errors.chunkLoadError')
            close()
          }}
        >
          <CountryList countries={countries} value={value} choose={onChange} close={close} button={button} aria-label={label} />
        </LatePart>
      )}
    </>
  )
}
