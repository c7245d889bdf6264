/*
 * Draws a notice with a lock, a title and a description, both taken from the translations. It
 * holds no state and doesn't check whether the project is confidential: whoever draws it decides
 * that.
 */
import { useIntl } from 'react-intl'
import { LockIcon } from '../../../ui/kit/icons'

/** Who reads the tasks of this project. */
export function ConfidentialNotice() {
  const intl = useIntl()
  return (
    <div className="mx-4 mb-3 flex shrink-0 items-center gap-3 rounded-xl bg-background-backgroundLight px-4 py-2.5">
      <LockIcon color="secondary" className="w-5" />
      <p className="text-xs leading-5">
        <span className="me-1.5 font-medium text-typo-primary">
          {intl.formatMessage({ id: 'workspace.project.confidentialNoticeTitle' })}
        </span>
        <span className="text-typo-secondary">{intl.formatMessage({ id: 'workspace.project.confidentialNoticeDescription' })}</span>
      </p>
    </div>
  )
}
