import { type RefObject, useEffect, useRef } from 'react'

/** The field to type in, now and again after it was disabled: a disabled field loses the keyboard. */
export function useFocusWhen(isEnabled: boolean): RefObject<HTMLInputElement | null> {
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (isEnabled) field.current?.focus()
  }, [isEnabled])
  return field
}
