/*
 * Asks for one line of text and passes it to a callback once it is filled in and valid. The error
 * is worked out anew on each render, but shown only after the first attempt to submit.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { TextField } from '../../kit/components/fields/TextField'
import { ModalFrame } from '../../kit/components/ModalFrame'
import type { DialogProps } from '../../main/modals/dialog'

/** Asks for one line of text. */
export default function PromptModal({ isOpen, onClose, i18nKey, callback, validation, textFieldClasses }: DialogProps<'prompt'>) {
  const intl = useIntl()
  const label = intl.formatMessage({ id: i18nKey })
  const [value, setValue] = useState('')
  const [wasSubmitted, setSubmitted] = useState(false)
  // An empty value never reaches the validation; submit turns it away by itself. A validation that
  // is absent or returns null or undefined means that there is no error.
  const error = value === '' ? null : (validation?.(value) ?? null)
  const submit = () => {
    // Set before the check, so that a refused attempt makes the error visible. From then on it
    // follows the typing.
    setSubmitted(true)
    if (!value || error) return
    // Closed first: the callback may open the next dialog, or want the focus.
    onClose()
    callback(value)
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={value !== ''}
      noHeader
      width="xs"
      fullScreenBelow="never"
      aria-label={label}
      testId="prompt-modal"
      onSubmit={submit}
      submitTextId="button.ok"
    >
      <TextField
        label={label}
        value={value}
        onChange={setValue}
        error={error ?? undefined}
        showError={wasSubmitted}
        required
        autoFocus
        className={textFieldClasses}
        testId="prompt-field"
      />
    </ModalFrame>
  )
}
