import { useRef, useState } from 'react'
import { formatText } from '../../../app/texts'
import { Failure } from '../../kit/components/Failure'
import { useFileUrl } from '../../kit/components/fields/FileField'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { Typography } from '../../kit/components/Typography'
import { useRequest } from '../../kit/hooks/request'
import { Cropper, type CropperHandle } from './Cropper'

export interface EditAvatarModalProps {
  isOpen: boolean
  closeModal: () => void
  /** The chosen picture: a file or an address. */
  imageSource: Blob | string | null | undefined
  /** Takes the picture that was cut out. The dialog waits for a promise and stays open when it fails. */
  onChange: (picture: Blob) => unknown
}

/** Cuts an avatar out of a picture. Whoever opens it draws it and decides what becomes of the result. */
export default function EditAvatarModal({ isOpen, closeModal, imageSource, onChange }: EditAvatarModalProps) {
  const src = useFileUrl(imageSource)
  const cropper = useRef<CropperHandle>(null)
  /** What was found out about a picture; the next one may be a better one. */
  const [found, setFound] = useState<{ src: string; isReadable: boolean }>()
  const isReadable = found && found.src === src ? found.isReadable : null
  const { isBusy, error, run } = useRequest('The picture was not changed', async () => {
    await onChange(await cropper.current!.cut())
    closeModal()
  })
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={closeModal}
      width="xs"
      fullScreenBelow="sm"
      isBare
      titleFormattedMessageId="modals.editAvatar.title"
      onSubmit={() => void run()}
      submitTextId="button.save"
      isBusy={isBusy}
      isSubmitDisabled={!isReadable}
      testId="edit-avatar"
    >
      <div className="mt-3 min-h-0 overflow-y-auto">
        {src && isReadable !== false && (
          <Cropper
            key={src}
            ref={cropper}
            src={src}
            onReady={() => setFound({ src, isReadable: true })}
            onFailed={() => setFound({ src, isReadable: false })}
          />
        )}
        {isReadable === false && (
          <Typography role="alert" variant="body2" color="error" className="px-6 py-2">
            {formatText('picture.refused', { name: imageSource instanceof File ? imageSource.name : '' })}
          </Typography>
        )}
        <Failure error={error} className="px-6 py-2" />
      </div>
    </ModalFrame>
  )
}
