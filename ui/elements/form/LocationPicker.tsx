/*
 * Lets a place be chosen on a map or typed as numbers, with the parent's text as the only stored
 * answer. A press on the map is stored at once, while typed text stays a local draft until Enter
 * or until the field is left. Both ways end in `change`, which drops the draft and tells the
 * parent only of a real difference.
 */
import { useState } from 'react'
import { latinDigits } from '../../../app/texts'
import { box, FieldFrame, useField } from '../../kit/components/fields/field'
import { HALF } from '../../kit/components/fields/PartsField'
import { useKitTexts } from '../../kit/texts'
import { MapView } from '../map/MapView'
import { placeFromText, placeToText } from '../map/place'
import type { AnswerProps } from './FormField'

/**
 * Accepts the separators of Persian and Arabic keyboards: "35٫7، 51٫4" is read as "35.7, 51.4".
 */
const read = (typed: string) => placeFromText(latinDigits(typed).replaceAll('٫', '.').replaceAll('،', ','))

/** A place on the map: a press chooses it. Where there is no map, as without 3D graphics, its numbers can be typed. */
export default function LocationPicker(props: AnswerProps) {
  const text = useKitTexts()
  const value = typeof props.value === 'string' ? props.value : ''
  // Null while nobody is typing, and the input then shows the stored value. An empty string is a
  // draft too: the input was cleared but not yet left.
  const [typed, setTyped] = useState<string | null>(null)
  const [wasLeft, setLeft] = useState(false)
  const isWrong = typed !== null && wasLeft
  const { frame, control, isInvalid } = useField({ ...props, ...(isWrong && { error: text('placeUnclear'), showError: true }) })
  const place = placeFromText(value)
  const change = (next: string | null) => {
    setTyped(null)
    // An empty value counts as null here, so leaving an empty field unchanged doesn't report an
    // answer.
    if (next !== (value || null)) props.onChange(next)
  }
  const finish = () => {
    if (typed === null) return
    const meant = read(typed)
    // Blank text takes the answer away, as `meant` is then null. Text that can't be read stays in
    // the input and is marked wrong, and the stored answer isn't touched.
    if (meant || !typed.trim()) change(meant && placeToText(meant))
    else setLeft(true)
  }
  return (
    <FieldFrame {...frame}>
      <div className={box(isInvalid, 'mb-2')}>
        <input
          {...control}
          {...(typed !== null && { [HALF]: '' })}
          value={typed ?? value}
          onChange={({ target }) => {
            setTyped(target.value)
            // Typing again withdraws the complaint until the field is next left or Enter is
            // pressed.
            setLeft(false)
          }}
          onBlur={finish}
          onKeyDown={({ key }) => key === 'Enter' && finish()}
          placeholder={text('placeNumbers')}
          disabled={props.disabled}
          required={props.required}
          autoComplete="off"
          dir={(typed ?? value) ? 'ltr' : undefined}
          data-testid={props.testId}
          className="h-11 min-w-0 flex-1 bg-transparent px-3 outline-none rtl:text-right"
        />
      </div>
      <MapView
        place={place}
        onChange={(next) => change(placeToText(next))}
        onRemove={place !== null && (() => change(null))}
        disabled={props.disabled}
        className="h-72 w-full rounded-xl border border-dividerBorder"
      />
    </FieldFrame>
  )
}
