import { Suspense, use } from 'react'
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { featureOf } from '../../../app/features/registry'
import { isGuest } from '../../../app/peers/group'
import { useGroup } from '../../../app/peers/live'
import { isGroupPeer, type UiPeer } from '../../../app/peers/peer'
import { useStore } from '../../../app/state'
import { DatabasesRefused } from '../../../app/storage/database'
import { ComposeSection } from '../../composer/compose/section'
import { Coming } from '../../kit/components/Coming'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { ErrorBoundary } from '../../kit/components/ErrorBoundary'
import { EmptyHeader } from '../header/BackButton'
import { DialogHeader } from '../header/DialogHeader'
import { MessagesSection } from '../list/MessagesSection'
import { FeatureSkeleton } from './FeatureSkeleton'
import { type FeatureViewProps, hasScreen, loadScreen } from './feature-screen'
import { useConversation } from './use-conversation'

/** The open conversation: its header above its messages, or above what groups of its type show. */
export function DialogPage() {
  const peer = useConversation()
  const group = useGroup(peer && isGroupPeer(peer) ? peer.id : null)
  if (!peer)
    return (
      <>
        <EmptyHeader />
        <Coming />
      </>
    )
  return (
    <div className="flex h-full min-w-0 flex-col" data-testid="conversation">
      <ErrorBoundary>
        <DialogHeader peer={peer} />
      </ErrorBoundary>
      <ErrorBoundary key={peer.key}>
        {group?.isDeleted ? (
          <DeletedBody peer={peer} />
        ) : group && hasScreen(group.type) ? (
          <FeatureBody peer={peer} group={group} />
        ) : (
          <ConversationBody peer={peer} />
        )}
      </ErrorBoundary>
    </div>
  )
}

/** Messages, and the place to write below them. */
export const ConversationBody = ({ peer }: { peer: UiPeer }) => (
  <div className="flex min-h-0 flex-1 flex-col">
    <ErrorBoundary>
      <MessagesSection />
    </ErrorBoundary>
    <ErrorBoundary>
      <ComposeSection target={{ peer }} />
    </ErrorBoundary>
  </div>
)

/** Nothing is left of it but the way out. */
function DeletedBody({ peer }: { peer: UiPeer }) {
  const intl = useIntl()
  return (
    <>
      <EmptyScreen text={intl.formatMessage({ id: 'message.dialog.noMessage' })} />
      <ComposeSection target={{ peer }} />
    </>
  )
}

const FeatureBody = ({ peer, group }: { peer: UiPeer; group: JsGroup }) => (
  <Suspense
    fallback={
      <>
        <FeatureSkeleton type={group.type} />
        <Coming />
      </>
    }
  >
    <FeatureView peer={peer} group={group} isAdmin={group.canEditAdmins} isGuest={isGuest(group)} />
    {/* Whoever was removed still sees what is here, and learns why nothing is taken any more. Two types say so themselves. */}
    {!group.isMember && group.type !== 'workgroup' && group.type !== 'webchannel' && <ComposeSection target={{ peer }} />}
  </Suspense>
)

function FeatureView(props: FeatureViewProps) {
  const { View } = use(loadScreen(props.group.type))
  const intl = useIntl()
  // What such a group holds is read from databases; messages do without.
  const isRefused = useStore(DatabasesRefused) && props.group.type !== 'workgroup'
  if (isRefused && featureOf(props.group.type)?.code) return <EmptyScreen text={intl.formatMessage({ id: 'storage.refused' })} />
  return (
    <div className="min-h-0 flex-1 overflow-hidden">
      <View {...props} />
    </div>
  )
}
