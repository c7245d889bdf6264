import { useIntl } from 'react-intl'
import { Button } from '../../kit/components/Button'
import { EmptyScreen } from '../../kit/components/EmptyScreen'

/** Stands where the pictures or files of a discussion would, and leads to where they are sent. */
export function NoFiles({ openComments }: { openComments: () => void }) {
  const intl = useIntl()
  return (
    <EmptyScreen
      text={intl.formatMessage({ id: 'modals.formSubmission.noFiles' })}
      action={
        <Button variant="tonal" onPress={openComments} data-testid="open-comments">
          {intl.formatMessage({ id: 'modals.formSubmission.comments' })}
        </Button>
      }
    />
  )
}
