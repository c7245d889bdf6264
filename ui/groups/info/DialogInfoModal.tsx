/*
 * Shows one dialog for two kinds of subject. Whether the given object has an ownerId decides the
 * title, the height and which of the two panels fills the frame; the panels receive the object and
 * the means to close the dialog.
 */
import { useIntl } from 'react-intl'
import type { JsGroup, JsUser } from '../../../api'
import { capital } from '../../../app/texts'
import { ModalFrame } from '../../kit/components/ModalFrame'
import type { DialogProps } from '../../main/modals/dialog'
import { useTypeText } from '../type-text'
import { GroupInfoPanel } from './GroupInfoPanel'
import { UserInfoPanel } from './UserInfoPanel'

/**
 * Asks whether the property exists, not what it holds, so a group whose ownerId is 0 is still a
 * group.
 */
const isGroup = (info: JsUser | JsGroup): info is JsGroup => 'ownerId' in info

/** What there is to know and to settle about a person or a group. */
export default function DialogInfoModal({ isOpen, onClose, info }: DialogProps<'dialogInfo'>) {
  const intl = useIntl()
  const typeText = useTypeText()
  // Stands after the hooks, which React needs to be called in the same order on every render.
  if (!info) return null
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="sm"
      height={isGroup(info) ? 'min(760px, 92vh)' : undefined}
      isBare
      title={capital(
        isGroup(info) ? typeText('menu.groupActions.info', info.type) : intl.formatMessage({ id: 'modals.dialogInfo.user.title' }),
      )}
      testId="dialog-info-modal"
    >
      {isGroup(info) ? <GroupInfoPanel group={info} onClose={onClose} /> : <UserInfoPanel user={info} onClose={onClose} />}
    </ModalFrame>
  )
}
