import {
  type ChangeEvent,
  type CompositionEvent,
  type MouseEvent,
  type ReactNode,
  type RefObject,
  type SyntheticEvent,
  useEffect,
  useId,
  useRef,
  useState,
} from 'react'
import { useIntl } from 'react-intl'
import { asRead } from '../../../../api/direction'
import { capital, isRtl, latinDigits } from '../../../../app/texts'
import { useKitTexts } from '../../texts'
import { cx } from '../cx'

/** What every field of a form takes. `onChange` hands out a value, never an event; `null` or an empty text is "empty". */
export interface FieldProps<Value> {
  value: Value
  onChange: (value: Value) => void
  label?: string
  /** Message id of the label. */
  labelId?: string
  hint?: ReactNode
  /** What is wrong with the value now. It takes the hint's place once the field was left, or with `showError`. */
  error?: string | null
  /** On from the first try to save. */
  showError?: boolean
  required?: boolean
  disabled?: boolean
  autoFocus?: boolean
  placeholder?: string
  /** The name of a field that shows none. */
  'aria-label'?: string
  testId?: string
  className?: string
}

export const isEmpty = (value: unknown): boolean =>
  value === null || value === undefined || value === '' || (Array.isArray(value) && value.length === 0)

/** Names, notices and state that a field's frame and its control share. */
export function useField<Value>(props: Omit<FieldProps<Value>, 'onChange'>) {
  const { label, labelId, hint, error, showError, required, disabled, value, className } = props
  const id = useId()
  const intl = useIntl()
  const text = useKitTexts()
  const [wasLeft, setLeft] = useState(false)
  // Who only passes through an empty field of a new form has done nothing wrong yet.
  const wasFilled = useRef(false)
  if (!isEmpty(value)) wasFilled.current = true
  const problem = error || (required && isEmpty(value) ? text('required') : null)
  const shown = (showError || wasLeft) && !disabled ? problem : null
  const name = labelId ? intl.formatMessage({ id: labelId }) : label
  return {
    frame: { id, name, required, disabled, className, message: shown ?? hint, isInvalid: Boolean(shown) },
    control: {
      id,
      'aria-labelledby': name ? `${id}-label` : undefined,
      'aria-label': name ? undefined : (props['aria-label'] ?? props.placeholder),
      'aria-describedby': shown || hint ? `${id}-message` : undefined,
      'aria-invalid': shown ? true : undefined,
    },
    leave: () => setLeft(wasFilled.current),
    isInvalid: Boolean(shown),
  }
}

type Input = HTMLInputElement | HTMLTextAreaElement

/**
 * For a field that writes what was typed in its own way. Until an input method has finished a word, its text must stay as it is: it would
 * be written twice.
 */
export function useComposition(take: (input: Input, isComposing: boolean) => void) {
  const [composed, setComposed] = useState<string | null>(null)
  return {
    /** Shown in place of the field's value. */
    composed,
    events: {
      onChange: ({ target, nativeEvent }: ChangeEvent<Input>) => {
        const isComposing = (nativeEvent as InputEvent).isComposing === true
        setComposed(isComposing ? target.value : null)
        take(target, isComposing)
      },
      onCompositionEnd: ({ currentTarget }: CompositionEvent<Input>) => {
        setComposed(null)
        take(currentTarget, false)
      },
    },
  }
}

/** Browsers keep marked text that is pressed until the click is over, since it might be dragged: the caret would move afterwards. */
export function unmark({ currentTarget: field, shiftKey }: MouseEvent<HTMLInputElement>): void {
  if (!shiftKey && field.selectionStart !== field.selectionEnd) field.setSelectionRange(0, 0)
}

/**
 * In Persian and Arabic, digits and addresses stand on the right: the empty part of their field is the beginning of the text, where
 * nobody who presses there wants to write. A 0 alone gives way to the first digit, where it is no part of a code.
 */
export function caretAtEnd(isAmount = false) {
  const place = (field: HTMLInputElement) => {
    if (field.selectionStart !== field.selectionEnd) return
    if (isAmount && latinDigits(field.value) === '0') field.select()
    else if (isRtl() && field.selectionEnd === 0) field.setSelectionRange(field.value.length, field.value.length)
  }
  return {
    ...(isAmount && { onMouseDown: unmark }),
    onClick: ({ currentTarget }: SyntheticEvent<HTMLInputElement>) => place(currentTarget),
    // Only then the browser has put the caret; whoever presses may be marking the text.
    onFocus: ({ currentTarget: field }: SyntheticEvent<HTMLInputElement>) =>
      void requestAnimationFrame(() => field === document.activeElement && !field.matches(':active') && place(field)),
  }
}

/** No form is sent with something wrong in this field, which gets the keyboard instead. */
export function useRefusing(
  input: RefObject<HTMLInputElement | HTMLTextAreaElement | null>,
  isWrong: boolean,
  onRefuse?: () => void,
): void {
  useEffect(() => {
    const form = input.current?.form
    if (!form || !isWrong) return
    const refuse = (event: Event) => {
      event.preventDefault()
      event.stopImmediatePropagation()
      onRefuse?.()
      input.current?.focus()
    }
    form.addEventListener('submit', refuse)
    return () => form.removeEventListener('submit', refuse)
  })
}

/**
 * Label above, notice below. The notice's line is always there, so that nothing moves when an error appears, and it stands nearer to its own
 * field than to the next. Where nothing can be changed, what stands there is read all the same: it isn't fainter than 4.5 to 1, so the notice stays as it is.
 */
export function FieldFrame({
  id,
  name,
  required,
  disabled,
  message,
  isInvalid,
  className,
  children,
}: {
  id: string
  name?: string
  required?: boolean
  disabled?: boolean
  message?: ReactNode
  isInvalid?: boolean
  className?: string
  children: ReactNode
}) {
  return (
    <div className={cx('flex min-w-0 flex-col break-words', disabled && '[&>:not(:last-child)]:opacity-70', className)}>
      {name && (
        <label id={`${id}-label`} htmlFor={id} className="mb-1.5 font-medium text-sm text-typo-primary leading-5">
          <bdi>{asRead(capital(name))}</bdi>
          {required && (
            <span aria-hidden="true" className="ms-1 text-error">
              *
            </span>
          )}
        </label>
      )}
      {children}
      <div
        id={`${id}-message`}
        className={cx('min-h-8 px-0.5 pt-0.5 pb-3.5 text-xs leading-4', isInvalid ? 'text-error' : 'text-typo-secondary')}
      >
        {capital(message)}
      </div>
    </div>
  )
}

/** The outline that all fields share. */
export const box = (isInvalid: boolean, className?: string) =>
  cx(
    'flex min-h-[2.875rem] w-full min-w-0 items-center rounded-lg border bg-background-backgroundPaper text-sm text-typo-primary pointer-coarse:text-base transition-[border-color,box-shadow] duration-150',
    'focus-within:border-primary focus-within:shadow-[inset_0_0_0_1px_var(--color-primary)]',
    isInvalid ? 'border-error focus-within:border-error focus-within:shadow-[inset_0_0_0_1px_var(--color-error)]' : 'border-field',
    className,
  )
