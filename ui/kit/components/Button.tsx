import { type CSSProperties, type ReactNode, type Ref, useEffect, useId, useRef } from 'react'
import { Button as BaseButton, type ButtonProps as BaseProps } from 'react-aria-components/Button'
import { capital } from '../../../app/texts'
import { useKitTexts } from '../texts'
import { cssColor, cssContrast, type KitColor } from './colors'
import { cx } from './cx'
import { useReadingAround } from './fields/reading'
import { Spinner } from './Spinner'

const LOOKS = {
  contained:
    'bg-(--tint) text-(--on-tint) [--icon-color:var(--on-tint)] hover:bg-[color-mix(in_oklab,var(--tint)_90%,black)] data-pressed:bg-[color-mix(in_oklab,var(--tint)_82%,black)]',
  // Under the pointer the text is darker, too: it would be too faint on the stronger background.
  tonal:
    'bg-[color-mix(in_oklab,var(--tint)_10%,transparent)] text-(--tint) [--icon-color:var(--tint)] hover:bg-[color-mix(in_oklab,var(--tint)_16%,transparent)] hover:text-[color-mix(in_oklab,var(--tint)_85%,var(--color-text-primary))] data-pressed:bg-[color-mix(in_oklab,var(--tint)_24%,transparent)]',
  elevated: 'bg-background-backgroundPaper text-(--tint) shadow-2 [--icon-color:var(--tint)] hover:shadow-4 data-pressed:shadow-1',
  outlined:
    'border border-[color-mix(in_oklab,var(--tint)_45%,transparent)] text-(--tint) [--icon-color:var(--tint)] hover:bg-[color-mix(in_oklab,var(--tint)_8%,transparent)] data-pressed:bg-[color-mix(in_oklab,var(--tint)_16%,transparent)]',
  text: 'text-(--tint) [--icon-color:var(--tint)] hover:bg-[color-mix(in_oklab,var(--tint)_8%,transparent)] data-pressed:bg-[color-mix(in_oklab,var(--tint)_16%,transparent)]',
} as const

const FILLED = { small: 'px-2.5 py-1', medium: 'px-4 py-1.5', large: 'px-5.5 py-2' }
const PADDING = {
  contained: FILLED,
  tonal: FILLED,
  elevated: FILLED,
  text: { small: 'px-1.5 py-1', medium: 'px-2 py-1.5', large: 'px-[0.6875rem] py-2' },
  outlined: { small: 'px-[0.5625rem] py-0.5', medium: 'px-[0.9375rem] py-[0.3125rem]', large: 'px-[1.3125rem] py-[0.4375rem]' },
} as const

const TEXT = { small: 'text-xs leading-5', medium: 'text-sm leading-6', large: 'text-base leading-7' } as const

export interface ButtonProps extends Omit<BaseProps, 'className' | 'style' | 'children'> {
  variant?: keyof typeof LOOKS
  size?: keyof typeof TEXT
  color?: KitColor
  /** Corner radius, any CSS length. */
  rounded?: string
  fullWidth?: boolean
  /** Cut a long text with an ellipsis instead of growing with it. */
  truncateText?: boolean
  disabled?: boolean
  /** Work is under way: the text makes room for a spinner, the width stays, presses are ignored. */
  isBusy?: boolean
  startIcon?: ReactNode
  className?: string
  style?: CSSProperties
  children?: ReactNode
  ref?: Ref<HTMLButtonElement>
}

/**
 * The library has screen readers say that a button is busy, and names it by its id. A button that goes meanwhile would leave something
 * without a name at the top of the page.
 */
function useForgotten(id: string, isBusy: boolean | undefined): void {
  const wasBusy = useRef(false)
  wasBusy.current ||= isBusy === true
  useEffect(
    () => () => {
      if (!wasBusy.current) return
      const forget = () => {
        for (const said of document.querySelectorAll(`[data-live-announcer] [aria-labelledby~="${id}"]`)) said.remove()
      }
      forget()
      // The first one is said a moment late.
      setTimeout(forget, 200)
    },
    [id],
  )
}

/** At once: after an Enter in a form the library waits with that, and the dialog around has the keyboard by then. */
const takeKeyboard = (button: HTMLButtonElement | null) => button?.focus({ preventScroll: true })

export function Button({
  variant = 'text',
  size = 'medium',
  color,
  rounded = '8px',
  fullWidth,
  truncateText,
  disabled,
  isBusy: isWorking,
  startIcon,
  className,
  style,
  children,
  autoFocus,
  ref,
  ...rest
}: ButtonProps) {
  const text = useKitTexts()
  const { isAwaited } = useReadingAround()
  // Pressed already, and waits for files that are being read.
  const isBusy = isWorking || (rest.type === 'submit' && isAwaited)
  const ownId = useId()
  const id = rest.id ?? ownId
  useForgotten(id, isBusy)
  const colors = { '--tint': cssColor(color) ?? 'var(--color-primary)', '--on-tint': cssContrast(color), borderRadius: rounded }
  return (
    <BaseButton
      ref={autoFocus ? takeKeyboard : ref}
      isDisabled={disabled}
      isPending={isBusy}
      {...rest}
      id={id}
      className={cx(
        'relative inline-flex select-none items-center justify-center gap-2 text-center font-medium transition-[background-color,box-shadow,opacity] duration-150 disabled:cursor-default disabled:opacity-45',
        LOOKS[variant],
        PADDING[variant][size],
        TEXT[size],
        fullWidth && 'w-full',
        truncateText ? 'min-w-0' : 'min-w-fit',
        className,
      )}
      style={{ ...colors, ...style } as CSSProperties}
    >
      <span className={cx('inline-flex min-w-0 items-center justify-center gap-2', isBusy && 'opacity-0')}>
        {startIcon}
        {/* Many texts are written small, to serve inside sentences too. */}
        {truncateText ? <span className="truncate">{capital(children)}</span> : capital(children)}
      </span>
      {isBusy && (
        <>
          <Spinner className="absolute size-4.5" />
          <span className="sr-only">{text('loading')}</span>
        </>
      )}
    </BaseButton>
  )
}
