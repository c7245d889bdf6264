import { type ReactNode, type Ref, type RefObject, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import { isRtlText } from '../../../../api/direction'
import { withoutHeaps } from '../../../../api/limits'
import { latinDigits } from '../../../../app/texts'
import { useGrowth } from '../../hooks/growth'
import { EyeIcon, EyeOffIcon } from '../../icons'
import { layoutOf } from '../../text/direction'
import { withoutMarks } from '../../text/marks'
import { useKitTexts } from '../../texts'
import { cx } from '../cx'
import { IconButton } from '../IconButton'
import { box, caretAtEnd, FieldFrame, type FieldProps, useComposition, useField } from './field'

export interface TextFieldProps extends FieldProps<string> {
  /** More than one makes it a field of several lines that grows with its text. */
  lines?: number
  type?: 'text' | 'password' | 'email' | 'url' | 'tel'
  /** Stands before the text and cannot be changed, such as the beginning of a link. */
  prefix?: string
  /** Left to right, also in a right-to-left language: addresses, codes. */
  isLatin?: boolean
  /** One character that may be typed; others are left out, and the field says why. */
  allowed?: RegExp
  refusedText?: string
  maxLength?: number
  autoComplete?: string
  end?: ReactNode
  ref?: Ref<HTMLInputElement & HTMLTextAreaElement>
}

/** Puts another text into the field; the caret keeps its distance from the end. */
function replaceTyped(field: HTMLInputElement | HTMLTextAreaElement, text: string): void {
  const caret = Math.max(0, text.length - (field.value.length - (field.selectionStart ?? 0)))
  field.value = text
  field.setSelectionRange(caret, caret)
}

/** Somebody else may change a text in which the caret stands. It stays where it was among the words. */
function useSteadyCaret(field: RefObject<HTMLInputElement | HTMLTextAreaElement | null>): void {
  const element = field.current
  const before =
    element && element === document.activeElement ? { text: element.value, start: element.selectionStart, end: element.selectionEnd } : null
  useLayoutEffect(() => {
    if (!element || !before || before.start === null || element.value === before.text) return
    const [was, is] = [before.text, element.value]
    let same = 0
    while (same < was.length && was[same] === is[same]) same++
    const place = (at: number) => (at <= same ? at : Math.max(same, is.length - (was.length - at)))
    element.setSelectionRange(place(before.start), place(before.end ?? before.start))
  })
}

export function TextField({
  lines = 1,
  type = 'text',
  prefix,
  isLatin = type !== 'text',
  allowed,
  refusedText,
  maxLength,
  autoComplete = 'off',
  end,
  ref,
  ...props
}: TextFieldProps) {
  const text = useKitTexts()
  const field = useRef<HTMLInputElement & HTMLTextAreaElement>(null)
  useImperativeHandle(ref, () => field.current!)
  useSteadyCaret(field)
  useGrowth(field, props.value)
  const [isShown, setShown] = useState(false)
  const [hasRefused, setRefused] = useState(false)
  const { frame, control, leave, isInvalid } = useField({
    ...props,
    hint: hasRefused ? (refusedText ?? text('lettersNotHere')) : props.hint,
  })
  const { composed, events } = useComposition((input, isComposing) => {
    // Persian and Arabic keyboards have digits of their own, which no address or code knows; and what is copied from a text that runs from
    // right to left brings marks along. A password is what was typed.
    const typed = isLatin && type !== 'password' ? withoutMarks(latinDigits(input.value)) : input.value
    const kept = allowed ? [...typed].filter((character) => allowed.test(character)).join('') : typed
    setRefused(kept !== typed)
    if (kept !== input.value && !isComposing) replaceTyped(input, kept)
    props.onChange(kept)
  })
  const shared = {
    ...control,
    ref: field,
    value: composed ?? withoutHeaps(props.value ?? ''),
    ...events,
    onBlur: leave,
    maxLength,
    autoComplete,
    placeholder: props.placeholder,
    disabled: props.disabled,
    autoFocus: props.autoFocus,
    required: props.required,
    'data-testid': props.testId,
    // The keyboard of a phone would begin a name or address with a capital, and make words of it.
    ...(isLatin && { autoCapitalize: 'none', autoCorrect: 'off', spellCheck: false }),
    // An empty field follows the page, as its placeholder does.
    dir: isLatin ? 'ltr' : props.value ? (isRtlText(props.value) ? 'rtl' : 'ltr') : undefined,
  } as const
  const layout = lines > 1 && !isLatin && props.value ? layoutOf(props.value) : null
  return (
    <FieldFrame {...frame}>
      <div className={box(isInvalid)} dir={isLatin && prefix ? 'ltr' : undefined}>
        {prefix && <span className="shrink-0 select-none ps-3 text-typo-secondary">{prefix}</span>}
        {lines > 1 ? (
          <textarea
            {...shared}
            rows={lines}
            className={cx(
              'field-sizing-content max-h-60 min-w-0 flex-1 resize-none bg-transparent px-3 py-2.5 leading-6 outline-none',
              layout?.className,
            )}
            style={{ minHeight: `${lines * 1.5 + 1.25}rem` }}
          />
        ) : (
          <input
            {...shared}
            // Fields for e-mail addresses know no caret.
            type={type === 'email' || (type === 'password' && isShown) ? 'text' : type}
            inputMode={type === 'email' ? 'email' : undefined}
            {...(isLatin && !prefix && caretAtEnd())}
            className={cx(
              'h-11 min-w-0 flex-1 bg-transparent outline-none',
              prefix ? 'ps-0.5 pe-3' : 'px-3',
              // Until there is a letter, nobody knows to which side the text belongs.
              !isLatin && !/\p{L}/u.test(props.value) && 'page-side',
              isLatin && !prefix && 'rtl:text-right',
            )}
          />
        )}
        {type === 'password' && (
          <IconButton
            size="small"
            className="me-1"
            aria-label={text(isShown ? 'hidePassword' : 'showPassword')}
            onPress={() => setShown(!isShown)}
          >
            {isShown ? <EyeOffIcon fontSize="small" /> : <EyeIcon fontSize="small" />}
          </IconButton>
        )}
        {end && <span className="shrink-0 pe-3 text-typo-secondary">{end}</span>}
      </div>
    </FieldFrame>
  )
}
