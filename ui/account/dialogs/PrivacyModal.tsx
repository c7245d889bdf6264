/*
 * Shows the privacy text through ConsoleText, with a reader that unpacks the JSON body.
 */
import type { DialogProps } from '../../main/modals/dialog'
import { ConsoleText } from './ConsoleText'

/**
 * A missing or null data gives an empty string; a body that isn't JSON throws.
 */
const readData = (body: string): string => String((JSON.parse(body) as { data?: unknown }).data ?? '')

const PrivacyModal = ({ isOpen, onClose }: DialogProps<'privacy'>) => (
  <ConsoleText
    isOpen={isOpen}
    onClose={onClose}
    titleId="menu.privacy"
    queryKey="Privacy"
    path="privacy"
    read={readData}
    testId="privacyModal"
  />
)

export default PrivacyModal
