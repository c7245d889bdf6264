import { useEffect, useState } from 'react'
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
  // Enter comes before the answer where somebody types quickly.
  const [isAwaited, setAwaited] = useState(false)
  const take = (person: PickablePeer) => {
    if (!selection.has(person.key)) selection.toggle(person)
    onChange('')
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each answer
  useEffect(() => {
    if (!isAwaited || isBusy) return
    setAwaited(false)
    if (first) take(first)
  }, [isAwaited, isBusy])
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: catches the key of the field inside
    <div
      className="shrink-0"
      onKeyDown={(event) => {
        if (event.key !== 'Enter' || event.nativeEvent.isComposing || !(event.target instanceof HTMLInputElement)) return
        // In a form it would also send the form.
        event.preventDefault()
        if (!value.trim()) return
        if (first) take(first)
        else setAwaited(true)
      }}
    >
      <SearchBar
        value={value}
        onChange={(typed) => {
          setAwaited(false)
          onChange(typed)
        }}
        placeholder={placeholder}
        isBusy={isBusy}
        autoFocus
        testId={testId}
      />
    </div>
  )
}
