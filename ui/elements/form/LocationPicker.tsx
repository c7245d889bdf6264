import { FieldFrame, useField } from '../../kit/components/fields/field'
import { MapView } from '../map/MapView'
import { placeFromText, placeToText } from '../map/place'
import type { AnswerProps } from './FormField'

/** A place on the map: a press chooses it. */
export default function LocationPicker(props: AnswerProps) {
  const { frame } = useField(props)
  const place = typeof props.value === 'string' ? placeFromText(props.value) : null
  return (
    <FieldFrame {...frame}>
      <MapView
        place={place}
        onChange={(next) => props.onChange(placeToText(next))}
        onRemove={place !== null && (() => props.onChange(null))}
        disabled={props.disabled}
        className="h-72 w-full rounded-xl border border-dividerBorder"
      />
    </FieldFrame>
  )
}
