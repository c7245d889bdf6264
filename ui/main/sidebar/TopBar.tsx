import { useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { useLocation } from 'react-router'
import { peerSearch } from '../../../app/chat/search'
import { SidebarStore } from '../../../app/frame/sidebar'
import { peerFromPath } from '../../../app/peers/routes'
import { useSelected, useStore } from '../../../app/state'
import { isOfInputMethod } from '../../composer/compose/keys'
import { IconButton } from '../../kit/components/IconButton'
import { SearchBar } from '../../kit/components/SearchBar'
import { useLayer } from '../../kit/hooks/layers'
import { useBreakpoint } from '../../kit/hooks/layout'
import { useNavigateKeepSearch } from '../../kit/hooks/router'
import { MenuIcon } from '../../kit/icons'
import { expectField } from '../../kit/page/early-keys'
import { MainDrawer } from '../drawer/MainDrawer'
import { HotkeyDefinitions, useScopedHotkeys } from '../hotkeys'

/** The words whose first finding is to be opened, and what was typed after them: it is for that conversation. */
export interface Entered {
  query: string
  next: string
}

/** The search field; on a phone, where there is no rail, also the way to the drawer. */
export function TopBar({ entered, onEnter }: { entered: Entered | null; onEnter: (entered: Entered | null) => void }) {
  const intl = useIntl()
  const { query, isSearching } = useStore(peerSearch)
  const isMobile = useBreakpoint() === 'mobile'
  const [isDrawerOpen, setDrawerOpen] = useState(false)
  const field = useRef<HTMLInputElement>(null)
  const hasConversation = peerFromPath(useLocation().pathname) !== null
  const isHome = useSelected(SidebarStore, ({ sidebarSelectedTab }) => sidebarSelectedTab === 'home')
  // Back leads from what was found to the whole list, before it leaves.
  useLayer(query !== '' && isHome && !hasConversation, { close: peerSearch.clear })
  const go = useNavigateKeepSearch()
  const isWanted = useRef(false)
  const takeKeyboard = () => {
    if (!isWanted.current || !field.current?.getClientRects().length) return
    isWanted.current = false
    field.current.focus()
  }
  const search = () => {
    isWanted.current = true
    takeKeyboard()
    if (!isWanted.current) return
    // Something else stands in the place of the list.
    go('/im')
    expectField()
  }
  // Also when only the list has come into sight.
  useEffect(takeKeyboard)
  useScopedHotkeys('all', [{ shortcut: HotkeyDefinitions.global.hotkeys.focusSearchbar, handler: search }])
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only passes the keyboard on from the field
    <div
      className="flex h-16 shrink-0 items-center gap-1 px-3"
      // Whoever does something else meanwhile stays there. With the whole window the field only seems to lose the keyboard.
      onBlur={({ target }) => target !== document.activeElement && onEnter(null)}
      onKeyDown={(event) => {
        // From the field straight into what was found.
        if (event.key === 'Enter' && event.target === field.current && !isOfInputMethod(event.nativeEvent)) {
          // The conversation's field may have the keyboard before the browser writes the line break.
          event.preventDefault()
          if (!entered && query.trim()) onEnter({ query: query.trim(), next: '' })
          return
        }
        if (event.key !== 'ArrowDown') return
        const list = event.currentTarget.parentElement?.querySelector<HTMLElement>('[role="listbox"]')
        if (!list || event.target !== field.current) return
        event.preventDefault()
        list.focus()
      }}
    >
      {isMobile && (
        <>
          <IconButton data-testid="drawerButton" aria-label={intl.formatMessage({ id: 'more' })} onPress={() => setDrawerOpen(true)}>
            <MenuIcon />
          </IconButton>
          <MainDrawer isOpen={isDrawerOpen} onClose={() => setDrawerOpen(false)} />
        </>
      )}
      <SearchBar
        ref={field}
        value={query + (entered?.next ?? '')}
        onChange={(typed) => {
          if (entered && typed.startsWith(query)) return onEnter({ ...entered, next: typed.slice(query.length) })
          onEnter(null)
          peerSearch.setQuery(typed)
        }}
        isBusy={isSearching}
        placeholder={intl.formatMessage({ id: 'search.placeholder' })}
        testId="search-input"
        className="flex-1"
      />
    </div>
  )
}
