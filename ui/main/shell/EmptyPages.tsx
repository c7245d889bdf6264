import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { getWhitebrandValues } from '../../../app/brand'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { OrganisationPicture, QuietPicture } from './pictures'

const Page = ({ children, testId }: { children: ReactNode; testId?: string }) => (
  <div data-testid={testId} className="flex h-full flex-col">
    {children}
  </div>
)

/** No conversation is open. */
export function HomeEmptyPage() {
  const intl = useIntl()
  return (
    <Page testId="empty-screen">
      <EmptyScreen
        picture={!getWhitebrandValues().isWhitebrand && <QuietPicture className="w-44" />}
        text={intl.formatMessage({ id: 'main.empty' })}
      />
    </Page>
  )
}

/** A network or organisation, before one of its groups is opened. */
export function NetworkEmptyPage() {
  const intl = useIntl()
  return (
    <Page>
      <EmptyScreen picture={<OrganisationPicture className="w-44" />} text={intl.formatMessage({ id: 'main.empty' })} />
    </Page>
  )
}
