import { type Place, tileAddresses, tileSource } from '../../../elements/map/place'
import { LocationPinIcon } from '../../../kit/icons'

const ZOOM = 15
const TILE = 256
/** Drawn on both sides of the middle, wide enough for the largest card. */
const AROUND = [-1, 0, 1] as const

/** Where a place lies on the flat map of the whole world, counted in tiles. */
function tileOf([latitude, longitude]: Place): { x: number; y: number } {
  const size = 2 ** ZOOM
  // The flat map ends before the poles.
  const angle = (Math.min(85, Math.max(-85, latitude)) * Math.PI) / 180
  return { x: ((longitude + 180) / 360) * size, y: ((1 - Math.asinh(Math.tan(angle)) / Math.PI) / 2) * size }
}

/** The surroundings of a place, as a still picture. Without a network only the pin shows. */
export function MapPicture({ place }: { place: Place }) {
  const { x, y } = tileOf(place)
  const addresses = tileAddresses()
  const source = tileSource()
  return (
    <span dir="ltr" className="relative block h-32 overflow-hidden bg-[#dfe7dc] dark:bg-[#2c3b38]">
      {AROUND.flatMap((down) =>
        AROUND.map((across) => {
          const [column, row] = [Math.floor(x) + across, Math.floor(y) + down]
          return (
            <img
              key={`${column} ${row}`}
              src={addresses[Math.abs(column + row) % addresses.length]!.replace('{z}', String(ZOOM))
                .replace('{x}', String(column))
                .replace('{y}', String(row))}
              alt=""
              width={TILE}
              height={TILE}
              loading="lazy"
              draggable={false}
              onError={(event) => {
                event.currentTarget.hidden = true
              }}
              className="absolute max-w-none"
              style={{ left: `calc(50% + ${Math.round((column - x) * TILE)}px)`, top: `calc(50% + ${Math.round((row - y) * TILE)}px)` }}
            />
          )
        }),
      )}
      <LocationPinIcon color="error" className="absolute start-1/2 top-1/2 w-9 -translate-x-1/2 -translate-y-full drop-shadow-md" />
      {source && <span className="absolute end-0 bottom-0 bg-white/80 px-1 text-[0.625rem] text-black leading-4">{source}</span>}
    </span>
  )
}
