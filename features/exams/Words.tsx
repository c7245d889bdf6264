import { useIntl } from 'react-intl'
import { capital } from '../../app/texts'

/** A text of the interface as it stands on a button: it begins with a capital. */
export const Words = ({ id }: { id: string }) => <>{capital(useIntl().formatMessage({ id }))}</>
