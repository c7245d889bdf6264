import { useEffect, useRef } from 'react'
import { tellDeleted } from '../../../app/refusals'
import { filledIn } from './answer-words'
import type { FieldValue, FormElement } from './element'

/** Whoever designs a form may take a field away while somebody fills it in. What was typed there is shown once more. */
export function useGoneFields(elements: readonly FormElement[], typed: Readonly<Record<string, FieldValue>>): void {
  const latest = useRef({ elements, typed })
  useEffect(() => {
    const before = latest.current
    latest.current = { elements, typed }
    const gone = before.elements.filter(({ tag }) => !elements.some((element) => element.tag === tag))
    tellDeleted(filledIn(gone, before.typed))
  }, [elements, typed])
}
