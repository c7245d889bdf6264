import { useIntl } from 'react-intl'
import { isDesktop, toHost } from '../../../app/host'
import type { UiContent } from '../../../app/messages/content'
import { Spinner } from '../../kit/components/Spinner'
import { DocumentIcon, DownloadIcon } from '../../kit/icons'

/** A file by its name and size; a press fetches it. */
export function FileView({ content }: { content: Extract<UiContent, { content: 'document' }> }) {
  const intl = useIntl()
  const { fileUrl, fileName, fileSizeText, isUploading } = content
  const face = (
    <>
      <span className="relative flex size-11 shrink-0 items-center justify-center rounded-full bg-primary text-primary-contrastText [--icon-color:var(--color-primary-contrast-text)]">
        {isUploading ? <Spinner /> : fileUrl ? <DownloadIcon className="w-5" /> : <DocumentIcon />}
      </span>
      <span className="min-w-0">
        <bdi className="line-clamp-2 font-medium text-sm leading-5 [overflow-wrap:anywhere]">{fileName}</bdi>
        <span className="block text-(--quiet) text-xs leading-4">{fileSizeText}</span>
      </span>
    </>
  )
  const shape = 'flex max-w-full items-center gap-3 py-1 pe-2 text-start'
  if (!fileUrl) return <div className={shape}>{face}</div>
  return (
    <a
      href={fileUrl}
      download={fileName}
      target="_blank"
      rel="noopener noreferrer"
      title={intl.formatMessage({ id: 'message.download' })}
      onClick={(event) => {
        if (!isDesktop()) return
        event.preventDefault()
        const ending = content.fileExtension === null ? {} : { fileExtension: content.fileExtension }
        toHost('download url', { url: fileUrl, id: content.fileReference.fileId, hasCallback: false, saveAs: true, fileName, ...ending })
      }}
      className={shape}
    >
      {face}
    </a>
  )
}
