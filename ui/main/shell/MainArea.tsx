import { type ComponentType, type ReactNode, Suspense, useEffect } from 'react'
import { Route, Routes, useLocation } from 'react-router'
import { isNetworkRoute, isOrganRoute, peerFromPath } from '../../../app/peers/routes'
import { BackButton } from '../../conversation/header/BackButton'
import { Coming } from '../../kit/components/Coming'
import { ErrorBoundary } from '../../kit/components/ErrorBoundary'
import { Skeleton } from '../../kit/components/Skeleton'
import { lazyUnit } from '../../kit/lazy-unit'
import { dialogUnit } from '../modals/registry'
import { HomeEmptyPage, NetworkEmptyPage } from './EmptyPages'
import { UnsupportedDialog } from './UnsupportedDialog'

// Features whose pages belong to no group stand above this floor and name themselves.
const pages = import.meta.glob<{ default: ComponentType }>(['/features/workspace/page.tsx', '/features/showcase/page.tsx'])

const Conversation = lazyUnit(async () => ({ default: (await import('../../conversation/page')).DialogPage }))
const Workspace = lazyUnit(() => pages['/features/workspace/page.tsx']!())
/** Also stands in place of the list while something that it opened is beside it. */
export const Showcase = lazyUnit(() => pages['/features/showcase/page.tsx']!())

/** By then the list is drawn. */
const SETTLED = 1000

/** Small, and wanted at once on a bad line too: a file is attached, or a message to the wrong person taken back before it goes out. */
const DIALOGS_AT_HAND = ['attachments', 'deleteMessage', 'deleteMultipleMessages', 'forward'] as const

function fetchAhead(): void {
  void Conversation.fetchAhead()
  for (const name of DIALOGS_AT_HAND) void dialogUnit(name)?.fetchAhead()
}

/** What the address opens beside the list. */
export function MainArea() {
  const { pathname } = useLocation()
  // The first conversation opens at once, also when the network is gone by then.
  useEffect(() => {
    const timer = setTimeout(fetchAhead, SETTLED)
    return () => clearTimeout(timer)
  }, [])
  const isInside = isNetworkRoute(pathname) || isOrganRoute(pathname)
  const conversation = <Conversation />
  return (
    <main className="h-full min-w-0 bg-background-background">
      <Guarded>
        <Routes>
          <Route path="workspace/*" element={<Workspace />} />
          <Route path="unsupported/:id" element={<UnsupportedDialog />} />
          <Route path=":nid/unsupported/:id" element={<UnsupportedDialog />} />
          {['list', 'page'].flatMap((kind) => [
            <Route key={`${kind}, beside`} path={`showcase/${kind}/:place/:id`} element={conversation} />,
            <Route key={kind} path={`showcase/${kind}/:place`} element={<Showcase />} />,
          ])}
          <Route path="showcase/:id/*" element={conversation} />
          <Route path="showcase" element={<Showcase />} />
          {isInside && <Route path=":nid/:id/*" element={conversation} />}
          {isInside && <Route path=":nid" element={<NetworkEmptyPage />} />}
          {!isInside && <Route path=":id/*" element={conversation} />}
          <Route path="*" element={<HomeEmptyPage />} />
        </Routes>
      </Guarded>
    </main>
  )
}

/** A conversation stays the same place wherever one goes inside it. */
const placeOf = (pathname: string): string => {
  // Also while the list beside it changes.
  const path = pathname.replace(/^\/im\/showcase\/(?:list|page)\/-?\d+(?=\/)/, '/im/showcase')
  return /^.*?\/[ug]-?\d+(?=\/|$)/.exec(path)?.[0] ?? path.split('/').slice(0, 4).join('/')
}

/** A page that fails takes nothing with it, and going elsewhere begins anew. */
function Guarded({ children }: { children: ReactNode }) {
  const { pathname } = useLocation()
  return (
    <ErrorBoundary key={placeOf(pathname)}>
      <Suspense fallback={<RouteSkeleton />}>{children}</Suspense>
    </ErrorBoundary>
  )
}

/** The header of a conversation that is on its way; other pages have none. */
const RouteSkeleton = () =>
  !peerFromPath(useLocation().pathname) ? (
    <Coming />
  ) : (
    <div className="flex h-16 items-center gap-3 border-dividerBorder border-b bg-background-backgroundPaper px-4">
      <Coming />
      <BackButton />
      <Skeleton className="size-10 rounded-full" />
      <div className="flex flex-1 flex-col gap-2">
        <Skeleton className="h-3.5 w-[120px]" />
        <Skeleton className="h-3 w-20" />
      </div>
      <Skeleton className="h-8 w-4" />
    </div>
  )
