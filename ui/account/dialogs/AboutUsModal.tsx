/*
 * Shows the brand's text about itself, fetched by ConsoleText in the language of the page. The
 * answer's body is the text as it stands.
 */
import { getLanguage } from '../../../app/texts'
import type { DialogProps } from '../../main/modals/dialog'
import { ConsoleText } from './ConsoleText'

const AboutUsModal = ({ isOpen, onClose }: DialogProps<'aboutUs'>) => (
  <ConsoleText
    isOpen={isOpen}
    onClose={onClose}
    titleId="modals.aboutUs.modalTitle"
    queryKey="AboutUs"
    path={`about?lang=${getLanguage()}`}
    testId="aboutUsModal"
  />
)

export default AboutUsModal
