/*
 * Asks whether a project should switch to small cards; confirming stores the choice and closes,
 * while closing in another way leaves the setting as it was.
 */
import { useIntl } from 'react-intl'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { Typography } from '../../../ui/kit/components/Typography'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { useSimpleCards } from '../view'

/** Offers small cards for a project with many tasks. */
export default function SimpleCardRecommenderModal({ isOpen, onClose, gid }: DialogProps<'simpleCardRecommender'>) {
  const intl = useIntl()
  // Only the setter is needed: confirming sets true and doesn't toggle, so it can't switch small
  // cards off where they are already on.
  const [, changeSimpleCards] = useSimpleCards(gid)
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="never"
      titleFormattedMessageId="modals.simpleCardRecommender.modalTitle"
      submitTextId="button.activation"
      onSubmit={() => {
        changeSimpleCards(true)
        onClose()
      }}
    >
      <Typography variant="body2" className="whitespace-pre-line">
        {intl.formatMessage({ id: 'modals.simpleCardRecommender.modalContent' })}
      </Typography>
    </ModalFrame>
  )
}
