/*
 * Shows a document as a row with a round sign, its name and its size, and lets one button do what
 * fits the state of the transfer. That state is kept in FileProgressStore under the file id, not
 * in the component, so rows showing the same file change together. An upload that belongs to a
 * message gets its own control instead.
 */
import { useEffect } from 'react'
import { useIntl } from 'react-intl'
import { FileProgressStore } from '../../../app/chat/transfers'
import type { UiContent } from '../../../app/messages/content'
import type { UiMessage } from '../../../app/messages/message'
import { useSelected } from '../../../app/state'
import { localizeDigits, percentText } from '../../../app/texts'
import { cx } from '../../kit/components/cx'
import { CloseIcon, DocumentIcon, DownloadIcon } from '../../kit/icons'
import { download, findSavedCopy, openFile, stopDownload } from './downloads'
import { Ring, UploadButton } from './Ring'

const DISC =
  'relative flex size-11 shrink-0 items-center justify-center rounded-full bg-primary text-primary-contrastText [--icon-color:var(--color-primary-contrast-text)]'

/** A file by its name and size: a press fetches it, stops that, or opens it once it is there. */
export function FileTransferControl({ content, message }: { content: Extract<UiContent, { content: 'document' }>; message?: UiMessage }) {
  const intl = useIntl()
  const { fileUrl, fileName, fileSizeText, fileExtension, isUploading } = content
  const { fileId } = content.fileReference
  const state = useSelected(FileProgressStore, (transfers) => transfers[fileId]?.downloadStatus)
  const percentage = useSelected(FileProgressStore, (transfers) => transfers[fileId]?.percentage ?? 0)
  // Runs again when the upload ends or the id changes. A failed lookup is only logged, and the row
  // stays usable.
  useEffect(() => {
    if (!isUploading && fileId) findSavedCopy(fileId).catch((error) => console.warn('A saved copy could not be looked up', error))
  }, [fileId, isUploading])

  // At 0 percent the size stands alone; from the first progress on, the percentage goes before it.
  const size = state === 'DOWNLOADING' && percentage > 0 ? `${percentText(percentage)} · ${fileSizeText}` : fileSizeText
  const name = (
    <span className="min-w-0">
      {/* Whole: what tells results, invoices and contracts apart stands at the end. */}
      <bdi className="block font-medium text-sm leading-5 [overflow-wrap:anywhere]">{fileName}</bdi>
      <span className="block text-(--quiet) text-xs leading-4">
        {localizeDigits(size)}
        {fileExtension && fileExtension.length <= 5 && (
          <>
            {' · '}
            <bdi lang="en" className="uppercase">
              {fileExtension}
            </bdi>
          </>
        )}
      </span>
    </span>
  )
  const shape = 'flex max-w-full items-center gap-3 py-1 pe-2 text-start'
  // The upload button needs the message's rid. Without a message the row falls through to the
  // ordinary button below, even during an upload.
  if (isUploading && message)
    return (
      <div className={shape}>
        <UploadButton rid={message.rid} className={DISC} />
        {name}
      </div>
    )
  const isLoading = state === 'DOWNLOADING'
  const isThere = state === 'DOWNLOADED'
  // Any state but the two named ones, also none at all, starts a download.
  const press = () => {
    if (isLoading) stopDownload(fileId)
    else if (isThere) openFile(content)
    else download(content)
  }
  // Without a fileUrl the button is disabled whatever the state, and shows the document icon
  // unless a download is running.
  return (
    <button
      type="button"
      data-testid="file"
      data-state={state}
      disabled={!fileUrl}
      title={intl.formatMessage({ id: isLoading ? 'message.stop' : 'message.download' })}
      onClick={press}
      className={cx(shape, 'enabled:cursor-pointer')}
    >
      <span className={DISC}>
        {isLoading && <Ring percentage={percentage} />}
        {isLoading ? <CloseIcon className="w-5" /> : isThere || !fileUrl ? <DocumentIcon /> : <DownloadIcon className="w-5" />}
      </span>
      {name}
    </button>
  )
}
