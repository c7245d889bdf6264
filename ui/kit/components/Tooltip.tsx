import { type ReactNode, useEffect, useState } from 'react'
import { Tooltip as BaseTooltip, TooltipTrigger } from 'react-aria-components/Tooltip'
import { flushSync } from 'react-dom'
import { cx } from './cx'

/** A short text that names the one focusable child while the pointer rests on it or the keyboard is there. */
export function Tooltip({
  text,
  children,
  delay = 600,
  canPress,
}: {
  text: ReactNode
  children: ReactNode
  delay?: number
  /** There are buttons in the text. */
  canPress?: boolean
}) {
  const [isOpen, setOpen] = useState(false)
  useEffect(() => {
    if (!isOpen) return
    // An open text would keep Escape to itself, and the dialog around it would need a second one.
    const press = ({ key }: KeyboardEvent) => key === 'Escape' && flushSync(() => setOpen(false))
    window.addEventListener('keydown', press, true)
    return () => window.removeEventListener('keydown', press, true)
  }, [isOpen])
  return (
    <TooltipTrigger delay={delay} closeDelay={80} isOpen={isOpen} onOpenChange={setOpen}>
      {children}
      <BaseTooltip
        offset={6}
        className={cx(
          'max-w-64 animate-[fade-in_120ms] rounded-md bg-[#24333f] px-2 py-1 text-white text-xs leading-5 shadow-4',
          !canPress && 'pointer-events-none',
        )}
      >
        {text}
      </BaseTooltip>
    </TooltipTrigger>
  )
}
