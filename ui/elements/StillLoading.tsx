import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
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
    return (
      <EmptyScreen
        picture={picture}
        text={intl.formatMessage({ id: 'common.simpleError' })}
        action={
          <Button onPress={() => fetchAll(peer)} data-testid="load-again">
            {intl.formatMessage({ id: 'button.retry' })}
          </Button>
        }
      />
    )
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
