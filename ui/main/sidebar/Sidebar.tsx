/*
 * Puts the side bar together and decides which rows its list gets. The address tells the network
 * or organisation; stores hold the conversations, the search and the selection. `entered` ties the
 * top bar to the rows: Enter in the field sets it, and an effect in `Rows` waits until a fitting
 * row is there, opens it and sets it back to null. As long as it is set, its own query makes the
 * rows, so what is typed after Enter can't change who is opened.
 */
import { useDeferredValue, useEffect, useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { useLocation, useNavigate } from 'react-router'
import { Api } from '../../../api'
import { useContacts } from '../../../app/account/live'
import { showsMessages } from '../../../app/chat/conversation'
import { conversations, shownList, useCurrentPeer } from '../../../app/chat/dialogs'
import { peerSearch } from '../../../app/chat/search'
import { SidebarStore } from '../../../app/frame/sidebar'
import { openModal } from '../../../app/modals'
import { useGroup } from '../../../app/peers/live'
import { isOrganRoute, routeNetworkId, routeOrganId } from '../../../app/peers/routes'
import { useSelected, useStore } from '../../../app/state'
import { openMessageSearch } from '../../conversation/search/search'
import { Button } from '../../kit/components/Button'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { Heard } from '../../kit/components/Heard'
import { SkeletonRows } from '../../kit/components/Skeleton'
import { SearchIcon } from '../../kit/icons'
import { typeAhead } from '../../kit/page/early-keys'
import { distanceOf } from '../../kit/text/search'
import { useCreateGroup } from '../rail/use-create-group'
import { FiltersBar } from './FiltersBar'
import { NetworkHeader } from './NetworkHeader'
import { RecentList } from './RecentList'
import { listRows, nameOf, searchRows } from './rows'
import { SelectionBar } from './SelectionBar'
import { SelectionStore } from './selection'
import { type Entered, TopBar } from './TopBar'
import { useOffered } from './use-offered'
import { useOpenRow } from './use-open-row'

/** The list of conversations with what finds and narrows it. */
export function Sidebar() {
  const { pathname } = useLocation()
  const navigate = useNavigate()
  // The network's id goes before the organisation's. Without either, `Number` gives NaN or 0 and
  // both become null, which stands for the list outside of networks.
  const parentId = Number(routeNetworkId(pathname) ?? routeOrganId(pathname)) || null
  const parent = useGroup(parentId)
  const isGone = parent?.isDeleted === true
  // What was in it lies outside of it now.
  useEffect(() => {
    // Cuts the first such part out of the path: `/im/n12/g5` becomes `/im/g5`. Replacing the entry
    // keeps Back from returning to the deleted group.
    if (isGone) void navigate(pathname.replace(/\/[no]\d+/, ''), { replace: true })
  }, [isGone, pathname, navigate])
  const hasSelection = useStore(SelectionStore).length > 0
  // Spaces alone are no search. This follows the field at once, while the rows may lag behind it.
  const isSearching = useStore(peerSearch).query.trim() !== ''
  const [entered, setEntered] = useState<Entered | null>(null)
  return (
    <aside className="flex h-full min-w-0 flex-col bg-background-backgroundPaper">
      {hasSelection ? <SelectionBar /> : <TopBar entered={entered} onEnter={setEntered} />}
      {parent && <NetworkHeader group={parent} />}
      {!isOrganRoute(pathname) && !isSearching && <FiltersBar networkId={parentId} />}
      <Rows parentId={parentId} parentName={parent?.name ?? null} entered={entered} onEntered={setEntered} />
    </aside>
  )
}

function Rows({
  parentId,
  parentName,
  entered,
  onEntered,
}: {
  parentId: number | null
  parentName: string | null
  entered: Entered | null
  onEntered: (entered: null) => void
}) {
  const intl = useIntl()
  const shown = useStore(shownList)
  const all = useStore(conversations)
  const search = useStore(peerSearch)
  const contacts = useContacts()
  const open = useOpenRow()
  // Inside and outside of networks the choice is kept separately. It is also part of the list's
  // name, so `null all` and `7 all` each keep their own scroll position.
  const category = useSelected(SidebarStore, (sidebar) => (parentId === null ? sidebar.mainCategory : sidebar.networkCategory))
  const offered = useOffered(parentId)
  // Lets React draw the field first and work out the rows for the new words after it, so typing
  // stays quick with many conversations.
  const lateQuery = useDeferredValue(search.query.trim())
  const query = entered?.query ?? lateQuery

  const rows = useMemo(() => {
    if (!query) return listRows(shown ?? [], offered)
    const known = [...(all?.values() ?? [])]
    return searchRows({
      query,
      // A search goes through everything, whichever category is chosen.
      dialogs: parentId === null ? known : known.filter((dialog) => dialog.parentId === parentId),
      offered,
      contacts,
      found: search.results,
      network: parentName,
      // Undefined for people and for groups that `Api.getGroup` doesn't find.
      typeOf: ({ peerInfo: { peer } }) => (peer.type === 'group' ? Api.getGroup(peer.id)?.type : undefined),
    })
  }, [query, shown, all, offered, contacts, search.results, parentId, parentName])

  // Whoever isn't known here is only just being looked for.
  useEffect(() => {
    // The effect runs again whenever the rows or the search change, so an Enter that came too
    // early simply waits for a later run.
    if (!entered) return
    // Emptied meanwhile, or another row was pressed.
    if (entered.query !== search.query.trim()) return onEntered(null)
    const distance = distanceOf(entered.query)
    // Headers can't be opened. Of the rest, the first one near enough in name wins. Only when the
    // service has finished may the top row be taken whatever its name.
    const found = rows.filter(({ kind }) => kind !== 'header')
    // Not an Alireza for "Reza", who may only just be coming: while the service looks, those it found for fewer letters still stand there.
    const first =
      found.find((row) => distance(nameOf(row)) < 3 && !(search.isSearching && row.kind === 'peer')) ??
      (search.isSearching ? undefined : found[0])
    if (first) {
      // What is typed from here on is for the conversation.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
      // If the field had the keyboard, the blur has already made the top bar reset `entered`. This
      // run still holds the old value, so the text in `next` isn't lost.
      open(first)
      typeAhead(entered.next)
    } else if (search.isSearching) return
    else if (entered.next) peerSearch.setQuery(search.query + entered.next)
    // Reached after opening and also when the finished search found nobody. In that case the text
    // typed after Enter has joined the query: "Kaz" and "em" go on as a search for "Kazem".
    onEntered(null)
  }, [entered, rows, search.query, search.isSearching, open, onEntered])

  // Rows that are there already are shown even while the service is still looking; the screens
  // below are for an empty list.
  if (rows.length > 0)
    return (
      <>
        {query && <SearchHere query={query} />}
        <RecentList rows={rows} open={open} networkName={parentName ?? ''} name={query ? undefined : `${parentId} ${category}`} />
      </>
    )
  // `shown` is missing until the list is known. An empty list is not missing and goes on to the
  // next line.
  if (!query && !shown) return <SkeletonRows />
  if (!query) return <NoDialogs isInNetwork={parentId !== null} category={category} />
  // Has to come before the message about no results, which would be too early while an answer may
  // still arrive.
  if (search.isSearching) return <EmptyScreen isBusy />
  return (
    <>
      <SearchHere query={query} />
      <EmptyScreen
        picture={<SearchIcon color="disabled" className="w-12" />}
        text={<Heard>{intl.formatMessage({ id: search.failure ?? 'sidebar.recents.noSearchResult' })}</Heard>}
      />
    </>
  )
}

/** The ways to a first conversation. Those with contacts stand outside of networks. */
function NoDialogs({ isInNetwork, category }: { isInNetwork: boolean; category: string }) {
  const intl = useIntl()
  // May be empty, and then the button for it is left out.
  const createGroup = useCreateGroup()
  // What is made in an organisation lies outside of it.
  const isInOrgan = isOrganRoute(useLocation().pathname)
  // An empty category doesn't mean that there are no conversations at all, so the buttons for a
  // first one are offered only under 'all'.
  if (category !== 'all') return <EmptyScreen text={intl.formatMessage({ id: 'mediaGird.nothingToShow' })} />
  return (
    <EmptyScreen
      text={intl.formatMessage({ id: 'sidebar.recents.empty.first' })}
      action={
        <div className="flex flex-wrap justify-center gap-2">
          {!isInNetwork && (
            <Button variant="tonal" onPress={() => openModal('contacts')}>
              {intl.formatMessage({ id: 'menu.contacts' })}
            </Button>
          )}
          {createGroup && !isInOrgan && (
            <Button variant="tonal" onPress={createGroup}>
              {intl.formatMessage({ id: 'menu.createGroup' })}
            </Button>
          )}
        </div>
      }
    />
  )
}

/** The same words may stand in the messages of the conversation that is open. */
function SearchHere({ query }: { query: string }) {
  const intl = useIntl()
  const peer = useCurrentPeer()
  // Without an open conversation that shows messages there is nothing to search in.
  if (!peer || !showsMessages(peer)) return null
  return (
    <button
      type="button"
      data-testid="search-here"
      onClick={() => {
        // Hands the words over to the conversation's search; clearing the other one then brings
        // the plain list back.
        openMessageSearch(query)
        peerSearch.clear()
      }}
      className="mx-2 mb-1 flex min-h-11 shrink-0 items-center gap-3 rounded-xl px-3 text-start text-sm hover:bg-background-backgroundLight"
    >
      <SearchIcon color="primary" className="w-5" />
      <span className="min-w-0 flex-1">
        <span className="block truncate text-typo-primary">{intl.formatMessage({ id: 'search.searching' }, { query })}</span>
        <span className="block truncate text-typo-secondary text-xs">{intl.formatMessage({ id: 'search.inDialog' })}</span>
      </span>
    </button>
  )
}
