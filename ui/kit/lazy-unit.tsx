import { type ComponentType, lazy, type ReactNode, Suspense, useState } from 'react'
import { Coming } from './components/Coming'
import { ErrorBoundary } from './components/ErrorBoundary'

const AGAIN_AFTER = 1000
const FORGET_AFTER = 300

/** Fetches a unit of the program once. After a short gap in the connection it is fetched anew, and so it is when next asked for. */
export function fetchOnce<Unit>(load: () => Promise<Unit>): () => Promise<Unit> {
  let unit: Promise<Unit> | null = null
  return () => {
    if (unit) return unit
    const fetched = load().catch(async (error: unknown) => {
      console.warn('A part of the program is fetched again', error)
      await new Promise((resolve) => setTimeout(resolve, AGAIN_AFTER))
      return load()
    })
    // React draws the waiting components once more. They must get the same failure, or it would be fetched again without end.
    fetched.catch(() => setTimeout(() => (unit = null), FORGET_AFTER))
    unit = fetched
    return fetched
  }
}

/**
 * React waits once for each lazy component, and shows nothing new for 300 ms after such a wait: what is there is drawn directly. Each
 * place keeps the component that it began with, or what it holds would begin anew.
 */
function Place<Props extends object>({ choose, props }: { choose: () => ComponentType<Props>; props: Props }) {
  const [Own] = useState(choose)
  return <Own {...props} />
}

/** A component whose code is fetched when it is first drawn, inside a `Suspense`; `fetchAhead` does so before. */
export function lazyUnit<Props extends object>(load: () => Promise<{ default: ComponentType<Props> }>) {
  let fetched: ComponentType<Props> | undefined
  const fetch = fetchOnce(async () => {
    const unit = await load()
    fetched = unit.default
    return unit
  })
  // A failure stays with the lazy component that met it.
  const anew = () =>
    lazy(() =>
      fetch().catch((error: unknown) => {
        setTimeout(() => (Late = anew()), FORGET_AFTER)
        throw error
      }),
    )
  let Late: ComponentType<Props> = anew()
  /** Resolves when there is nothing more to wait for; a failure shows where the component is drawn. */
  const fetchAhead = (): Promise<void> =>
    fetch().then(
      () => {},
      () => {},
    )
  return Object.assign((props: Props) => <Place choose={() => fetched ?? Late} props={props} />, { fetchAhead })
}

/** A place for such a component that stays as it is until the code is there, and when it can't be had. */
export const LatePart = ({ children, onError }: { children: ReactNode; onError?: () => void }) => (
  <ErrorBoundary fallback={() => null} {...(onError && { onError })}>
    <Suspense fallback={<Coming />}>{children}</Suspense>
  </ErrorBoundary>
)
