import { useEffect, useState } from 'react'
import type { PickablePeer } from '../../kit/components/fields/PeoplePicker'
import { SearchBar } from '../../kit/components/SearchBar'
import { isTouch } from '../../kit/hooks/layout'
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
  /** Enter comes before the answer where somebody types quickly: the next name, which is typed meanwhile. */
  const [next, setNext] = useState<string | null>(null)
  const take = (person: PickablePeer) => {
    if (!selection.has(person.key)) selection.toggle(person)
    onChange(next ?? '')
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each answer
  useEffect(() => {
    if (next === null || isBusy) return
    setNext(null)
    if (first) take(first)
    else if (next) onChange(value + next)
  }, [next === null, isBusy])
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: catches the key of the field inside
    <div
      className="shrink-0"
      // Whoever presses somebody meanwhile means nobody else.
      onBlur={({ target }) => target !== document.activeElement && setNext(null)}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' || event.nativeEvent.isComposing || !(event.target instanceof HTMLInputElement)) return
        // In a form it would also send the form.
        event.preventDefault()
        if (!value.trim() || next !== null) return
        if (first) take(first)
        else setNext('')
      }}
    >
      <SearchBar
        value={value + (next ?? '')}
        onChange={(typed) => {
          if (next !== null && typed.startsWith(value)) return setNext(typed.slice(value.length))
          setNext(null)
          onChange(typed)
        }}
        placeholder={placeholder}
        isBusy={isBusy}
        // A phone's keyboard would cover the people.
        autoFocus={!isTouch()}
        testId={testId}
      />
    </div>
  )
}
