import { type KeyboardEvent, useState } from 'react'
import { useIntl } from 'react-intl'
import { cx } from '../../../ui/kit/components/cx'
import { CheckboxField } from '../../../ui/kit/components/fields/choices'
import { FieldFrame, type FieldProps, useField } from '../../../ui/kit/components/fields/field'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { AddIcon, CloseIcon } from '../../../ui/kit/icons'
import { useKitTexts } from '../../../ui/kit/texts'
import type { ChecklistItem } from '../model'

const INPUT = 'h-10 min-w-0 flex-1 bg-transparent text-sm text-typo-primary outline-none placeholder:text-typo-hint'

/**
 * Items have no ids. Each keeps its row by its title, or by its place while the title is being written: whoever types in one goes on
 * typing there when somebody else adds or removes another.
 */
export function keysFor(value: readonly ChecklistItem[], before: { value: readonly ChecklistItem[]; keys: readonly number[] }): number[] {
  const titles = before.value.map(({ title }) => title)
  const left = new Set(titles.keys())
  const take = (place: number) => (left.delete(place) ? place : undefined)
  const stayed = value.map(({ title }, place) => (titles[place] === title ? take(place) : undefined))
  const moved = value.map(({ title }, place) => stayed[place] ?? take([...left].find((old) => titles[old] === title) ?? -1))
  let last = Math.max(-1, ...before.keys)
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
  if (drawn.value !== value) setDrawn({ value, keys: keysFor(value, drawn) })

  const change = (index: number, fields: Partial<ChecklistItem>) =>
    onChange(value.map((item, place) => (place === index ? { ...item, ...fields } : item)))
  const remove = (index: number) => onChange(value.filter((_, place) => place !== index))
  const add = () => {
    if (!typed.trim()) return
    onChange([...value, { title: typed.trim(), checked: false }])
    onType('')
  }
  const onEnter = (run: () => void) => (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    // In a form it would also save the task.
    event.preventDefault()
    run()
  }
  return (
    <FieldFrame {...frame}>
      <div className="rounded-xl border border-field px-3 py-1">
        <ul>
          {value.map(({ title, checked }, index) => (
            <li key={drawn.keys[index]} className="group flex items-center gap-1">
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
                onBlur={() => !title.trim() && remove(index)}
                disabled={disabled}
                dir="auto"
                aria-label={title}
                className={cx(INPUT, checked && 'text-typo-secondary line-through')}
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
          ))}
        </ul>
        {!disabled && (
          <div className={cx('flex items-center gap-1', value.length > 0 && 'border-dividerBorder border-t')}>
            <IconButton
              size="small"
              className="-ms-2"
              color="primary"
              tooltip={false}
              aria-label={intl.formatMessage({ id: 'button.add' })}
              data-testid="addItemToCheckList"
              onPress={add}
            >
              <AddIcon className="w-5" />
            </IconButton>
            <input
              value={typed}
              onChange={(event) => onType(event.target.value)}
              onKeyDown={onEnter(add)}
              placeholder={intl.formatMessage({ id: 'compose.placeholder' })}
              aria-label={frame.name}
              dir={typed ? 'auto' : undefined}
              data-testid="checkListTitle"
              className={INPUT}
            />
          </div>
        )}
      </div>
    </FieldFrame>
  )
}
