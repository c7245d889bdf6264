import 'maplibre-gl/dist/maplibre-gl.css'
import { Map as BaseMap, Marker, Popup, setWorkerUrl } from 'maplibre-gl'
import workerUrl from 'maplibre-gl/dist/maplibre-gl-worker.mjs?url'
import { createContext, type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useIntl } from 'react-intl'
import { Button } from '../../kit/components/Button'
import { cx } from '../../kit/components/cx'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { CloseIcon, LocationPinIcon } from '../../kit/icons'
import { useKitTexts } from '../../kit/texts'
import { DEFAULT_ZOOM, defaultPlace, type Place, tileAddresses, tileSource } from './place'

setWorkerUrl(workerUrl)

const MapContext = createContext<BaseMap | null>(null)

/** The map around what is drawn inside a `MapView`: it can be moved, and tells its zoom and presses. */
export const useMap = (): { current: BaseMap | null } => ({ current: useContext(MapContext) })

export interface MapMark {
  place: Place
  /** Stands below the mark. */
  text?: string
}

/** A map with marks on it. It lets the page scroll: two fingers move it, and Ctrl with the wheel makes it larger. */
export function MapView({
  place,
  markers = place ? [{ place }] : [],
  popup,
  onChange,
  onRemove,
  isAlone = false,
  zoom = DEFAULT_ZOOM,
  disabled,
  className,
  children,
}: {
  /** The middle. Without one the map shows the region of the language. */
  place: Place | null
  /** One at the place, unless others are given. */
  markers?: readonly MapMark[]
  /** Says something about a place, until it is closed. */
  popup?: { place: Place; text: string }
  /** Hears where the map was pressed. By keyboard the arrows move it, and Enter takes its middle. */
  onChange?: (place: Place) => void
  /** Offers to take the place away again. */
  onRemove?: (() => void) | false
  /** Nothing around it scrolls: one finger moves it, and the wheel makes it larger. */
  isAlone?: boolean
  zoom?: number
  disabled?: boolean
  className?: string
  /** What works on the map by `useMap`. */
  children?: ReactNode
}) {
  const intl = useIntl()
  const text = useKitTexts()
  const frame = useRef<HTMLDivElement>(null)
  const latest = useRef({ onChange, disabled })
  latest.current = { onChange, disabled }
  const [map, setMap] = useState<BaseMap | null>(null)
  const [hasFailed, setFailed] = useState(false)
  const hasPlace = place !== null
  const [latitude, longitude] = place ?? defaultPlace()

  // biome-ignore lint/correctness/useExhaustiveDependencies: the map is made once and moved afterwards
  useEffect(() => {
    try {
      const made = new BaseMap({
        container: frame.current!,
        center: [longitude, latitude],
        zoom,
        maxZoom: 19,
        attributionControl: false,
        dragRotate: false,
        pitchWithRotate: false,
        cooperativeGestures: !isAlone,
        locale: {
          'Map.Title': intl.formatMessage({ id: 'modals.meeting.map' }),
          'CooperativeGesturesHandler.WindowsHelpText': text('mapWheel'),
          'CooperativeGesturesHandler.MacHelpText': text('mapWheelMac'),
          'CooperativeGesturesHandler.MobileHelpText': text('mapFingers'),
        },
        style: {
          version: 8,
          sources: { tiles: { type: 'raster', tiles: tileAddresses(), tileSize: 256, maxzoom: 19 } },
          layers: [{ id: 'tiles', type: 'raster', source: 'tiles' }],
        },
      })
      made.touchZoomRotate.disableRotation()
      // Screen readers then leave the arrow keys to it.
      made.getCanvas().role = 'application'
      const choose = ({ lat, lng }: { lat: number; lng: number }) => {
        if (!latest.current.disabled) latest.current.onChange?.([lat, lng])
      }
      made.on('click', ({ lngLat }) => choose(lngLat))
      made.getCanvas().addEventListener('keydown', (event) => {
        if (event.key !== 'Enter' || !latest.current.onChange) return
        event.preventDefault()
        choose(made.getCenter())
      })
      made.on('error', ({ error }) => console.warn('A piece of the map is missing', error))
      setMap(made)
      return () => {
        setMap(null)
        made.remove()
      }
    } catch (error) {
      // Without 3D graphics there is no map; the rest of the form works.
      console.warn('The map can not be drawn', error)
      setFailed(true)
      return undefined
    }
  }, [])

  useEffect(() => {
    // Without a place it stays where somebody has moved it.
    if (hasPlace) map?.flyTo({ center: [longitude, latitude], duration: 600 })
  }, [map, hasPlace, latitude, longitude])

  const source = tileSource()
  return (
    <div className={cx('relative overflow-hidden bg-background-backgroundLight', className)} dir="ltr" data-testid="map">
      <div
        ref={frame}
        // Its pictures come light only; turned over they suit the night, and keep their colours.
        className={cx(
          'peer size-full dark:[&_canvas]:[filter:invert(0.85)_hue-rotate(180deg)_contrast(0.9)]',
          '[&_.maplibregl-cooperative-gesture-screen>*]:[unicode-bidi:plaintext]',
          '[&_.maplibregl-popup-close-button]:m-0.5 [&_.maplibregl-popup-close-button]:size-5 [&_.maplibregl-popup-close-button]:rounded-full [&_.maplibregl-popup-close-button]:text-black',
        )}
      />
      {map && (
        <MapContext value={map}>
          {markers.map((mark) => (
            <Mark key={`${mark.place} ${mark.text}`} map={map} {...mark} />
          ))}
          {popup && <Notice key={`${popup.place} ${popup.text}`} map={map} {...popup} />}
          {children}
        </MapContext>
      )}
      {/* What Enter takes. */}
      {onChange && !disabled && (
        <span
          aria-hidden="true"
          className="pointer-events-none absolute inset-0 m-auto hidden size-6 rounded-full border-2 border-black bg-white/40 peer-has-[canvas:focus-visible]:block"
        />
      )}
      {onRemove && !disabled && (
        <Button
          variant="elevated"
          size="small"
          startIcon={<CloseIcon className="w-4" />}
          onPress={onRemove}
          className="absolute end-2 top-2"
          data-testid="map-remove"
        >
          {text('remove')}
        </Button>
      )}
      {source && <span className="absolute end-0 bottom-0 bg-white/75 px-1.5 text-[0.625rem] text-black leading-4">{source}</span>}
      {hasFailed && (
        <div className="absolute inset-0 bg-background-backgroundLight">
          <EmptyScreen text={text('failed')} />
        </div>
      )}
      {disabled && <div className="absolute inset-0 bg-black/45" />}
    </div>
  )
}

// The map moves these elements about, so they aren't among those that the page draws.

function Mark({ map, place: [latitude, longitude], text }: MapMark & { map: BaseMap }) {
  const [element] = useState(() => document.createElement('div'))
  useEffect(() => {
    const marker = new Marker({ element, anchor: 'bottom' }).setLngLat([longitude, latitude]).addTo(map)
    return () => void marker.remove()
  }, [map, element, latitude, longitude])
  return createPortal(
    <div className="pointer-events-none relative">
      <LocationPinIcon className="w-9 drop-shadow [--icon-color:#d32f2f]" />
      {text && (
        <bdi className="absolute top-full left-1/2 -translate-x-1/2 whitespace-nowrap font-medium text-base text-black [text-shadow:0_0_3px_white] dark:text-white dark:[text-shadow:0_0_3px_black]">
          {text}
        </bdi>
      )}
    </div>,
    element,
  )
}

function Notice({ map, place: [latitude, longitude], text }: { map: BaseMap; place: Place; text: string }) {
  const [element] = useState(() => document.createElement('div'))
  useEffect(() => {
    const popup = new Popup({ closeOnClick: false, focusAfterOpen: false })
      .setDOMContent(element)
      .setLngLat([longitude, latitude])
      .addTo(map)
    return () => void popup.remove()
  }, [map, element, latitude, longitude])
  return createPortal(
    <div dir="ltr" className="pe-5 font-medium text-black text-sm">
      <bdi>{text}</bdi>
    </div>,
    element,
  )
}
