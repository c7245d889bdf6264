import { FormattedMessage } from 'react-intl'

/** A text of the interface as it stands on a button: it begins with a capital. */
export const Words = ({ id }: { id: string }) => (
  <span className="inline-block first-letter:uppercase">
    <FormattedMessage id={id} />
  </span>
)
