/*
 * Generates a file when the dialog opens and then offers it for download. The row shows a spinner
 * while the work runs, then the size and a button, or an error icon if it failed. A failure also
 * opens a warning on top. The finished file is kept in state, so pressing the button again offers
 * the same content without making it anew.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { offerFile } from '../../../app/host'
import { openModal } from '../../../app/modals'
import { formatFileSize } from '../../../app/texts'
import { IconButton } from '../../kit/components/IconButton'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { Spinner } from '../../kit/components/Spinner'
import { useRequest } from '../../kit/hooks/request'
import { DownloadIcon, ErrorIcon } from '../../kit/icons'
import type { DialogProps } from '../../main/modals/dialog'

declare module '../../../app/modals' {
  interface Modals {
    /**
     * The caller brings the work along as a function, which is called by this dialog and not
     * before. The name serves both as the label and as the name of the offered file.
     */
    fileDownload: { file: { name: string; typeIconRenderer(): ReactNode; generateFile(): Promise<Blob> } }
  }
}

/** Makes a file, which may take its time, and offers it as often as one likes. */
export default function FileDownloadModal({
  isOpen,
  onClose,
  file: { name, typeIconRenderer, generateFile },
}: DialogProps<'fileDownload'>) {
  const intl = useIntl()
  // Null until the file is made. An empty file is still a Blob and gets its button.
  const [content, setContent] = useState<Blob | null>(null)
  // Content is set only on success, so a failure leaves it null and lets the error decide what is
  // drawn.
  const { error, run } = useRequest(`${name} could not be made`, async () => setContent(await generateFile()))
  // biome-ignore lint/correctness/useExhaustiveDependencies: once with every opening
  useEffect(() => void run(), [])
  // A string and not an element, so it stays equal between renders and doesn't set off the effect
  // below again.
  const failure = intl.formatMessage({ id: 'modals.fileDownload.errors.default' })
  // Opening a dialog is a side effect and has no place in rendering. The effect runs when the
  // error changes, so one failure brings one warning however often the row is redrawn.
  useEffect(() => {
    if (error) openModal('warning', { warningText: failure, icon: 'Error', iconColor: 'var(--color-error)' })
  }, [error, failure])
  // Content is looked at first, then the error, and the spinner is what remains. The row runs left
  // to right in every language, while bdi keeps the direction of the name to itself.
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      titleFormattedMessageId="modals.fileDownload.modalTitle"
      testId="file-download"
    >
      <div dir="ltr" className="flex items-center gap-3 rounded-xl border border-dividerBorder p-3">
        <span className="flex size-12 shrink-0 items-center justify-center rounded-lg bg-background-backgroundLight [--icon-color:var(--color-primary)]">
          {typeIconRenderer()}
        </span>
        <span className="min-w-0 flex-1">
          <bdi className="block truncate text-sm text-typo-primary leading-6">{name}</bdi>
          {content && (
            <span className="block text-typo-secondary text-xs leading-5">
              <bdi>{formatFileSize(content.size)}</bdi>
            </span>
          )}
        </span>
        {content ? (
          <IconButton
            color="primary"
            autoFocus
            aria-label={intl.formatMessage({ id: 'button.download' })}
            onPress={() => offerFile(name, content)}
            data-testid="file-download-button"
          >
            <DownloadIcon />
          </IconButton>
        ) : error ? (
          <ErrorIcon color="error" className="w-6" data-testid="file-generation-error" />
        ) : (
          <Spinner className="size-6 text-primary" />
        )}
      </div>
    </ModalFrame>
  )
}
