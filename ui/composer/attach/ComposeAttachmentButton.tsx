import { useRef } from 'react'
import { useIntl } from 'react-intl'
import { IconButton } from '../../kit/components/IconButton'
import { AttachmentIcon } from '../../kit/icons'

/** Opens the system's file chooser. */
export function ComposeAttachmentButton({ disabled, onFiles }: { disabled: boolean; onFiles: (files: File[]) => void }) {
  const intl = useIntl()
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
      <input
        ref={input}
        type="file"
        multiple
        hidden
        data-testid="attachment-input"
        onChange={({ target }) => {
          const files = [...(target.files ?? [])]
          // The same file can be chosen again.
          target.value = ''
          onFiles(files)
        }}
      />
    </>
  )
}

/** Stands in the button's place while the microphone is open. */
export const RecordingMark = () => (
  <span className="-ms-2 flex size-12 shrink-0 items-center justify-center" data-testid="recording-mark">
    <span className="size-3 animate-pulse rounded-full bg-error" />
  </span>
)
