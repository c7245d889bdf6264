/*
 * Shows the map element with a fixed centre, two labelled markers and a popup placed at that same
 * centre.
 */
import { MapView } from '../elements/map/MapView'

export default function MapPage() {
  return (
    <MapView
      place={[32.6539, 51.666]}
      zoom={15}
      markers={[
        { place: [32.6555, 51.6735], text: 'نقش جهان' },
        { place: [32.6518, 51.6612], text: 'سی‌وسه‌پل' },
      ]}
      popup={{ place: [32.6539, 51.666], text: 'چهارباغ' }}
      className="h-[500px] rounded-xl"
    />
  )
}
