import { type RefObject, useLayoutEffect } from 'react'

const growsByItself = () => globalThis.CSS?.supports?.('field-sizing', 'content') ?? false

/** Lets a text area grow with its text where the browser doesn't do so by `field-sizing`. */
export function useGrowth(field: RefObject<HTMLElement | null>, text: string): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the height follows the text
  useLayoutEffect(() => {
    const element = field.current
    if (!(element instanceof HTMLTextAreaElement) || growsByItself()) return
    element.style.height = 'auto'
    element.style.height = `${element.scrollHeight}px`
  }, [field, text])
}
