import { type ReactNode, type Ref, useLayoutEffect, useRef } from 'react'
import { localizeDigits } from '../../../../app/texts'
import { noteRewritten } from '../../page/undo'
import { cx } from '../cx'
import { box, caretAtEnd, FieldFrame, type FieldProps, useComposition, useField, useRefusing } from './field'

export interface DigitsProps extends FieldProps<string> {
  autoComplete?: string
  /** Stands after the digits, such as a currency. */
  unit?: ReactNode
  start?: ReactNode
  ref?: Ref<HTMLInputElement>
}

/** The line in which numbers and codes are typed. The caret keeps its place among the digits while separators around it change. */
export function DigitsInput({
  shown,
  separator,
  isWrong = false,
  isAmount = false,
  inputMode,
  onText,
  onLeave,
  unit,
  start,
  autoComplete = 'off',
  ref,
  ...props
}: Omit<DigitsProps, 'onChange'> & {
  shown: string
  /** What the field itself puts between digits. */
  separator: string
  /** No form is sent with it. */
  isWrong?: boolean
  /** A 0 alone gives way to what is typed. */
  isAmount?: boolean
  inputMode: 'decimal' | 'numeric' | 'tel'
  onText: (text: string) => void
  onLeave?: () => void
}) {
  // Of several numbers below one label, each is called by its unit.
  const { frame, control, leave, isInvalid } = useField({ ...(typeof unit === 'string' && { 'aria-label': unit }), ...props })
  const input = useRef<HTMLInputElement>(null)
  // What was typed, and how much of it stands before the caret, separators left out.
  const typed = useRef<{ text: string; before: number } | null>(null)
  useLayoutEffect(() => {
    const element = input.current
    const { text = shown, before = 0 } = typed.current ?? {}
    typed.current = null
    if (text === shown || !element || document.activeElement !== element) return
    let place = 0
    for (let left = before; place < shown.length && left > 0; place++) if (shown[place] !== separator) left--
    element.setSelectionRange(place, place)
    noteRewritten(element)
  })
  useRefusing(input, isWrong, leave)
  const { composed, events } = useComposition(({ value, selectionStart }, isComposing) => {
    // The separators around a number that is still being composed stand wrong, and would spoil it.
    if (isComposing && isAmount) return
    const before = [...value.slice(0, selectionStart ?? value.length)].filter((character) => character !== separator).length
    if (!isComposing) typed.current = { text: value, before }
    onText(value)
  })
  return (
    <FieldFrame {...frame}>
      {/* What belongs to the number, such as "IR", stands on its left in every language. */}
      <div className={box(isInvalid)} dir={typeof start === 'string' ? 'ltr' : undefined}>
        {start && <span className="shrink-0 ps-3 text-typo-secondary">{start}</span>}
        <input
          {...control}
          ref={(element) => {
            input.current = element
            if (typeof ref === 'function') ref(element)
            else if (ref) ref.current = element
          }}
          inputMode={inputMode}
          dir="ltr"
          value={composed ?? shown}
          {...events}
          {...caretAtEnd(isAmount)}
          onBlur={() => {
            leave()
            onLeave?.()
          }}
          autoComplete={autoComplete}
          placeholder={props.placeholder && localizeDigits(props.placeholder)}
          disabled={props.disabled}
          // biome-ignore lint/a11y/noAutofocus: asked for by the form, for its first field
          autoFocus={props.autoFocus}
          required={props.required}
          data-testid={props.testId}
          className={cx(
            'h-11 min-w-0 flex-1 bg-transparent px-3 tabular-nums outline-none',
            typeof start === 'string' ? 'text-left' : 'rtl:text-right',
            // Groups of Arabic digits would otherwise stand in reverse order; words would be turned round by it, also those of the placeholder.
            shown && !/\p{L}/u.test(shown) && '[unicode-bidi:bidi-override]',
          )}
        />
        {unit && (
          <label htmlFor={control.id} className="shrink-0 self-stretch content-center pe-3 text-typo-secondary">
            {unit}
          </label>
        )}
      </div>
    </FieldFrame>
  )
}
