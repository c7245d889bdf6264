import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { getWhitebrandValues } from '../../../app/brand'
import { shownList } from '../../../app/chat/dialogs'
import { useSelected } from '../../../app/state'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { OrganisationPicture, QuietPicture } from './pictures'

const Page = ({ children, testId }: { children: ReactNode; testId?: string }) => (
  <div data-testid={testId} className="flex h-full flex-col">
    {children}
  </div>
)

/** Asks to choose a conversation, where there is one. */
function useInvitation(): string | null {
  const intl = useIntl()
  const hasSome = useSelected(shownList, (dialogs) => dialogs?.length !== 0)
  return hasSome ? intl.formatMessage({ id: 'main.empty' }) : null
}

/** No conversation is open. */
export function HomeEmptyPage() {
  return (
    <Page testId="empty-screen">
      <EmptyScreen picture={!getWhitebrandValues().isWhitebrand && <QuietPicture className="w-44" />} text={useInvitation()} />
    </Page>
  )
}

/** A network or organisation, before one of its groups is opened. */
export function NetworkEmptyPage() {
  return (
    <Page>
      <EmptyScreen picture={<OrganisationPicture className="w-44" />} text={useInvitation()} />
    </Page>
  )
}
