import { MapView } from '../elements/map/MapView'

export default function MapPage() {
  return <MapView place={[32.6539, 51.666]} zoom={15} className="h-[500px] rounded-xl" />
}
