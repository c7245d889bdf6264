/*
 * Lets somebody choose a place on a map and type an address for it. Map and text field each write
 * to their own state, and submitting hands both to the caller's handleSelectLocation. The switch
 * on the map decides whether a place is passed at all.
 */
import { useState } from 'react'
import { MapView } from '../../elements/map/MapView'
import { type Place, placeFromText, placeToText } from '../../elements/map/place'
import { SwitchField } from '../../kit/components/fields/choices'
import { TextField } from '../../kit/components/fields/TextField'
import { ModalFrame } from '../../kit/components/ModalFrame'
import type { DialogProps } from '../../main/modals/dialog'

/**
 * Adds this dialog's entry to the shared Modals interface, from which
 * DialogProps<'locationPicker'> below takes its types. Declarations of the same interface merge,
 * so the other dialogs' entries stay.
 */
declare module '../../../app/modals' {
  interface Modals {
    locationPicker: {
      /** Gets the address, and the place where one is given. Closing the dialog is its business. */
      handleSelectLocation(address: string, point?: string): void
      /** Latitude and longitude, "35.68,51.38". */
      center?: string | null
      address?: string | null
    }
  }
}

export default function LocationPickerModal({
  isOpen,
  onClose,
  handleSelectLocation,
  center,
  address: given,
}: DialogProps<'locationPicker'>) {
  // Read once and kept, because hasChanges compares place with it by identity: text parsed anew on
  // each render would give another object, and an untouched dialog would count as changed.
  const [first] = useState(() => placeFromText(center))
  const [place, setPlace] = useState<Place | null>(first)
  const [address, setAddress] = useState(given ?? '')
  // Switching the map off only disables it. The place stays in the state and is there again when
  // the map is switched back on.
  const [hasMap, setHasMap] = useState(true)
  const submit = () => {
    // The caller can tell three cases apart: a text such as "35.68,51.38" for a chosen place, an
    // empty text when the map is on without one, and undefined when the map is off. onClose isn't
    // called here, as that is left to the handler.
    if (hasMap) handleSelectLocation(address, place ? placeToText(place) : '')
    else handleSelectLocation(address)
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={address !== (given ?? '') || place !== first}
      width="xs"
      fullScreenBelow="xs"
      hideCloseIcon
      titleFormattedMessageId="modals.locationPicker.modalTitle"
      onSubmit={submit}
      submitTextId="button.done"
      testId="location-picker"
    >
      <div className="relative mb-4">
        <MapView
          place={place}
          onChange={setPlace}
          onRemove={place !== null && (() => setPlace(null))}
          isAlone
          disabled={!hasMap}
          className="h-60 w-full rounded-xl"
        />
        <div className="absolute start-2 bottom-2 rounded-lg bg-background-backgroundPaper px-3 shadow-4">
          <SwitchField labelId="modals.meeting.map" value={hasMap} onChange={setHasMap} testId="location-has-map" />
        </div>
      </div>
      <TextField labelId="modals.meeting.address" value={address} onChange={setAddress} autoFocus testId="location-address" />
    </ModalFrame>
  )
}
