/*
 * Draws one picture cell of a showcase row in two guises. For a visitor, an overlay button hands
 * the press to `run` from `useItemAction`; in editing, the same button opens the item's editor by
 * its ids. The kind from `getShowcaseItemKind` decides what lies on top: a play mark, a download
 * mark fed by `FileProgressStore`, or in editing a way into the linked page. Pending state comes
 * from the bridge and the item itself, and it blurs the picture, disables the button and shows a
 * spinner.
 */
import { useEffect } from 'react'
import { useIntl } from 'react-intl'
import { useIsPending } from '../../app/bridge/pending'
import { FileProgressStore } from '../../app/chat/transfers'
import { openModal } from '../../app/modals'
import { useSelected } from '../../app/state'
import { findSavedCopy } from '../../ui/conversation/media/downloads'
import { Ring } from '../../ui/conversation/media/Ring'
import { usePictureUrl } from '../../ui/elements/outline/EntryPicture'
import { cx } from '../../ui/kit/components/cx'
import { IconButton } from '../../ui/kit/components/IconButton'
import { Spinner } from '../../ui/kit/components/Spinner'
import { CloseIcon, DownloadIcon, EditIcon, EnterCircleIcon, FileIcon, ImageIcon, PlayIcon } from '../../ui/kit/icons'
import { getShowcaseItemKind, mediaOf, ratioOf, ShowcaseItemKind } from './rules'
import { pageOf, type RowItem, type Showcase, usePageAddress } from './showcase'
import { useItemAction } from './use-item-action'

/**
 * Kinds that get the play mark outside editing. Typed as plain numbers, so `includes` can be asked
 * about a kind that is not among these three.
 */
const PLAYED: readonly number[] = [ShowcaseItemKind.VIDEO, ShowcaseItemKind.AUDIO, ShowcaseItemKind.STREAM]

/** One picture of a row. A press does what its item asks for; while the page is edited it opens the editor. */
export function ShowcaseImageItem({
  showcase,
  item,
  cell,
  isEditing,
}: {
  showcase: Showcase
  item: RowItem
  /**
   * One cell of the row's layout. `ratioOf` turns it into the aspect ratio of the box, so the
   * height follows from the width and the place is kept while there is no picture.
   */
  cell: string
  isEditing: boolean
}) {
  const intl = useIntl()
  // Without an `image_id` the hook gets null. A falsy `url` brings the placeholder icon, and in
  // editing also the hint that a picture is needed, unless the item is idle.
  const url = usePictureUrl(item.image_id ? { fileId: item.image_id, accessHash: item.access_hash } : null)
  // `isIdle` means a press has nothing to do: outside editing the button is then left out
  // altogether, so the cell takes no focus. `isBusy` brings the spinner overlay but leaves the
  // picture sharp.
  const { run, isBusy, isIdle } = useItemAction(showcase, item)
  const pages = usePageAddress()
  const isUnderWay = useIsPending(item.rid)
  // An item counts as pending while something is under way for its `rid` or while it is still
  // marked new. The button is then disabled, so neither `run` nor `edit` can start from it.
  const isPending = isUnderWay || item.isNew
  const action = getShowcaseItemKind(item)
  const media = mediaOf(item)
  // Selects just this file's entry from the store, not the whole map. Without media it is
  // undefined, and the file mark falls back to the download icon.
  const transfer = useSelected(FileProgressStore, (all) => (media ? all[media.fileId] : undefined))
  // Looked up for the PAGE kind alone, so a defined `page` is enough to decide on the button that
  // enters it while editing.
  const page = action === ShowcaseItemKind.PAGE ? pageOf(showcase, item.rid) : undefined
  // Undefined for other kinds, which makes the effect below do nothing for them.
  const savedFile = action === ShowcaseItemKind.FILE ? media?.fileId : undefined
  // Keyed by the file id, so a new render with the same file does not start another lookup. The
  // result is not used here, and a failure is only logged because the cell works without it.
  useEffect(() => {
    if (savedFile) findSavedCopy(savedFile).catch((error) => console.warn('A saved copy could not be looked up', error))
  }, [savedFile])
  const edit = () => openModal('showcaseEditImageItem', { gid: showcase.group.id, itemId: item.rid })
  // Read out as the button's label outside editing, since the image has an empty `alt`. `||`
  // passes over empty strings too: with no page, no media and `text` '', the `url` is taken, and
  // the general title comes last.
  const name = page?.title || media?.name || item.text || item.url || intl.formatMessage({ id: 'showcase.title' })
  return (
    <div
      className="relative w-full overflow-hidden rounded-2xl bg-background-backgroundDark"
      style={{ aspectRatio: ratioOf(cell) }}
      data-testid={`showcaseImageItem-gridType-${cell}`}
    >
      {url ? (
        <img
          src={url}
          alt=""
          draggable={false}
          className={cx('size-full object-cover transition-opacity', isPending && 'opacity-50 blur-sm')}
        />
      ) : (
        <span className="flex size-full items-center justify-center">
          <ImageIcon color="secondary" className="w-8 opacity-60" />
          {isEditing && !isIdle && (
            <span className="absolute inset-x-2 bottom-1.5 text-center text-typo-secondary text-xs leading-4" dir="auto">
              {intl.formatMessage({ id: 'showcase.needsPicture' })}
            </span>
          )}
        </span>
      )}
      {(isEditing || !isIdle) && (
        <button
          type="button"
          aria-label={isEditing ? intl.formatMessage({ id: 'showcaseEditWrapper.editItem' }) : name}
          disabled={isPending}
          onClick={isEditing ? edit : run}
          data-testid={isEditing ? 'showcaseEditWrapper-button' : 'showcase-item'}
          className="absolute inset-0 cursor-pointer rounded-2xl outline-offset-[-3px] transition-colors hover:bg-black/10 focus-visible:outline-3 focus-visible:outline-primary disabled:cursor-default"
        />
      )}
      {!isEditing && PLAYED.includes(action) && (
        <Mark className="inset-0 m-auto size-12">
          <PlayIcon />
        </Mark>
      )}
      {!isEditing && action === ShowcaseItemKind.FILE && (
        <Mark className="end-2 bottom-2 size-10">
          {transfer?.downloadStatus === 'DOWNLOADING' ? (
            <>
              <Ring percentage={transfer.percentage} />
              <CloseIcon className="w-5" />
            </>
          ) : transfer?.downloadStatus === 'DOWNLOADED' ? (
            <FileIcon />
          ) : (
            <DownloadIcon />
          )}
        </Mark>
      )}
      {isEditing && !isPending && (
        <Mark className="start-2 top-2 size-8">
          <EditIcon className="w-4.5" />
        </Mark>
      )}
      {isEditing && page && (
        <IconButton
          size="small"
          aria-label={intl.formatMessage({ id: 'showcaseEditWrapper.editInternalShowcase' })}
          onPress={() => pages.open(page.rid)}
          className="absolute end-2 top-1.5 bg-black/55 [--icon-color:white] hover:bg-black/70"
          data-testid="showcaseEditWrapper-internalShowcaseNavButton"
        >
          <EnterCircleIcon fontSize="small" />
        </IconButton>
      )}
      {(isPending || isBusy) && (
        <span className="absolute inset-0 flex items-center justify-center bg-black/25 text-white" data-testid="showcaseImageItem-pending">
          <Spinner className="size-8" />
        </span>
      )}
    </div>
  )
}

/**
 * A round badge laid over the picture. It lets the pointer through, so a press on the icon still
 * lands on the button that fills the cell; without that the badge would be a dead spot.
 */
const Mark = ({ className, children }: { className: string; children: React.ReactNode }) => (
  <span
    className={cx(
      'pointer-events-none absolute flex items-center justify-center rounded-full bg-black/55 text-white [--icon-color:white]',
      className,
    )}
  >
    {children}
  </span>
)
