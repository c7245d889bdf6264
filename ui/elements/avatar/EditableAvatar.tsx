/*
 * Draws a picture with a button to choose another one and, where there is a picture, a large view
 * and a button to delete it. A chosen file goes from the hidden input into `picked`, which opens
 * the cutting dialog; the dialog gets `onChange` for its result, and closing it clears `picked`.
 * The picture itself isn't kept here: what is drawn follows `bigAvatar`.
 */
import { type ReactNode, Suspense, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { checkOnline } from '../../../app/failures'
import { ask } from '../../../app/modals'
import { Avatar } from '../../kit/components/Avatar'
import type { AvatarSize } from '../../kit/components/avatar-styles'
import { useKept } from '../../kit/components/fields/draft'
import { FileInput } from '../../kit/components/fields/FileInput'
import { IconButton } from '../../kit/components/IconButton'
import { CameraIcon, DeleteIcon } from '../../kit/icons'
import { lazyUnit } from '../../kit/lazy-unit'
import { useKitTexts } from '../../kit/texts'
import { PictureView } from './PictureView'

/**
 * Rendered only once a file was picked, and inside a Suspense of its own, so that waiting for this
 * import leaves the avatar and its buttons on the screen.
 */
const EditAvatarModal = lazyUnit(() => import('../../account/profile/EditAvatarModal'))

/** A person's or group's picture: seen large with a press, changed and removed with the buttons at its corners. */
export function EditableAvatar({
  bigAvatar,
  name,
  placeholder,
  size = 'hg',
  icon,
  onChange,
  onRemove,
}: {
  /**
   * An empty address counts as no picture, just as null does: the code below tests whether it is
   * truthy.
   */
  bigAvatar?: string | null
  name?: string | null
  placeholder?: string
  size?: AvatarSize
  /** Drawn while there is no picture, in place of a letter. */
  icon?: ReactNode
  /** Sends the picture that was cut out. Its dialog waits for the promise, and stays open when it fails. */
  onChange: (picture: Blob) => unknown
  onRemove: () => void
}) {
  const text = useKitTexts()
  const intl = useIntl()
  // The camera button clicks this input, which is hidden itself.
  const input = useRef<HTMLInputElement>(null)
  const [isShown, setShown] = useState(false)
  const [picked, setPicked] = useKept<File | null>('avatar', null)
  /** Stays while its dialog fades out. */
  const cut = useRef(picked)
  // Closing sets `picked` to null while the dialog still needs an image to draw, so the last file
  // is held here. After picking A and closing, this is still A with `isOpen` false; picking B
  // replaces it.
  cut.current = picked ?? cut.current
  const corner = 'absolute size-8 bg-background-backgroundPaper shadow-2'
  const avatar = <Avatar size={size} src={bigAvatar} name={name} placeholder={placeholder} icon={icon} />
  return (
    <div className="relative w-fit shrink-0" data-testid="editable-avatar">
      {bigAvatar ? (
        <button type="button" aria-label={name ?? ''} onClick={() => setShown(true)} className="block cursor-zoom-in rounded-full">
          {avatar}
        </button>
      ) : (
        avatar
      )}
      <FileInput
        ref={input}
        accept="image/*"
        hidden
        data-testid="avatar-file"
        onPick={async (picked) => {
          // This `picked` is the promise of the files and hides the state of the same name. An
          // empty list leaves an earlier choice as it is.
          const [file] = await picked
          if (file) setPicked(file)
        }}
      />
      <IconButton
        size="small"
        aria-label={text('choosePicture')}
        className={`${corner} -end-1 -bottom-1`}
        onPress={() => input.current?.click()}
      >
        <CameraIcon color="primary" className="w-4.5" />
      </IconButton>
      {bigAvatar && (
        <IconButton
          size="small"
          aria-label={intl.formatMessage({ id: 'common.delete' })}
          className={`${corner} -end-1 -top-1`}
          data-testid="avatar-remove"
          onPress={async () => checkOnline() && (await ask('modals.confirm.deleteAvatar')) && onRemove()}
        >
          <DeleteIcon color="error" className="w-4.5" />
        </IconButton>
      )}
      {cut.current && (
        <Suspense>
          <EditAvatarModal isOpen={picked !== null} closeModal={() => setPicked(null)} imageSource={cut.current} onChange={onChange} />
        </Suspense>
      )}
      {bigAvatar && <PictureView src={bigAvatar} name={name ?? ''} isOpen={isShown} onClose={() => setShown(false)} />}
    </div>
  )
}
