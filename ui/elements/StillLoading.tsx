import type { ReactNode } from 'react'
import { FormattedMessage, useIntl } from 'react-intl'
import { fetchAll, useLoading } from '../../app/history/up-to-date'
import type { UiPeer } from '../../app/peers/peer'
import { Button } from '../kit/components/Button'
import { EmptyScreen, ProgressLine } from '../kit/components/EmptyScreen'

/**
 * Stands in place of a group's work until all of it was on this device once. Where that has failed, it offers to try again. `outline` is
 * drawn as the page will be, `picture` in the middle of an empty one.
 */
export function StillLoading({ peer, outline, picture }: { peer: UiPeer; outline?: ReactNode; picture?: ReactNode }) {
  const intl = useIntl()
  const { progress, hasFailed } = useLoading(peer)
  if (hasFailed)
    return <EmptyScreen picture={picture} text={intl.formatMessage({ id: 'common.simpleError' })} action={<LoadAgain peer={peer} />} />
  if (picture) return <EmptyScreen picture={picture} progress={progress} />
  if (!outline)
    return <EmptyScreen isBusy {...(progress > 0 && { progress })} text={intl.formatMessage({ id: 'entities.project.loading' })} />
  return (
    <div className="relative flex h-full min-h-0 flex-1 flex-col">
      {progress > 0 && <ProgressLine value={progress} className="absolute inset-x-4 top-0 h-0.5" />}
      {outline}
    </div>
  )
}

/**
 * Without it, what isn't here yet would look as if it weren't there. Stands below what has come so far: nothing moves under somebody's hand
 * when it goes.
 */
export function MoreComing({ peer }: { peer: UiPeer }) {
  const intl = useIntl()
  const { progress, hasFailed } = useLoading(peer)
  return (
    <div
      className="flex shrink-0 flex-wrap items-center justify-center gap-x-3 px-4 py-2 text-typo-secondary text-xs"
      data-testid="more-coming"
    >
      <span role="status">{intl.formatMessage({ id: hasFailed ? 'common.simpleError' : 'entities.project.loading' })}</span>
      {hasFailed ? <LoadAgain peer={peer} /> : <ProgressLine value={progress} className="max-w-60 flex-1" />}
    </div>
  )
}

const LoadAgain = ({ peer }: { peer: UiPeer }) => (
  <Button onPress={() => fetchAll(peer)} data-testid="load-again">
    <FormattedMessage id="button.retry" />
  </Button>
)
