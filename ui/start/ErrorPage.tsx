/*
 * Two full-page messages for failures that leave nothing else to show, one for an error while
 * drawing and one for an engine that did not start. Both offer a reload; the first also offers to
 * clear the cache and changes the route beforehand.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { clearCache, replaceRoute } from '../../app/account/login'
import { Button } from '../kit/components/Button'
import { EmptyScreen } from '../kit/components/EmptyScreen'
import { ErrorIcon } from '../kit/icons'

const startAgain = () => {
  // Comes before the reload, so that the page does not start again at the address where drawing
  // failed.
  replaceRoute('/im')
  location.reload()
}

/** Drawing the page has failed as a whole. */
export function ErrorPage({ error, place }: { error: unknown; place: string }) {
  // Anything can be thrown, so the error is unknown and shown through String: new Error('x') reads
  // 'Error: x'.
  const intl = useIntl()
  const [isClearing, setClearing] = useState(false)
  const clear = async () => {
    // Not set back here: the button stays busy, and after a failure the reload discards this
    // state.
    setClearing(true)
    replaceRoute('/im')
    try {
      await clearCache()
    } catch (failure) {
      console.error('The cache could not be cleared', failure)
      // With the cache still there, a plain start at '/im' is what remains.
      location.reload()
    }
  }
  return (
    <main className="main flex h-screen flex-col overflow-auto bg-background-background" role="alert">
      <EmptyScreen
        picture={<ErrorIcon color="error" className="w-14" />}
        title={<span className="text-error">{intl.formatMessage({ id: 'uncaughtError' })}</span>}
        text={
          // For whoever helps: a picture of this page says what happened and where.
          <span dir="ltr" className="block break-words text-start font-mono text-xs">
            {String(error)}
            <span className="mt-2 block max-h-40 overflow-y-auto whitespace-pre-line opacity-70">{place}</span>
          </span>
        }
        action={
          <div className="flex flex-col items-center gap-2">
            <Button variant="contained" onPress={startAgain} className="min-w-32">
              {intl.formatMessage({ id: 'button.retry' })}
            </Button>
            <Button size="small" onPress={() => void clear()} isBusy={isClearing}>
              {intl.formatMessage({ id: 'clearCache' })}
            </Button>
          </div>
        }
      />
    </main>
  )
}

/** The engine could not be fetched or started: mostly there is no network. */
export function EngineFailedPage() {
  // Retrying keeps the address, so a followed join link survives the reload.
  const intl = useIntl()
  return (
    <main className="main flex h-screen flex-col bg-background-background" role="alert">
      <EmptyScreen
        picture={<ErrorIcon color="secondary" className="w-14" />}
        title={intl.formatMessage({ id: 'start.failed' })}
        text={intl.formatMessage({ id: 'start.failedHint' })}
        action={
          <Button variant="contained" className="min-w-32" onPress={() => location.reload()}>
            {intl.formatMessage({ id: 'start.retry' })}
          </Button>
        }
      />
    </main>
  )
}
