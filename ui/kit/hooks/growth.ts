import { type RefObject, useLayoutEffect } from 'react'

const growsByItself = () => globalThis.CSS?.supports?.('field-sizing', 'content') ?? false

/** Lets a text area grow with its text where the browser doesn't do so by `field-sizing`. */
export function useGrowth(field: RefObject<HTMLElement | null>, text: string): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the height follows the text
  useLayoutEffect(() => {
    const element = field.current
    const frame = element?.parentElement
    if (!frame || !(element instanceof HTMLTextAreaElement) || growsByItself()) return
    // Nothing around it moves while it is measured: the messages above would be scrolled away from their end.
    frame.style.height = `${frame.offsetHeight}px`
    element.style.height = '0'
    element.style.height = `${element.scrollHeight}px`
    frame.style.height = ''
  }, [field, text])
}
