import { FormattedMessage } from 'react-intl'

/** What somebody once chose, and nobody can choose any more; by its name where that is still known. */
export const GoneOption = ({ name }: { name?: string }) => (
  <>
    {name && <bdi>{name}</bdi>}{' '}
    <span className="text-typo-secondary">
      {name && '('}
      <FormattedMessage id="form.optionGone" />
      {name && ')'}
    </span>
  </>
)
