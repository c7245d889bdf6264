import type { ComponentType } from 'react'
import type { JsGroup } from '../../../api'
import type { ModalKey, Modals } from '../../../app/modals'
import { useGroup } from '../../../app/peers/live'
import { useHandingOver, useSaving } from '../../../ui/elements/use-saving'
import { ModalFrame, type ModalFrameProps } from '../../../ui/kit/components/ModalFrame'
import type { DialogProps } from '../../../ui/main/modals/dialog'

/** Dialogs that are opened for one project. */
type ProjectModal = { [Key in ModalKey]: Modals[Key] extends { gid: number } ? Key : never }[ModalKey]

/** Draws a dialog once its project is known, with its settings as they are now. */
export const withGroup = <Key extends ProjectModal>(Settings: ComponentType<{ group: JsGroup; dialog: DialogProps<Key> }>) =>
  function WithGroup(dialog: DialogProps<Key>) {
    const group = useGroup(dialog.gid)
    return group && <Settings group={group} dialog={dialog} />
  }

/**
 * A dialog that settles something of a project. It stays open, with what was entered, until the service has agreed; `isItem` says that
 * what it changes can wait for the service by itself.
 */
export function ProjectSettingsDialogShell({
  save,
  isItem,
  onClose,
  ...frame
}: Pick<ModalFrameProps, 'isOpen' | 'onClose' | 'hasChanges' | 'titleFormattedMessageId' | 'isSubmitDisabled' | 'testId' | 'children'> & {
  /** False where something is still missing. */
  save: () => Promise<unknown> | false
  isItem?: boolean
}) {
  const { isBusy, save: finish } = useSaving(onClose, 'common.simpleError')
  const handOver = useHandingOver(onClose)
  const submit = () => {
    const saving = save()
    if (!saving) return
    if (isItem) handOver(saving)
    else void finish(() => saving)
  }
  return (
    <ModalFrame {...frame} onClose={onClose} width="xs" fullScreenBelow="xs" submitTextId="button.save" isBusy={isBusy} onSubmit={submit} />
  )
}
