import { useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { useLocation, useNavigate } from 'react-router'
import { conversations, shownList } from '../../../app/chat/dialogs'
import { SidebarStore } from '../../../app/frame/sidebar'
import { useSelected } from '../../../app/state'
import { capital } from '../../../app/texts'
import { cx } from '../../kit/components/cx'
import { categoriesOf, countCategory, readCounts } from './categories'

/** Narrows the list to one kind of conversation. The address holds the choice. */
export function FiltersBar({ networkId }: { networkId: number | null }) {
  const isInNetwork = networkId !== null
  const intl = useIntl()
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const chosen = useSelected(SidebarStore, (sidebar) => (isInNetwork ? sidebar.networkCategory : sidebar.mainCategory))
  // The order follows use from one start to the next: chips that move under the pointer would be missed.
  const [counts] = useState(readCounts)
  const categories = useSelected(conversations, (all) => {
    const dialogs = [...(all?.values() ?? [])]
    return categoriesOf(isInNetwork ? dialogs.filter(({ parentId }) => parentId === networkId) : dialogs, counts, chosen)
  })
  const row = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the chosen one is found by its mark
  useEffect(() => {
    row.current?.querySelector('[aria-pressed="true"]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [chosen])
  // The list may be here a moment sooner than all conversations: it would move under the first press.
  const hasRows = useSelected(shownList, (list) => Boolean(list?.length))
  if (categories.length < 3 && chosen === 'all' && !hasRows) return null

  const choose = (category: string) => {
    countCategory(category)
    void navigate(category === 'all' ? pathname : `${pathname}?category=${category}`, { replace: true })
  }
  return (
    <div
      ref={row}
      data-testid="filters-bar"
      role="toolbar"
      onKeyDown={(event) => {
        const way = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
        const chips = [...event.currentTarget.querySelectorAll('button')]
        const from = chips.indexOf(document.activeElement as HTMLButtonElement)
        if (!way || from < 0) return
        event.preventDefault()
        chips[from + way * (getComputedStyle(event.currentTarget).direction === 'rtl' ? -1 : 1)]?.focus()
      }}
      className="no-scrollbar flex shrink-0 gap-1.5 overflow-x-auto px-3 pt-1 pb-2"
      onWheel={({ currentTarget, deltaX, deltaY }) => {
        // A mouse has one wheel, and this row has nowhere to go but sideways.
        if (!deltaX) currentTarget.scrollLeft += getComputedStyle(currentTarget).direction === 'rtl' ? -deltaY : deltaY
      }}
    >
      {categories.map((category) => (
        <button
          key={category}
          type="button"
          aria-pressed={category === chosen}
          tabIndex={category === chosen ? 0 : -1}
          data-testid={`filter-${category}`}
          onClick={() => choose(category)}
          className={cx(
            'h-8 shrink-0 rounded-full px-3.5 text-sm transition-colors',
            category === chosen
              ? 'bg-primary text-primary-contrastText'
              : 'bg-background-backgroundLight text-typo-secondary hover:text-typo-primary',
          )}
        >
          {capital(intl.formatMessage({ id: `filtersBar.${category}` }))}
        </button>
      ))}
    </div>
  )
}
