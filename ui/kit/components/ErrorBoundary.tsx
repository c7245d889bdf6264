import { Component, type ErrorInfo, type ReactNode, useCallback, useEffect } from 'react'
import { reloadIfGivenUp } from '../given-up'
import { useKitTexts } from '../texts'
import { Button } from './Button'
import { EmptyScreen } from './EmptyScreen'

interface Props {
  children: ReactNode
  /** Drawn in place of the default notice. `place` names the components that the error came through. */
  fallback?: (error: unknown, retry: () => void, place: string) => ReactNode
  onError?: (error: unknown, info: ErrorInfo) => void
}

/** Keeps a failure of drawing to the part it happened in, and offers to try that part again. */
export class ErrorBoundary extends Component<Props, { error: unknown; hasError: boolean; place: string }> {
  override state = { error: undefined as unknown, hasError: false, place: '' }

  static getDerivedStateFromError(error: unknown) {
    return { error, hasError: true }
  }

  override componentDidCatch(error: unknown, info: ErrorInfo) {
    console.error('A part of the interface failed', error, info.componentStack)
    this.setState({ place: info.componentStack?.trim() ?? '' })
    this.props.onError?.(error, info)
    void reloadIfGivenUp(error)
  }

  retry = () => this.setState({ error: undefined, hasError: false })

  override render() {
    if (!this.state.hasError) return this.props.children
    return this.props.fallback ? (
      this.props.fallback(this.state.error, this.retry, this.state.place)
    ) : (
      <FailedPart error={this.state.error} retry={this.retry} />
    )
  }
}

/** A unit that could not be fetched is asked for anew only a moment after it failed. */
const SETTLED = 500

function FailedPart({ error, retry: drawAgain }: { error: unknown; retry: () => void }) {
  const text = useKitTexts()
  const retry = useCallback(async () => {
    if (!(await reloadIfGivenUp(error))) drawAgain()
  }, [error, drawAgain])
  // Most often its code couldn't be fetched, in a lift or a tunnel.
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>
    const onOnline = () => {
      timer = setTimeout(retry, SETTLED)
    }
    addEventListener('online', onOnline)
    return () => {
      clearTimeout(timer)
      removeEventListener('online', onOnline)
    }
  }, [retry])
  return (
    <EmptyScreen
      title={text('failed')}
      action={
        <Button variant="tonal" onPress={() => void retry()}>
          {text('retry')}
        </Button>
      }
    />
  )
}
