/*
 * Draws a button that opens a list of options in a popover, for one choice or for several. Both
 * exported fields hand their value to one inner component as a list of ids and turn the list it
 * gives back into their own kind of value. That component owns the open state and the search text,
 * while the choice itself stays with the caller. Closing goes through one function, which also
 * clears the search and tells the field that it was left.
 */
import { type KeyboardEvent, useRef, useState } from 'react'
import { Autocomplete } from 'react-aria-components/Autocomplete'
import { Select as BaseSelect, Button, Popover, SelectValue } from 'react-aria-components/Select'
import { flushSync } from 'react-dom'
import { searchFor } from '../../../../api/search'
import { commaText } from '../../../../app/texts'
import { useLayer } from '../../hooks/layers'
import { ChevronDownIcon } from '../../icons'
import { useKitTexts } from '../../texts'
import { cx } from '../cx'
import { SearchBar } from '../SearchBar'
import { box, FieldFrame, type FieldProps, useField } from './field'
import { type Option, type OptionId, OptionList, POPOVER } from './options'

interface ChoiceProps<Id extends OptionId> {
  options: readonly Option<Id>[]
  /** The options are still on their way. */
  isBusy?: boolean
  emptyText?: string
  /** A search field above the list; by itself from 12 options on. */
  isSearchable?: boolean
}

export type SelectProps<Id extends OptionId> = FieldProps<Id | null> & ChoiceProps<Id>
export type MultiSelectProps<Id extends OptionId> = FieldProps<readonly Id[]> & ChoiceProps<Id>

/** A choice of one. */
export function Select<Id extends OptionId = string>(props: SelectProps<Id>) {
  // No choice is an empty list inside and null outside. The test is for a missing id, so ids such
  // as 0 or an empty string still count as chosen.
  const { value, onChange } = props
  return (
    <Choice
      {...props}
      mode="single"
      chosen={value === null ? [] : [value]}
      choose={(ids) => onChange((ids[0] as Id | undefined) ?? null)}
    />
  )
}

/** A choice of several. */
export function MultiSelect<Id extends OptionId = string>(props: MultiSelectProps<Id>) {
  return <Choice {...props} mode="multiple" chosen={props.value} choose={(ids) => props.onChange(ids as Id[])} />
}

/**
 * Works on lists in both modes, so a single choice is a list of at most one. The default for the
 * search field counts all options and not the found ones; otherwise the field would vanish while
 * somebody types and the list shrinks below 12.
 */
function Choice<Id extends OptionId>({
  mode,
  chosen,
  choose,
  options,
  isBusy,
  emptyText,
  isSearchable = options.length >= 12,
  ...props
}: Omit<FieldProps<unknown>, 'onChange'> &
  ChoiceProps<Id> & { mode: 'single' | 'multiple'; chosen: readonly Id[]; choose: (ids: OptionId[]) => void }) {
  const text = useKitTexts()
  const [search, setSearch] = useState('')
  const [isOpen, setOpen] = useState(false)
  useLayer(isOpen, { close: () => setOpen(false), isPassing: true })
  const { frame, control, leave, isInvalid } = useField(props)
  // Clearing the search here makes the list whole again at the next opening.
  const close = () => {
    setOpen(false)
    setSearch('')
    leave()
  }
  // The list is searched for its focused option from here, so an option of another open list is
  // not hit.
  const popover = useRef<HTMLDivElement>(null)
  const button = useRef<HTMLButtonElement>(null)
  /** Tab takes what the keyboard is on, and goes to the next field: whoever types on there must not choose something else in the list. */
  const goOn = (event: KeyboardEvent) => {
    if (event.key !== 'Tab') return
    // Caught on the way down, before the search field or the list gets the key, so neither acts on
    // this Tab as well.
    event.stopPropagation()
    // Clicking takes the same path as a press with the mouse. With several choices it is left out,
    // because a click there would also take a chosen option away.
    if (mode === 'single') popover.current!.querySelector<HTMLElement>('[role=option][data-focus-visible]')?.click()
    // Before the key itself is handled.
    flushSync(close)
    // The key's default is not prevented, so the browser moves on from whatever has focus now.
    // From the button that is the next field, or the one before with Shift.
    button.current?.focus()
  }
  const isFound = searchFor(search)
  // Name and description are searched as one text, so a word from either finds the option.
  const found = search ? options.filter(({ label, description = '' }) => isFound(`${label} ${description}`)) : options
  const list = <OptionList options={found} isBusy={isBusy} emptyText={emptyText} />
  // Looked up in all options, not in the found ones, so the button keeps its text during a search.
  // Ids without an option, for instance while options are still loading, are passed over; if none
  // is left the placeholder shows.
  const names = chosen.map((id) => options.find((option) => option.id === id)?.label).filter((name) => name !== undefined)
  return (
    <FieldFrame {...frame}>
      <BaseSelect
        selectionMode={mode}
        value={mode === 'single' ? (chosen[0] ?? null) : chosen}
        onChange={(next: unknown) => choose(Array.isArray(next) ? next : next === null ? [] : [next as OptionId])}
        isOpen={isOpen}
        onOpenChange={(next) => (next ? setOpen(true) : close())}
        isDisabled={props.disabled}
        allowsEmptyCollection
        aria-label={control['aria-label']}
        aria-labelledby={control['aria-labelledby']}
        aria-describedby={control['aria-describedby']}
        placeholder={props.placeholder ?? text('choose')}
      >
        <Button
          ref={button}
          id={control.id}
          data-testid={props.testId}
          autoFocus={props.autoFocus}
          className={box(isInvalid, 'cursor-pointer gap-2 px-3 text-start outline-none')}
        >
          <SelectValue className="min-w-0 flex-1 truncate data-placeholder:text-typo-hint">
            {({ defaultChildren }) => (names.length > 0 ? commaText(names) : defaultChildren)}
          </SelectValue>
          <ChevronDownIcon color="secondary" className="w-5" />
        </Button>
        <Popover offset={4} className={cx(POPOVER)}>
          <div ref={popover} className="contents" onKeyDownCapture={goOn}>
            {isSearchable ? (
              <Autocomplete inputValue={search} onInputChange={setSearch}>
                <div className="p-1.5 pb-0">
                  <SearchBar value={search} onChange={setSearch} autoFocus className="h-9" />
                </div>
                {list}
              </Autocomplete>
            ) : (
              list
            )}
          </div>
        </Popover>
      </BaseSelect>
    </FieldFrame>
  )
}
