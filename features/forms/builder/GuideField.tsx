/*
 * Lets someone choose a guide file, uploads it at once and hands the stored text to the form when
 * the upload is done. The chosen file is kept in `file` from the choice until success, and while
 * it is there the form refuses to be submitted. Progress comes from a shared store, looked up by
 * the id of the running transfer.
 */
import { useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { SEEN_BY_ALL } from '../../../app/chat/picture'
import { FileProgressStore } from '../../../app/chat/transfers'
import { useSelected } from '../../../app/state'
import { Guide } from '../../../ui/elements/form/media'
import { useFormPlace } from '../../../ui/elements/form/place'
import { FileField } from '../../../ui/kit/components/fields/FileField'
import { type FieldProps, useRefusing } from '../../../ui/kit/components/fields/field'
import { uploadGuide } from './guide'

/** The picture or video of a guide. The one before stays until another has arrived. */
export function GuideField({ value, onChange, isVideo, ...props }: FieldProps<string> & { isVideo: boolean }) {
  const intl = useIntl()
  const { peer } = useFormPlace()
  const [file, setFile] = useState<File | null>(null)
  const [transfer, setTransfer] = useState('')
  const [hasFailed, setFailed] = useState(false)
  const input = useRef<HTMLInputElement | null>(null)
  // Saved before it has arrived, the field would keep the one before.
  useRefusing(input, file !== null)
  // Undefined until the store knows this transfer, and then no progress is passed to the field at
  // all.
  const percentage = useSelected(FileProgressStore, (transfers) => transfers[transfer]?.percentage)
  const take = async (next: File | null) => {
    setFile(next)
    setFailed(false)
    // Taking the file away ends here: `file` is null again, so the form can be submitted with the
    // value it had.
    if (!next || !peer) return
    const { id, done } = uploadGuide(peer, next, isVideo)
    setTransfer(id)
    try {
      onChange(await done)
      // Comes after `onChange`, so the refusal ends once the form has the new value. After a
      // failure the file stays, for `onRetry` to send again.
      setFile(null)
    } catch (error) {
      console.error('The guide was not uploaded', error)
      setFailed(true)
    }
  }
  return (
    <div
      ref={(element) => {
        // `useRefusing` needs the input element itself, which `FileField` renders somewhere below
        // this div.
        input.current = element?.querySelector('input') ?? null
      }}
    >
      {value && (
        <div className="mb-3">
          <Guide content={value} isVideo={isVideo} />
        </div>
      )}
      <FileField
        {...props}
        label={intl.formatMessage({ id: isVideo ? 'form.videoUpload' : 'form.imageUpload' })}
        accept={isVideo ? 'video/mp4' : SEEN_BY_ALL}
        value={file}
        onChange={(next) => void take(next)}
        hasFailed={hasFailed}
        onRetry={() => void take(file)}
        {...(percentage !== undefined && { progress: percentage })}
      />
    </div>
  )
}
