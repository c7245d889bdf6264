import type { ReactNode } from 'react'
import { Tooltip as BaseTooltip, TooltipTrigger } from 'react-aria-components/Tooltip'

/** A short text that names the one focusable child while the pointer rests on it or the keyboard is there. */
export function Tooltip({ text, children, delay = 600 }: { text: ReactNode; children: ReactNode; delay?: number }) {
  return (
    <TooltipTrigger delay={delay} closeDelay={80}>
      {children}
      <BaseTooltip
        offset={6}
        className="pointer-events-none max-w-64 animate-[fade-in_120ms] rounded-md bg-[#24333f] px-2 py-1 text-white text-xs leading-5 shadow-4"
      >
        {text}
      </BaseTooltip>
    </TooltipTrigger>
  )
}
