/*
 * Shows the terms through ConsoleText, which gets no read function here, unlike in the privacy
 * dialog.
 */
import type { DialogProps } from '../../main/modals/dialog'
import { ConsoleText } from './ConsoleText'

const RegulationModal = ({ isOpen, onClose }: DialogProps<'regulation'>) => (
  <ConsoleText
    isOpen={isOpen}
    onClose={onClose}
    titleId="menu.regulation"
    queryKey="Regulation"
    path="termsAndConditions"
    testId="regulationModal"
  />
)

export default RegulationModal
