/*
 * Shows one page of the kit at a time below a row of tabs, and keeps the address in step with the
 * choice. The address gives the first page and the light; later choices live in state.
 */
import { lazy, Suspense, useState } from 'react'
import { Tabs } from '../kit/components/Tabs'
import { Typography } from '../kit/components/Typography'
import { KitProvider } from '../kit/KitProvider'

/**
 * Each page is fetched when first drawn. Pages import Section from this module, and loading them
 * lazily keeps that circle harmless. The keys are also the tab labels and the values of 'page'.
 */
const pages = {
  palette: lazy(() => import('./Palette')),
  buttons: lazy(() => import('./Buttons')),
  icons: lazy(() => import('./IconTable')),
  parts: lazy(() => import('./Parts')),
  fields: lazy(() => import('./Fields')),
  dialogs: lazy(() => import('./Dialogs')),
  lists: lazy(() => import('./Lists')),
  emoji: lazy(() => import('./Emoji')),
  map: lazy(() => import('./Map')),
}
type Page = keyof typeof pages

/** `?page=fields&language=en&night` shows one page of the kit as it looks in that language and light. */
export function Preview({ language, messages }: { language: string; messages: Record<string, string> }) {
  const search = new URLSearchParams(location.search)
  const [page, setPage] = useState<Page>((search.get('page') as Page) ?? 'parts')
  // The cast above checks nothing, so an unknown name such as 'page=foo' ends here at parts.
  const Content = pages[page] ?? pages.parts
  return (
    <KitProvider language={language} messages={messages} isNight={search.has('night')}>
      <div className="main flex h-full flex-col">
        <Tabs
          aria-label="Pages"
          items={(Object.keys(pages) as Page[]).map((id) => ({ id, label: id }))}
          value={page}
          onChange={(next) => {
            search.set('page', next)
            // Keeps the language and night, and adds no history entry. It causes no redraw, hence
            // setPage.
            history.replaceState(null, '', `?${search}`)
            setPage(next)
          }}
        />
        <main className="min-h-0 flex-1 overflow-y-auto px-4 py-5 tablet:px-8">
          <Suspense fallback={null}>
            <Content />
          </Suspense>
        </main>
      </div>
    </KitProvider>
  )
}

export const Section = ({ title, children }: { title: string; children: React.ReactNode }) => (
  <section className="mb-8">
    <Typography variant="subtitle2" color="textSecondary" className="mb-3">
      {title}
    </Typography>
    {children}
  </section>
)
