/*
 * Draws the pictures, videos and files of a form: a grid of squares, a row for one sent file, and
 * the guide that explains the form. A source that is a File belongs to this device, and a picture
 * of that kind opens in the square's own PictureView; sent pictures go through openLarge into the
 * app's media viewer. The viewer and the download both take the file shape that remoteFile builds.
 * The guide reads its file from JSON and asks for its address by id and access hash, showing a
 * blurred preview until that arrives.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Api } from '../../../api'
import { openModal } from '../../../app/modals'
import { download } from '../../conversation/media/downloads'
import { PlayMark } from '../../conversation/media/Picture'
import { cx } from '../../kit/components/cx'
import { useFileUrl } from '../../kit/components/fields/FileField'
import { IconButton } from '../../kit/components/IconButton'
import { Spinner } from '../../kit/components/Spinner'
import { CloseIcon, DocumentIcon, ImageIcon } from '../../kit/icons'
import { useKitTexts } from '../../kit/texts'
import { PictureView } from '../avatar/PictureView'
import { isRecord, readJson } from './element'

/**
 * The id is the React key of a square, what onDelete gets and the file id in the viewer, so it has
 * to be unique within a grid.
 */
export interface MediaItem {
  id: string
  name: string
  type: 'photo' | 'video'
  /** A file of this device, or the address of a sent one; empty while that isn't known. */
  source: File | string
}

/** Pictures and videos in squares, four to a row. A press shows them large. */
export function FormMediaGrid({ items, onDelete }: { items: readonly MediaItem[]; onDelete?: (id: string) => void }) {
  if (items.length === 0) return null
  return (
    <ul className="grid grid-cols-4 gap-2">
      {items.map((item) => (
        <li key={item.id} className="relative aspect-square">
          <MediaSquare item={item} onOpen={() => openLarge(items, item)} />
          {onDelete && <RemoveButton name={item.name} onPress={() => onDelete(item.id)} />}
        </li>
      ))}
    </ul>
  )
}

/**
 * Lies beside the square's button and not inside it, so a press here doesn't also open the
 * picture. The name in the label tells the buttons of a grid apart for a screen reader.
 */
function RemoveButton({ name, onPress }: { name: string; onPress: () => void }) {
  const text = useKitTexts()
  return (
    <IconButton
      size="small"
      aria-label={`${text('remove')} ${name}`}
      tooltip={false}
      onPress={onPress}
      className="absolute end-1 top-1 size-7 bg-black/55 [--icon-color:#fff]"
    >
      <CloseIcon className="w-4" />
    </IconButton>
  )
}

function MediaSquare({ item: { source, name, type }, onOpen }: { item: MediaItem; onOpen: () => void }) {
  const url = useFileUrl(source)
  const [isOpen, setOpen] = useState(false)
  // Set once the browser fails to draw the picture; the name then takes its place. Nothing resets
  // it while the square stays mounted.
  const [isUnknown, setUnknown] = useState(false)
  const shape = 'flex size-full items-center justify-center overflow-hidden rounded-lg bg-background-backgroundDark'
  if (!url)
    return (
      <span className={shape} title={name}>
        <ImageIcon color="secondary" />
      </span>
    )
  if (type === 'video')
    return (
      <button type="button" aria-label={name} onClick={onOpen} className={cx(shape, 'relative bg-black')}>
        {/* A player has no room here. */}
        <video src={url} preload="metadata" muted playsInline className="size-full object-cover" />
        <PlayMark />
      </button>
    )
  // openLarge keeps only sources that are addresses, so a picture of this device would not be
  // found there.
  const isHere = source instanceof File
  return (
    <>
      <button type="button" aria-label={name} onClick={() => (isHere ? setOpen(true) : onOpen())} className={cx(shape, 'cursor-zoom-in')}>
        {isUnknown ? (
          // Not every browser draws every kind of picture.
          <bdi className="line-clamp-3 p-1 text-typo-secondary text-xs [overflow-wrap:anywhere]">{name}</bdi>
        ) : (
          <img src={url} alt="" onError={() => setUnknown(true)} className="size-full object-cover" />
        )}
      </button>
      {isHere && <PictureView src={url} name={name} isOpen={isOpen} onClose={() => setOpen(false)} />}
    </>
  )
}

/**
 * The extension is what follows the last dot: "a.tar.gz" gives "gz", "readme" gives null. The size
 * is 0 here, whatever the file holds.
 */
const remoteFile = (id: string, name: string, url: string, accessHash = '') => ({
  fileReference: { fileId: id, accessHash, fileName: name, fileSize: 0 },
  fileUrl: url,
  fileName: name,
  fileExtension: /\.([^.]+)$/.exec(name)?.[1] ?? null,
})

/** Shows what was sent over the whole window: the pictures of a grid one after the other, a video by itself. */
function openLarge(items: readonly MediaItem[], first: MediaItem): void {
  // Pictures whose address is still empty are left out. With the photos "u1", "" and "u2" and a
  // press on the last, two are shown and the viewer begins at 1. The position is found by
  // identity, so the pressed item must be an object of this same list.
  const shown =
    first.type === 'video' ? [first] : items.filter(({ type, source }) => type === 'photo' && source && typeof source === 'string')
  const nothing = { w: 0, h: 0, preview: '', previewW: 0, previewH: 0, fileSizeText: '', isUploading: false, caption: null }
  openModal('mediaViewer', {
    items: shown.map(({ id, name, type, source }) => {
      const file = { ...nothing, ...remoteFile(id, name, String(source)) }
      return { media: type === 'video' ? { content: type, duration: 0, ...file } : { content: type, ...file } }
    }),
    at: shown.indexOf(first),
    peer: null,
  })
}

/** A sent file by its name and size; a press fetches it. */
export function FormFileContent({
  name,
  size,
  url,
  extension,
  id,
  accessHash,
}: {
  name: string
  size: string
  url: string
  extension: string | null
  id: string
  accessHash: string | undefined
}) {
  const face = (
    <>
      <DocumentIcon color="primary" className="w-5.5 shrink-0" />
      <bdi className="min-w-0 truncate">{name}</bdi>
      <span className="shrink-0 text-typo-secondary text-xs">{size}</span>
    </>
  )
  const shape = 'flex min-h-10 max-w-full items-center gap-2.5 rounded-lg px-2 text-sm text-typo-primary'
  if (!url) return <span className={shape}>{face}</span>
  // The extension handed in replaces the one that remoteFile reads from the name.
  return (
    <button
      type="button"
      onClick={() => download({ ...remoteFile(id, name, url, accessHash), fileExtension: extension }, true)}
      className={cx(shape, 'text-start hover:bg-background-backgroundLight')}
    >
      {face}
    </button>
  )
}

/** The address of a stored file that no message carries. */
export function useStoredFileUrl(id: unknown, accessHash: unknown): string | null {
  const { data } = useQuery({
    queryKey: ['stored-file', String(id), String(accessHash)],
    // React Query takes undefined for a failure, so a missing address becomes null.
    queryFn: async () => (await Api.getFileUrl(String(id), String(accessHash))) ?? null,
    enabled: Boolean(id && accessHash),
  })
  // Null while it loads, when it failed, and when id or hash is missing and nothing is asked.
  return data ?? null
}

/** A picture or video that explains the form. Its small preview holds the place until it is there. */
export function Guide({ content, isVideo }: { content: string | undefined; isVideo: boolean }) {
  const read = readJson(content, null)
  const record = isRecord(read) ? read : {}
  // Has to run before the return below, as hooks need the same order at each render; without an id
  // the query stays off.
  const url = useStoredFileUrl(record.id, record.accessHash)
  const [isOpen, setOpen] = useState(false)
  // A missing, unreadable or zero size falls back to 320 by 180, which also keeps the division
  // below from meeting a zero height.
  const width = Number(record.width) || 320
  const height = Number(record.height) || 180
  if (!record.id) return null
  // Holds the place before anything loads and keeps the height within 360 pixels: 1920 by 1080
  // becomes 640 wide, while 320 by 180 stays 320. A narrower parent shrinks it in proportion.
  const box = { aspectRatio: `${width} / ${height}`, width: `min(100%, ${Math.round(Math.min(width, (360 * width) / height))}px)` }
  const shape = 'relative block overflow-hidden rounded-xl bg-background-backgroundDark'
  const name = String(record.fileName ?? '')
  if (isVideo && url)
    return (
      // biome-ignore lint/a11y/useMediaCaption: what people send each other has none
      <video src={url} controls preload="metadata" className={cx(shape, 'bg-black')} style={box} />
    )
  const preview = typeof record.fastThumb === 'string' && record.fastThumb !== '' && `data:image/jpeg;base64,${record.fastThumb}`
  // Videos wait here too, as the branch above needs an address.
  if (!url)
    return (
      <span className={shape} style={box}>
        {preview && <img src={preview} alt="" className="size-full scale-110 object-cover blur-md" />}
        <Spinner className="absolute inset-0 m-auto size-7" />
      </span>
    )
  return (
    <>
      <button type="button" aria-label={name} onClick={() => setOpen(true)} className={cx(shape, 'cursor-zoom-in')} style={box}>
        <img src={url} alt="" className="size-full object-cover" />
      </button>
      <PictureView src={url} name={name} isOpen={isOpen} onClose={() => setOpen(false)} />
    </>
  )
}
