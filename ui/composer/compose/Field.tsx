import { type ComponentPropsWithRef, useRef } from 'react'
import { cx } from '../../kit/components/cx'
import { useGrowth } from '../../kit/hooks/growth'
import { layoutOf } from '../../kit/text/direction'

/** A field that grows with its text, up to ten lines, and is written in the direction in which the message will be shown. */
export function Field({ value, className, ref, ...rest }: ComponentPropsWithRef<'textarea'> & { value: string }) {
  const own = useRef<HTMLTextAreaElement>(null)
  useGrowth(own, value)
  const layout = layoutOf(value)
  return (
    <textarea
      {...rest}
      ref={(element) => {
        own.current = element
        if (typeof ref === 'function') ref(element)
        else if (ref) ref.current = element
      }}
      rows={1}
      value={value}
      // An empty field follows the page, as its placeholder does.
      dir={value ? layout.dir : undefined}
      data-testid="compose-field"
      className={cx(
        'field-sizing-content max-h-[min(16.5rem,40dvh)] min-h-12 w-full min-w-20 flex-1 resize-none bg-transparent py-3 text-[0.9375rem] text-typo-primary leading-6 outline-none placeholder:truncate pointer-coarse:text-base placeholder:text-typo-secondary',
        // A number or an emoji waits for its words where they will begin.
        /\p{L}/u.test(value) ? layout.className : 'page-side',
        className,
      )}
    />
  )
}
