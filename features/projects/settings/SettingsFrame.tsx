import { type ReactNode, useState } from 'react'
import type { JsGroup } from '../../../api'
import { tell } from '../../../app/notices'
import { useGroup } from '../../../app/peers/live'
import { ModalFrame, type ModalFrameProps } from '../../../ui/kit/components/ModalFrame'

/**
 * A dialog that settles something of a project. It stays open, with what was entered, until the service has agreed.
 */
export function SettingsFrame({
  save,
  onClose,
  ...frame
}: Pick<ModalFrameProps, 'isOpen' | 'onClose' | 'titleFormattedMessageId' | 'title' | 'isSubmitDisabled' | 'testId' | 'children'> & {
  /** False where something is still missing. */
  save: () => Promise<unknown> | false
}) {
  const [isBusy, setBusy] = useState(false)
  const submit = async () => {
    const saving = save()
    if (!saving) return
    setBusy(true)
    try {
      await saving
      onClose()
    } catch (error) {
      console.error('A setting of the project was not saved', error)
      tell('common.simpleError')
    }
    setBusy(false)
  }
  return (
    <ModalFrame
      {...frame}
      onClose={onClose}
      width="xs"
      fullScreenBelow="xs"
      submitTextId="button.save"
      isBusy={isBusy}
      onSubmit={() => void submit()}
    />
  )
}

/** Draws once the group is known, with its settings as they are now. */
export function WithGroup({ gid, children }: { gid: number; children: (group: JsGroup) => ReactNode }) {
  const group = useGroup(gid)
  return group && children(group)
}
