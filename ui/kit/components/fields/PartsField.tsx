import { getLocalTimeZone, Time, today } from '@internationalized/date'
import { type KeyboardEvent, type ReactNode, type Ref, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { isRtl } from '../../../../app/texts'
import { useUnsaved } from '../../hooks/layers'
import { noteRewritten } from '../../page/undo'
import { useKitTexts } from '../../texts'
import { cx } from '../cx'
import { box, FieldFrame, type FieldProps, unmark, useComposition, useField } from './field'
import {
  dayOf,
  type Format,
  finishedParts,
  formatOf,
  isPart,
  isThere,
  missing,
  NOTHING,
  type Part,
  type Parts,
  partsOf,
  partsOfDay,
  partsOfTime,
  type Typing,
  typeOn,
  type View,
  viewOf,
  write,
} from './typed-date'

/** Stands on a field while it holds half a date or time: that is lost with the field. */
export const HALF = 'data-half'

interface PartsFieldProps extends FieldProps<Parts | null> {
  kind: 'day' | 'moment' | 'time'
  canBeEmpty: boolean
  /** For a day that was given without a time. */
  time?: Parts
  /** What stands behind the text. */
  end: (isEmpty: boolean, clear: () => void) => ReactNode
  boxRef?: Ref<HTMLDivElement>
}

/**
 * A date or time as one line of text. A press chooses one of its parts, and the digits go on from there. What is typed stands as it is
 * until the field is left; half a date is none, and no form is sent with it.
 */
export function PartsField({ kind, canBeEmpty, time, end, boxRef, ...props }: PartsFieldProps) {
  const { value, onChange } = props
  const text = useKitTexts()
  const format = formatOf(kind)
  const standing = value ? write(value, format).text : ''
  const [kept, setKept] = useState<(Typing & { leftAt?: string }) | null>(null)
  // Left half-written it stands there until another value comes.
  const typing = kept?.leftAt === undefined || kept.leftAt === standing ? kept : null
  const view: View = typing ? viewOf(typing, format) : { text: standing }
  const isHalf = typing?.leftAt !== undefined
  const meant = typing ? meaningOf(typing, format, time) : value
  useUnsaved((meant ? write(meant, format).text : view.text) !== standing)

  const field = useField({ ...props, value: view.text, ...(isHalf && { error: problemOf(typing!, format, text), showError: true }) })
  const input = useRef<HTMLInputElement>(null)
  const isMoving = useRef(false)
  const caret = useRef(0)
  useLayoutEffect(() => {
    const element = input.current
    if (!isMoving.current || !element || element !== document.activeElement) return
    isMoving.current = false
    const [start, end] = view.place ?? [caret.current, caret.current]
    element.setSelectionRange(view.place && !view.isSelected ? end : start, end)
    noteRewritten(element)
  })

  const go = ({ before, from, typed }: Typing) => {
    isMoving.current = true
    setKept({ before, from, typed })
  }
  const choose = (part: Part) => {
    const before = typing?.typed ? partsOf(typing, format) : (typing?.before ?? value)
    if (before) go({ before, from: part, typed: '' })
  }
  const change = (next: Typing) => {
    go(next)
    const parts = finishedParts(next, format)
    if (parts) onChange(normal(parts))
    else if (canBeEmpty && next.typed === '' && Object.keys(next.before).length === 0 && value) onChange(null)
  }
  const { composed, events } = useComposition((element, isComposing) => {
    if (isComposing || element.value === view.text) return
    const next = typeOn(typing ?? NOTHING, view, element.value)
    // What no longer fits among the other parts stands there alone. Elsewhere in the text than at the chosen part, typing goes on.
    caret.current = (view.place && next.from ? null : element.selectionStart) ?? element.value.length
    change(next)
  })

  /** Takes what stands there as it is; false for half a date. */
  const finish = (): boolean => {
    if (!typing || isHalf) return !isHalf
    const isEmpty = view.text === '' && (canBeEmpty || !value)
    if (!meant && !isEmpty) {
      setKept({ ...typing, leftAt: standing })
      return false
    }
    setKept(null)
    if ((meant ? write(meant, format).text : '') !== standing) onChange(meant)
    return true
  }
  const clear = () => {
    setKept(null)
    onChange(null)
  }
  const latest = useRef({ finish, leave: field.leave })
  latest.current = { finish, leave: field.leave }
  useEffect(() => {
    const form = input.current?.form
    if (!form) return
    const onSubmit = (event: Event) => {
      if (flushSync(() => latest.current.finish())) return
      event.preventDefault()
      event.stopImmediatePropagation()
      input.current?.focus()
    }
    form.addEventListener('submit', onSubmit)
    return () => form.removeEventListener('submit', onSubmit)
  }, [])

  const isPressed = useRef(false)
  const chooseAt = (caret: number) => {
    if (view.text === '' || (typing?.typed && !view.place)) return
    // Beside the text nobody means one of its parts, and most often it is the day that changes.
    if (caret === (isRtl() ? 0 : view.text.length)) return choose(kind === 'time' ? 'hour' : 'day')
    const { places } = write(typing ? (partsOf(typing, format) ?? {}) : value!, format)
    const away = ([, [start, end]]: [Part, [number, number]]) => Math.max(start - caret, caret - end)
    choose([...places].reduce((best, one) => (away(one) < away(best) ? one : best))[0])
  }
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    const { part, place } = view
    if (event.ctrlKey || event.metaKey || event.altKey || event.nativeEvent.isComposing) return
    if (event.key === 'Enter') return void finish()
    // Who goes from part to part with the tabulator gets to the next one while one is missing.
    const half = typing && !isHalf && !meant && partsOf(typing, format)
    if (event.key === 'Tab' && !event.shiftKey && half && /\d$/.test(typing.typed)) {
      event.preventDefault()
      caret.current = view.text.length + 1
      const isTime = kind === 'time' || half.hour
      return change({ ...typing, typed: typing.typed + (isTime ? ':' : '/') })
    }
    if (!typing || !part || !place) return
    const row = [...write({}, format).places.keys()]
    if (event.key === 'ArrowLeft' || event.key === 'ArrowRight') {
      event.preventDefault()
      const next = row[row.indexOf(part) + (event.key === 'ArrowLeft' ? -1 : 1)]
      if (next) choose(next)
    } else if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
      event.preventDefault()
      if (!meant) return
      const next = step(meant, part, event.key === 'ArrowUp' ? 1 : -1)
      go({ before: next, from: part, typed: '' })
      onChange(next)
    }
  }

  return (
    <FieldFrame {...field.frame}>
      <div ref={boxRef} className={box(field.isInvalid, 'pe-1')}>
        <input
          {...field.control}
          {...(typing && !meant && view.text !== '' && { [HALF]: '' })}
          ref={input}
          dir="ltr"
          inputMode="numeric"
          autoComplete="off"
          value={composed ?? view.text}
          {...events}
          onKeyDown={onKeyDown}
          onPointerDown={() => {
            isPressed.current = true
          }}
          onMouseDown={unmark}
          onFocus={() => {
            if (!isPressed.current && !typing && value) choose(format.order[0]!)
          }}
          onClick={({ currentTarget }) => {
            isPressed.current = false
            const { selectionStart, selectionEnd } = currentTarget
            if (selectionStart !== null && selectionStart === selectionEnd) chooseAt(selectionStart)
          }}
          onBlur={() => {
            isPressed.current = false
            field.leave()
            finish()
          }}
          placeholder={props.placeholder ?? placeholderOf(format, text)}
          disabled={props.disabled}
          // biome-ignore lint/a11y/noAutofocus: asked for by the form, for its first field
          autoFocus={props.autoFocus}
          required={props.required}
          data-testid={props.testId}
          className={cx(
            // No gap before the button: on a phone two of these stand beside each other, and the names of their parts just fit.
            'h-11 min-w-0 flex-1 bg-transparent pl-3 tabular-nums outline-none placeholder:text-typo-hint placeholder:tracking-tight rtl:pr-3 rtl:pl-0 rtl:text-right',
            // Arabic digits would otherwise change places around the signs.
            view.text && '[unicode-bidi:bidi-override]',
          )}
        />
        {end(view.text === '', clear)}
      </div>
    </FieldFrame>
  )
}

/** As the page writes it, in its own calendar. */
const normal = (parts: Parts): Parts => ({
  ...(parts.year && partsOfDay(dayOf(parts))),
  ...(parts.hour && partsOfTime(Number(parts.hour), Number(parts.minute))),
})

/** The whole date or time that was typed; null for half a one. */
function meaningOf(typing: Typing, format: Format, time: Parts | undefined): Parts | null {
  const parts = partsOf(typing, format)
  if (!parts) return null
  const all = parts.hour || parts.minute ? parts : { ...parts, ...time }
  return missing(all, format.order).length === 0 && isThere(all) ? normal(all) : null
}

/** The part one up or down, from its last value on to its first. */
function step(parts: Parts, part: Part, by: number): Parts {
  if (part !== 'hour' && part !== 'minute') return { ...parts, ...partsOfDay(dayOf(parts).cycle(part, by)) }
  const { hour, minute } = new Time(Number(parts.hour), Number(parts.minute)).cycle(part, by)
  return { ...parts, ...partsOfTime(hour, minute) }
}

type Texts = ReturnType<typeof useKitTexts>

function problemOf(typing: Typing, format: Format, text: Texts): string {
  const parts = partsOf(typing, format)
  const sample = { ...partsOfDay(today(getLocalTimeZone())), ...partsOfTime(8, 30) }
  if (!parts) return `${text('writeLike')}: \u2066${write(sample, format).text}\u2069`
  const left = missing(parts, format.order)
  return left.length > 0 ? `${text('missing')}: ${left.map(text).join(text('and'))}` : text('noSuchDay')
}

/** The names of the parts in their places; the marks keep Persian words from changing them. */
const placeholderOf = ({ shown }: Format, text: Texts): string =>
  shown.map((piece) => (isPart(piece) ? (piece === 'hour' || piece === 'minute' ? '––' : text(piece)) : `\u200e${piece}\u200e`)).join('')
