/*
 * Draws a task's checklist as rows that can be ticked, renamed and removed, with a line below for
 * writing the next item. The items and the unfinished line both belong to the parent: each edit
 * builds a new array and hands it to `onChange`. The component itself keeps only the row keys and
 * which row has the keyboard. When another array arrives, `keysFor` carries the keys over from the
 * one drawn before, so that inputs survive changes made elsewhere.
 */
import { type KeyboardEvent, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { isRtlText } from '../../../api/direction'
import { cx } from '../../../ui/kit/components/cx'
import { CheckboxField } from '../../../ui/kit/components/fields/choices'
import { FieldFrame, type FieldProps, useField } from '../../../ui/kit/components/fields/field'
import { pastedLines } from '../../../ui/kit/components/fields/pasted-lines'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { useRowsInSight } from '../../../ui/kit/hooks/rows-in-sight'
import { AddIcon, CloseIcon } from '../../../ui/kit/icons'
import { useKitTexts } from '../../../ui/kit/texts'
import type { ChecklistItem } from '../model'

/** The height of an item in rem. */
const ROW = 2.5
/**
 * The `h-10` here and on the row is the 2.5rem of `ROW`. Rows are placed by multiplying their
 * index with it, so these must change together.
 */
const INPUT =
  'h-10 min-w-0 flex-1 bg-transparent text-sm text-typo-primary pointer-coarse:text-base outline-none placeholder:text-typo-hint'

/**
 * Items have no ids. Each keeps its row by its title, or by its place while the title is being written: whoever types in one goes on
 * typing there when somebody else adds or removes another.
 */
export function keysFor(value: readonly ChecklistItem[], before: { value: readonly ChecklistItem[]; keys: readonly number[] }): number[] {
  const titles = before.value.map(({ title }) => title)
  // Old places whose key nobody has claimed yet. `take` removes a place as it hands it out, so no
  // two items can get the same key.
  const left = new Set(titles.keys())
  const take = (place: number | undefined) => (place !== undefined && left.delete(place) ? place : undefined)
  // Unmoved items claim their places before any search by title. With [a, b] turned into [b, b],
  // the second b keeps its row; otherwise the first would take it.
  const stayed = value.map(({ title }, place) => (titles[place] === title ? take(place) : undefined))
  // The first of equal ones last, where it is taken from.
  const byTitle = new Map<string, number[]>()
  for (const place of [...left].reverse()) {
    const places = byTitle.get(titles[place]!)
    if (places) places.push(place)
    else byTitle.set(titles[place]!, [place])
  }
  // Next come items that moved: after x is put before [a, b], both a and b find their old keys
  // here, one place further down.
  const moved = value.map(({ title }, place) => stayed[place] ?? take(byTitle.get(title)?.pop()))
  let last = before.keys.reduce((most, key) => Math.max(most, key), -1)
  // What is left was renamed or is new. Changing b to bo in [a, b] finds place 1 still free and
  // keeps its key; an added item finds none and gets a number above all the earlier keys. With no
  // earlier keys the count starts at 0.
  return moved.map((found, place) => before.keys[found ?? take(place) ?? -1] ?? ++last)
}

/** Small steps of a task, to be ticked one by one. */
export function Checklist({
  typed,
  onType,
  ...props
}: FieldProps<readonly ChecklistItem[]> & {
  /** The next item while it is being written: saving takes it along. */
  typed: string
  onType: (text: string) => void
}) {
  const { value, onChange, disabled } = props
  const intl = useIntl()
  const text = useKitTexts()
  const { frame } = useField(props)
  const [drawn, setDrawn] = useState({ value, keys: value.map((_, index) => index) })
  // Setting state while rendering makes React render again before it draws, so the keys on screen
  // belong to the current `value` and there is one for each item.
  if (drawn.value !== value) setDrawn({ value, keys: keysFor(value, drawn) })
  const list = useRef<HTMLUListElement>(null)
  const [first, last] = useRowsInSight(list, value.length)
  /** The key of the item that was written in last. It is drawn wherever it stands: its field would lose the keyboard. */
  const [held, setHeld] = useState<number | null>(null)
  // If the held item has been removed its key is no longer found, and -1 matches no row.
  const heldAt = held === null ? -1 : drawn.keys.indexOf(held)
  // Each row carries its index in the whole list, since `change`, `split` and `remove` count
  // places in `value` and not among the rows drawn.
  const shown = value.flatMap((item, index) => ((index >= first && index < last) || index === heldAt ? [{ ...item, index }] : []))

  const change = (index: number, fields: Partial<ChecklistItem>) =>
    onChange(value.map((item, place) => (place === index ? { ...item, ...fields } : item)))
  const asItems = (titles: readonly string[]) => titles.map((title) => ({ title, checked: false }))
  // The first title replaces the row's own and keeps its tick; the others follow it unticked.
  // Putting x and y into the second row of [a, b, c] gives [a, x, y, c]. At least one title is
  // needed.
  const split = (index: number, [title, ...others]: readonly string[]) =>
    onChange([...value.slice(0, index), { ...value[index]!, title: title! }, ...asItems(others), ...value.slice(index + 1)])
  const remove = (index: number) => onChange(value.filter((_, place) => place !== index))
  // Appending also empties the line below, or the same text would still be waiting there as the
  // next item. With no titles nothing changes, and what was typed stays.
  const add = (titles: readonly string[]) => {
    if (titles.length === 0) return
    onChange([...value, ...asItems(titles)])
    onType('')
  }
  // A line of blanks becomes an empty list, which `add` ignores.
  const addTyped = () => add([typed.trim()].filter(Boolean))
  const onEnter = (run: () => void) => (event: KeyboardEvent) => {
    // While an input method is composing, Enter confirms the word being written and must not add
    // an item.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    // In a form it would also save the task.
    event.preventDefault()
    // Existing rows pass a function that does nothing: there Enter is merely kept from the form.
    run()
  }
  return (
    <FieldFrame {...frame}>
      <div className="rounded-xl border border-field px-3 py-1">
        <ul ref={list} className="relative" style={{ height: `${value.length * ROW}rem` }}>
          {shown.map(({ title, checked, index }) => {
            const key = drawn.keys[index]!
            return (
              <li
                key={key}
                onFocus={() => setHeld(key)}
                className="group absolute inset-x-0 flex h-10 items-center gap-2"
                style={{ top: `${index * ROW}rem` }}
              >
                <CheckboxField
                  value={checked}
                  onChange={(isOn) => change(index, { checked: isOn })}
                  disabled={disabled}
                  testId={`checklist-${index}`}
                >
                  <span className="sr-only">{title}</span>
                </CheckboxField>
                <input
                  value={title}
                  onChange={(event) => change(index, { title: event.target.value })}
                  onKeyDown={onEnter(() => {})}
                  onPaste={pastedLines((titles) => split(index, titles))}
                  onBlur={() => !title.trim() && remove(index)}
                  disabled={disabled}
                  dir={isRtlText(title) ? 'rtl' : 'ltr'}
                  aria-label={title}
                  className={cx(INPUT, checked && 'line-through', checked && !disabled && 'text-typo-secondary')}
                />
                {!disabled && (
                  <IconButton
                    size="small"
                    color="secondary"
                    className="size-8"
                    tooltip={false}
                    aria-label={`${text('remove')} ${title}`}
                    onPress={() => remove(index)}
                  >
                    <CloseIcon className="w-4" />
                  </IconButton>
                )}
              </li>
            )
          })}
        </ul>
        {/* Whoever may no longer write here can still copy what he was writing. */}
        {(!disabled || typed.trim() !== '') && (
          <div className={cx('flex items-center gap-1', value.length > 0 && 'border-dividerBorder border-t')}>
            <IconButton
              size="small"
              className="-ms-2"
              color="primary"
              tooltip={false}
              aria-label={intl.formatMessage({ id: 'button.add' })}
              disabled={disabled}
              data-testid="addItemToCheckList"
              onPress={addTyped}
            >
              <AddIcon className="w-5" />
            </IconButton>
            <input
              value={typed}
              onChange={(event) => onType(event.target.value)}
              onKeyDown={onEnter(addTyped)}
              onPaste={pastedLines(add)}
              readOnly={disabled}
              placeholder={intl.formatMessage({ id: 'compose.placeholder' })}
              aria-label={frame.name}
              dir={typed ? (isRtlText(typed) ? 'rtl' : 'ltr') : undefined}
              data-testid="checkListTitle"
              className={INPUT}
            />
          </div>
        )}
      </div>
    </FieldFrame>
  )
}
