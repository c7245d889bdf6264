/*
 * Shows a button whose press is passed on to a hidden file input, which hands the chosen files to
 * `onPick` as a promise. Several can be picked at once, and `disabled` stops the button alone. A
 * separate mark without state, a pulsing dot, keeps the same negative margin at its start as the
 * button.
 */
import { useRef } from 'react'
import { useIntl } from 'react-intl'
import { FileInput } from '../../kit/components/fields/FileInput'
import { IconButton } from '../../kit/components/IconButton'
import { AttachmentIcon } from '../../kit/icons'

/** Opens the system's file chooser. */
export function ComposeAttachmentButton({ disabled, onPick }: { disabled: boolean; onPick: (files: Promise<File[]>) => void }) {
  const intl = useIntl()
  // Browsers open a chooser only in answer to a user's action, so the click happens directly in
  // the press handler.
  const input = useRef<HTMLInputElement>(null)
  return (
    <>
      <IconButton
        size="large"
        color="secondary"
        className="-ms-2"
        aria-label={intl.formatMessage({ id: 'compose.attach' })}
        data-testid="attachment-button"
        preventFocusOnPress
        disabled={disabled}
        onPress={() => input.current?.click()}
      >
        <AttachmentIcon />
      </IconButton>
      <FileInput ref={input} multiple hidden data-testid="attachment-input" onPick={onPick} />
    </>
  )
}

/** Stands in the button's place while the microphone is open. */
export const RecordingMark = () => (
  <span className="-ms-2 flex size-12 shrink-0 items-center justify-center" data-testid="recording-mark">
    <span className="size-3 animate-pulse rounded-full bg-error" />
  </span>
)
