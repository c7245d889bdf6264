import { useEffect, useLayoutEffect, useRef } from 'react'
import { useLocation, useNavigate, useParams } from 'react-router'
import { Api } from '../../api'
import { getWhitebrandValues } from '../brand'
import { setting } from '../peers/group'
import { routeNetworkId, routeOrganId } from '../peers/routes'
import { bindDialogList } from './dialog-list'
import { join } from './join'
import { SidebarStore, type TabName } from './sidebar'
import { changeUi } from './ui'

const tabOf = (path: string): TabName => (path.includes('showcase') ? 'showcase' : path.includes('workspace') ? 'workspace' : 'home')
const showsDialog = (path: string): boolean => /\/[ug]-?\d/.test(path) || path.includes('showcase')

/** Keeps tab, colour and list in step with the address, which alone decides what is shown. */
export function followRoute(path: string, query: string, colorOf: (name: string) => string | undefined = () => undefined): void {
  const category = new URLSearchParams(query).get('category') ?? 'all'
  const network = routeNetworkId(path)
  const color = network ? setting(Api.getGroup(Number(network)), 'meta-network-color') : undefined
  changeUi({ isDialogShown: showsDialog(path), primaryColor: color ? (colorOf(color) ?? getWhitebrandValues().color) : undefined })
  SidebarStore.set({
    ...SidebarStore.getState(),
    sidebarSelectedTab: tabOf(path),
    [network ? 'networkCategory' : 'mainCategory']: category,
  })
  const organ = routeOrganId(path)
  bindDialogList(organ ? 'all' : category, network ?? organ)
}

/** For the main screen: follows the route, and carries out a join link. `colorOf` turns a network's colour name into a colour. */
export function useRouteState(colorOf?: (name: string) => string | undefined): void {
  const { pathname, search } = useLocation()
  const { token } = useParams()
  const navigate = useNavigate()
  const shown = useRef({ path: '/im', query: search })

  // Before anything is painted: the list must not show under the next address what belongs to the last one.
  useLayoutEffect(() => {
    // A join link is carried out over what was shown before.
    if (!token) shown.current = { path: pathname, query: search }
    const { path, query } = shown.current
    const network = routeNetworkId(path)
    if (network && !Api.getGroup(Number(network))) navigate(`/im${search}`, { replace: true })
    else followRoute(path, query, colorOf)
  }, [pathname, search, token, navigate, colorOf])

  useEffect(() => {
    if (!token) return
    // The link leaves the history at once, so that "back" doesn't join again.
    navigate(shown.current.path + shown.current.query, { replace: true })
    join(token, (path) => navigate(path + search))
  }, [token, search, navigate])
}
