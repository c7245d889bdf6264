/*
 * Turns an entry's stored picture into a URL through a cached query and draws it in a fixed-size
 * frame, with an icon in its place for as long as there is no URL.
 */
import { useQuery } from '@tanstack/react-query'
import { Api } from '../../../api'
import { cx } from '../../kit/components/cx'
import { Icon } from '../../kit/icons/Icon'
import type { Entry, StoredPicture } from './entries'

/**
 * Null covers no picture, a lookup still running or failed, and an empty URL, so callers need one
 * check. The hash is in the key, so a changed hash is looked up anew.
 */
export const usePictureUrl = (picture: StoredPicture | null): string | null =>
  useQuery({
    queryKey: ['entryPicture', picture?.fileId, picture?.accessHash],
    // The assertions hold because `enabled` keeps the query from running without a picture.
    queryFn: () => Api.getFileUrl(picture!.fileId, picture!.accessHash),
    enabled: picture !== null,
  }).data || null

const ICONS: Readonly<Record<string, string>> = { section: 'Section', lesson: 'Lesson', exam: 'Checkbox', subject: 'ChatBubbles' }

/** The picture of an entry, or the icon of its kind. Sections have corners, all else is round. */
export function EntryPicture({ entry: { kind, picture }, className }: { entry: Pick<Entry, 'kind' | 'picture'>; className?: string }) {
  const url = usePictureUrl(picture)
  return (
    <span
      className={cx(
        'flex size-12 shrink-0 items-center justify-center overflow-hidden bg-[color-mix(in_oklab,var(--color-primary)_12%,transparent)] [--icon-color:var(--color-primary)]',
        kind === 'section' ? 'rounded-[22%]' : 'rounded-full',
        className,
      )}
    >
      {url ? <img src={url} alt="" className="size-full object-cover" /> : <Icon name={ICONS[kind] ?? 'Document'} className="w-1/2" />}
    </span>
  )
}
