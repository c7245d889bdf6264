/*
 * Offers suggestions for a text that the parent holds; only the suggestions and the busy mark are
 * kept here. Each change of the text starts a timer, and the answer to its request fills the list
 * in the popover. Taking a suggestion writes its label into the text, which is remembered so that
 * this change asks for nothing.
 */
import { useEffect, useRef, useState } from 'react'
import { ComboBox as BaseComboBox, Input, Popover } from 'react-aria-components/ComboBox'
import { Spinner } from '../Spinner'
import { box, FieldFrame, type FieldProps, useField } from './field'
import { type Option, OptionList, POPOVER } from './options'

export interface ComboBoxProps extends FieldProps<string> {
  /** Asked 250 ms after the last key; an older answer never replaces a newer one. */
  suggest: (text: string) => Promise<readonly Option[]>
  /** Told when a suggestion is taken. */
  onChoose?: (option: Option) => void
  /**
   * Shown when there is a text, no suggestion and no request under way; without it the list stays
   * away then.
   */
  emptyText?: string
}

/** A text that the person types freely, with suggestions from a request. */
export function ComboBox({ suggest, onChoose, emptyText, ...props }: ComboBoxProps) {
  const { frame, control, leave, isInvalid } = useField(props)
  const [options, setOptions] = useState<readonly Option[]>([])
  const [isBusy, setBusy] = useState(false)
  // Read through a ref, so that a parent passing a new function at each render doesn't start the
  // wait afresh.
  const ask = useRef(suggest)
  ask.current = suggest
  const chosen = useRef('')
  const typed = props.value
  useEffect(() => {
    if (!typed.trim() || typed === chosen.current) return setOptions([])
    let isCurrent = true
    // Busy from the key press on, not from the request, so `emptyText` doesn't flash up during the
    // 250 ms.
    setBusy(true)
    const timer = setTimeout(async () => {
      try {
        const found = await ask.current(typed)
        if (isCurrent) setOptions(found)
      } catch (error) {
        console.warn('No suggestions', error)
        if (isCurrent) setOptions([])
      } finally {
        // An outdated request must not stop the spinner of the one that followed it.
        if (isCurrent) setBusy(false)
      }
    }, 250)
    return () => {
      isCurrent = false
      clearTimeout(timer)
      setBusy(false)
    }
  }, [typed])
  return (
    <FieldFrame {...frame}>
      <BaseComboBox
        aria-label={control['aria-label']}
        aria-labelledby={control['aria-labelledby']}
        aria-describedby={control['aria-describedby']}
        items={options}
        inputValue={typed}
        onInputChange={props.onChange}
        onSelectionChange={(id) => {
          const option = options.find((one) => one.id === id)
          // The id can be null, as free text is allowed and then nothing is selected.
          if (!option) return
          // The effect for the new text finds it equal to this one and clears the list instead of
          // asking again.
          chosen.current = option.label
          props.onChange(option.label)
          onChoose?.(option)
        }}
        onBlur={leave}
        isDisabled={props.disabled}
        allowsCustomValue
        // Typing opens the list; the suggestions come later.
        allowsEmptyCollection
        menuTrigger="input"
      >
        <div className={box(isInvalid)}>
          <Input
            id={control.id}
            data-testid={props.testId}
            placeholder={props.placeholder}
            autoFocus={props.autoFocus}
            dir={typed ? 'auto' : undefined}
            className="h-11 min-w-0 flex-1 bg-transparent px-3 outline-none"
          />
          {isBusy && <Spinner className="me-3 size-4 text-typo-secondary" />}
        </div>
        {(options.length > 0 || (emptyText && typed && !isBusy)) && (
          <Popover offset={4} className={POPOVER}>
            <OptionList options={options} emptyText={emptyText} />
          </Popover>
        )}
      </BaseComboBox>
    </FieldFrame>
  )
}
