import 'maplibre-gl/dist/maplibre-gl.css'
import { Map as BaseMap, Marker, setWorkerUrl } from 'maplibre-gl'
import workerUrl from 'maplibre-gl/dist/maplibre-gl-worker.mjs?url'
import { useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useIntl } from 'react-intl'
import { cx } from '../../kit/components/cx'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { LocationPinIcon } from '../../kit/icons'
import { useKitTexts } from '../../kit/texts'
import { DEFAULT_ZOOM, defaultPlace, type Place, tileAddresses, tileSource } from './place'

setWorkerUrl(workerUrl)

/** A map with one mark on it. A press puts the mark elsewhere. */
export function MapView({
  place,
  onChange,
  zoom = DEFAULT_ZOOM,
  disabled,
  className,
}: {
  /** Without one the map shows the region of the language. */
  place: Place | null
  onChange?: (place: Place) => void
  zoom?: number
  disabled?: boolean
  className?: string
}) {
  const intl = useIntl()
  const text = useKitTexts()
  const frame = useRef<HTMLDivElement>(null)
  // The map moves this element about, so it isn't among those that the page draws.
  const [pin] = useState(() => document.createElement('div'))
  const drawn = useRef<{ map: BaseMap; marker: Marker }>(undefined)
  const latest = useRef({ onChange, disabled })
  latest.current = { onChange, disabled }
  const [hasFailed, setFailed] = useState(false)
  const [latitude, longitude] = place ?? defaultPlace()

  // biome-ignore lint/correctness/useExhaustiveDependencies: the map is made once and moved afterwards
  useEffect(() => {
    const center: [number, number] = [longitude, latitude]
    try {
      const map = new BaseMap({
        container: frame.current!,
        center,
        zoom,
        maxZoom: 19,
        attributionControl: false,
        dragRotate: false,
        pitchWithRotate: false,
        style: {
          version: 8,
          sources: { tiles: { type: 'raster', tiles: tileAddresses(), tileSize: 256, maxzoom: 19 } },
          layers: [{ id: 'tiles', type: 'raster', source: 'tiles' }],
        },
      })
      map.touchZoomRotate.disableRotation()
      map.on('click', ({ lngLat: { lat, lng } }) => {
        if (!latest.current.disabled) latest.current.onChange?.([lat, lng])
      })
      map.on('error', ({ error }) => console.warn('A piece of the map is missing', error))
      const marker = new Marker({ element: pin, anchor: 'bottom' }).setLngLat(center).addTo(map)
      drawn.current = { map, marker }
    } catch (error) {
      // Without 3D graphics there is no map; the rest of the form works.
      console.warn('The map can not be drawn', error)
      setFailed(true)
    }
    return () => drawn.current?.map.remove()
  }, [])

  useEffect(() => {
    const center: [number, number] = [longitude, latitude]
    drawn.current?.marker.setLngLat(center)
    drawn.current?.map.flyTo({ center, duration: 600 })
  }, [latitude, longitude])

  const source = tileSource()
  return (
    <div className={cx('relative overflow-hidden bg-background-backgroundLight', className)} dir="ltr" data-testid="map">
      <div
        ref={frame}
        role="application"
        aria-label={intl.formatMessage({ id: 'modals.meeting.map' })}
        // Its pictures come light only; turned over they suit the night, and keep their colours.
        className="size-full dark:[&_canvas]:[filter:invert(0.85)_hue-rotate(180deg)_contrast(0.9)]"
      />
      {createPortal(<LocationPinIcon className="pointer-events-none w-9 drop-shadow [--icon-color:#d32f2f]" />, pin)}
      {source && <span className="absolute end-0 bottom-0 bg-white/75 px-1.5 text-[10px] text-black leading-4">{source}</span>}
      {hasFailed && (
        <div className="absolute inset-0 bg-background-backgroundLight">
          <EmptyScreen text={text('failed')} />
        </div>
      )}
      {disabled && <div className="absolute inset-0 bg-black/45" />}
    </div>
  )
}
