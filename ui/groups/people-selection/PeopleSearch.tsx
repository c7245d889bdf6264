import type { PickablePeer } from '../../kit/components/fields/PeoplePicker'
import { SearchBar } from '../../kit/components/SearchBar'
import type { Selection } from './selection'

/** Looks for people to choose. Enter chooses the first one found and makes room for the next name. */
export function PeopleSearch({
  value,
  onChange,
  first,
  selection,
  placeholder,
  isBusy,
  testId,
}: {
  value: string
  onChange: (text: string) => void
  /** The person on top of the list, if that one can be chosen. */
  first: PickablePeer | undefined
  selection: Selection
  placeholder: string
  isBusy?: boolean
  testId: string
}) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: catches the key of the field inside
    <div
      className="shrink-0"
      onKeyDown={(event) => {
        if (event.key !== 'Enter' || event.nativeEvent.isComposing || !(event.target instanceof HTMLInputElement)) return
        // In a form it would also send the form.
        event.preventDefault()
        if (!value.trim() || !first) return
        if (!selection.has(first.key)) selection.toggle(first)
        onChange('')
      }}
    >
      <SearchBar value={value} onChange={onChange} placeholder={placeholder} isBusy={isBusy} autoFocus testId={testId} />
    </div>
  )
}
