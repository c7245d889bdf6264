/*
 * Draws the inputs for a meeting's own fields and passes each change up through `set` or
 * `onChange`; no values are kept here. `MeetingForm` puts them together and picks the place or the
 * link by the meeting's type. `LengthField` splits one number of minutes into two inputs and joins
 * them again, and `NoteField` stops the form around it from being submitted while its text is too
 * long.
 */
import { Suspense, useId, useRef } from 'react'
import { useIntl } from 'react-intl'
import { webAddress } from '../../../app/host'
import { capital, localizeDigits } from '../../../app/texts'
import { RadioField } from '../../../ui/kit/components/fields/choices'
import { DateField } from '../../../ui/kit/components/fields/DateField'
import { useRefusing } from '../../../ui/kit/components/fields/field'
import { CountField } from '../../../ui/kit/components/fields/NumberField'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { Skeleton } from '../../../ui/kit/components/Skeleton'
import { lazyUnit } from '../../../ui/kit/lazy-unit'
import { DEFAULT_PLACE, type MeetingFields, type Place } from '../model'

/**
 * Fetched when the map is first drawn, with a skeleton in its place until then. The module exports
 * it by name, while a lazy unit is given a `default`, hence the wrapping.
 */
const MapView = lazyUnit(async () => ({ default: (await import('../../../ui/elements/map/MapView')).MapView }))

/**
 * Compared with `length`, which counts UTF-16 units, so an emoji takes two or more.
 */
const LONGEST_NOTE = 500

interface LengthProps {
  /** Minutes. */
  value: number
  /**
   * Gets the whole length, not just the part that was changed.
   */
  onChange: (minutes: number) => void
  disabled?: boolean
}

/** How long something takes, up to a minute less than a day. */
export function LengthField({ value, onChange, disabled = false }: LengthProps) {
  const intl = useIntl()
  const id = useId()
  // 135 minutes are shown as 2 and 15; changing the hours to 3 gives 3 * 60 + 15 = 195. The most
  // that fits is 23 * 60 + 59 = 1439.
  const hours = Math.floor(value / 60)
  const minutes = value % 60
  // One of the two inputs. A part of 0 is passed as null, so the placeholder shows instead of a
  // digit to be deleted first, and an emptied input counts as 0 again.
  const field = (unitId: string, part: number, most: number, change: (part: number) => void) => (
    <CountField
      value={part || null}
      onChange={(next) => change(next ?? 0)}
      most={most}
      unit={intl.formatMessage({ id: unitId })}
      placeholder="0"
      disabled={disabled}
      testId={unitId}
      className="flex-1"
    />
  )
  return (
    <div role="group" aria-labelledby={id}>
      <span id={id} className="mb-1.5 block font-medium text-sm text-typo-primary leading-5">
        {capital(intl.formatMessage({ id: 'modals.meeting.duration' }))}
      </span>
      <div className="flex gap-3">
        {field('modals.meeting.modal.hour', hours, 23, (next) => onChange(next * 60 + minutes))}
        {field('modals.meeting.modal.minute', minutes, 59, (next) => onChange(hours * 60 + next))}
      </div>
    </div>
  )
}

interface NoteProps {
  value: string
  onChange: (text: string) => void
  disabled?: boolean
  /** What stands there already, perhaps from another program: it may stay, however long it is. */
  stored: string | undefined
}

/** A text of limited length. What is too long can't be saved, but nothing that somebody pastes is cut off unseen. */
export function NoteField({ value, onChange, disabled = false, stored }: NoteProps) {
  const intl = useIntl()
  const field = useRef<HTMLInputElement & HTMLTextAreaElement>(null)
  // A stored note of 600 characters passes as long as it is untouched. Taking one character away
  // makes it a different text of 599, which is refused until it is down to 500.
  const isTooLong = value.length > LONGEST_NOTE && value !== stored
  // While this is true, submitting the form around the field doesn't reach the form's handler.
  useRefusing(field, isTooLong)
  // Used twice: as a hint above 400 characters, which is 500 * 0.8, and as the error, followed by
  // the present length.
  const limit = intl.formatMessage({ id: 'modals.formFieldAddOrUpdate.maxNumberOfCharacter' }, { max: localizeDigits(LONGEST_NOTE) })
  return (
    <TextField
      ref={field}
      labelId="modals.meetingAgenda.description"
      value={value}
      onChange={onChange}
      lines={3}
      // Worth knowing only near the end.
      hint={value.length > LONGEST_NOTE * 0.8 && limit}
      error={isTooLong ? `${limit} (${localizeDigits(value.length)})` : null}
      showError
      disabled={disabled}
      testId="description-field"
    />
  )
}

/** What a meeting is about, when and where. */
export function MeetingForm({
  fields,
  set,
  canMove,
  showError,
  storedNote,
}: {
  /**
   * Changing `type` swaps the inputs but clears nothing: a link stays in the fields while the
   * place is shown, and the other way round.
   */
  fields: MeetingFields
  /**
   * The type parameter ties the value to the name, so a field can't be given a value of another
   * field's type.
   */
  set: <Name extends keyof MeetingFields>(name: Name, value: MeetingFields[Name]) => void
  /** The date is for those who lead the meeting. */
  canMove: boolean
  /**
   * Holds back the errors of the title and the link until it is set. The note's error doesn't wait
   * for it.
   */
  showError: boolean
  /**
   * Without it any note above the limit is refused.
   */
  storedNote?: string
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  return (
    <>
      <TextField
        labelId="modals.meeting.title"
        value={fields.title}
        onChange={(title) => set('title', title)}
        autoFocus
        required
        error={fields.title.trim() === '' ? text('modals.meeting.meetingNameCantBeEmpty') : null}
        showError={showError}
        testId="meeting-title"
      />
      <DateField
        labelId="modals.meeting.date"
        value={fields.date}
        onChange={(date) => set('date', date)}
        hasTime
        disabled={!canMove}
        testId="meeting-date"
      />
      <LengthField value={fields.duration} onChange={(duration) => set('duration', duration)} />
      <RadioField<number>
        labelId="modals.meeting.meetingType"
        value={fields.type}
        onChange={(type) => set('type', type ?? 1)}
        options={[0, 1].map((id) => ({ id, label: capital(text(`modals.meeting.meetingTypes.${id}`)) }))}
        isRow
        testId="meeting-type"
      />
      {fields.type === 0 ? (
        <PlaceFields location={fields.location} place={fields.place} set={set} />
      ) : (
        <TextField
          labelId="modals.meeting.meetingLinkLabel"
          value={fields.link}
          onChange={(link) => set('link', link)}
          type="url"
          error={fields.link.trim() && !webAddress(fields.link) ? text('modals.info.invalidLink') : null}
          showError={showError}
          testId="meeting-link-field"
        />
      )}
      <NoteField value={fields.note} onChange={(note) => set('note', note)} stored={storedNote} />
    </>
  )
}

function PlaceFields({
  location,
  place,
  set,
}: {
  location: string
  /**
   * Null while no place is chosen. The map then has no mark and nothing to remove.
   */
  place: Place | null
  set: <Name extends 'location' | 'place'>(name: Name, value: MeetingFields[Name]) => void
}) {
  // The default only decides where the map opens, zoomed further out, and is not written to the
  // fields. Coordinates are strings in a `Place` but numbers for the map, so they are converted
  // here and back in `onChange`.
  const { latitude, longitude } = place ?? DEFAULT_PLACE
  return (
    <>
      <TextField labelId="modals.meeting.location" value={location} onChange={(next) => set('location', next)} testId="meeting-address" />
      <Suspense fallback={<Skeleton className="mb-6 h-60 shrink-0 rounded-xl" />}>
        <MapView
          place={[Number(latitude), Number(longitude)]}
          zoom={place ? 15 : 10}
          onChange={([north, east]) => set('place', { latitude: String(north), longitude: String(east) })}
          onRemove={place !== null && (() => set('place', null))}
          // Without a chosen place no mark stands on the map.
          {...(!place && { markers: [] })}
          className="mb-6 h-60 shrink-0 rounded-xl"
        />
      </Suspense>
    </>
  )
}
