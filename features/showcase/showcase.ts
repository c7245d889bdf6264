import { useMemo } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { Api, type JsGroup } from '../../api'
import { serviceNow } from '../../app/account/service-time'
import { useConversations } from '../../app/chat/dialogs'
import { attempt } from '../../app/features/items'
import { called, flag, groupItems, type Item, last, list, long, order, text, whole, wordsBy } from '../../app/features/plain-items'
import { ask, openModal } from '../../app/modals'
import { setting } from '../../app/peers/group'
import { useGroup } from '../../app/peers/live'
import { groupPeer, type UiPeer } from '../../app/peers/peer'
import { createValue, useStore } from '../../app/state'
import { useGoUp } from '../../ui/kit/hooks/router'
import {
  canDeleteShowcaseRow,
  FREE,
  firstShowcase,
  NO_ACTION,
  readRoles,
  rootOf,
  type ShowcaseRole,
  ShowcaseRowType,
  splitGridType,
} from './rules'

/** The parent 0 means something here: see `FREE`. */
const page = { parent_id: last(text), title: text, sort_key: order }
const row = {
  showcase_id: last(long),
  type: last(text),
  grid_type: last(text),
  title: text,
  desc: text,
  is_enabled: last(flag),
  sort_key: order,
}
const PRESS = 'modals.showcaseSliderItemAddOrUpdate.onClick'
const all = whole((stored) => stored)
const item = {
  row_id: last(long),
  sort_key: order,
  image_id: last(long),
  access_hash: last(text),
  // What a press on it does.
  uid: called(PRESS, long, () => null),
  url: text,
  is_sso_enabled: flag,
  text,
  has_internal_showcase: flag,
  media: called(PRESS, all, () => null),
  live_stream_url: text,
  params: called(PRESS, all, () => null),
  role_ids: list(text),
  edit_role_ids: list(text),
}

/** What was typed in the dialog of a row, or of one of its items. */
export const showcaseWords = wordsBy({ title: text, desc: text, text, url: text, live_stream_url: text })

export const showcaseItems = groupItems(
  { admin_showcase: page, admin_row: row, admin_row_item: item },
  { admin_row_item: { together: Object.keys(NO_ACTION) } },
)

export default showcaseItems.code

export type Page = Item<typeof page>
export type Row = Item<typeof row>
export type RowItem = Item<typeof item>

/** The first showcase that the user has. */
export function useShowcaseGroup(): JsGroup | null {
  const listed = firstShowcase(useConversations('showcase').filter(({ parentId }) => !parentId))
  return useGroup(listed ?? Api.getGroupsByType('showcase')[0]?.id ?? null)
}

export interface Showcase {
  peer: UiPeer
  group: JsGroup
  pages: readonly Page[]
  rows: readonly Row[]
  items: readonly RowItem[]
  /** The own user's; for who leads the group all there are. */
  roles: readonly ShowcaseRole[]
  isAdmin: boolean
}

/** Null until it was read. */
export function useShowcase(group: JsGroup): Showcase | null {
  const state = showcaseItems.use(group)
  return useMemo(
    () =>
      state && {
        peer: groupPeer(group.id),
        group,
        pages: state.admin_showcase,
        rows: state.admin_row,
        items: state.admin_row_item,
        roles: readRoles(setting(group, 'admin__user_roles')),
        isAdmin: group.canEditAdmins,
      },
    [state, group],
  )
}

/** Whether pages are being edited; it lasts from one to the next. */
const EditingStore = createValue(false)
export const useIsEditing = (): boolean => useStore(EditingStore)
export const setEditing = EditingStore.set

/** The conversation that is open beside the showcase, as the address ends with it. */
export const besideIt = (pathname: string): string => /\/[ug]-?\d.*$/.exec(pathname)?.[0] ?? ''

/** The page that the address names, null for the first one, the way to another, and the way back up. */
export function usePageAddress(): Record<'open' | 'goUp', (pageId: string | null) => void> & { pageId: string | null } {
  const { pathname } = useLocation()
  const navigate = useNavigate()
  const goUp = useGoUp()
  const pathOf = (pageId: string | null) => `/im/showcase${pageId ? `/page/${pageId}` : ''}${besideIt(pathname)}`
  return {
    pageId: /\/showcase\/page\/(-?\d+)/.exec(pathname)?.[1] ?? null,
    open: (pageId) => void navigate(pathOf(pageId)),
    goUp: (pageId) => goUp(pathOf(pageId), ''),
  }
}

/** The page that is open; the root where that one is gone. */
export const openPage = ({ pages }: Showcase, pageId: string | null): Page | null =>
  pages.find(({ rid }) => rid === pageId) ?? rootOf(pages)

/** Two people may have begun the first page at the same time: what stands on either is one page. */
export function rowsOf({ rows, pages }: Showcase, page: Page): readonly Row[] {
  const first = new Set(page.parent_id ? [] : pages.filter(({ parent_id }) => !parent_id).map(({ rid }) => rid))
  return rows.filter(({ showcase_id }) => showcase_id === page.rid || first.has(showcase_id))
}

export const itemsOf = ({ items }: Pick<Showcase, 'items'>, rowId: string): RowItem[] => items.filter(({ row_id }) => row_id === rowId)
export const pageOf = ({ pages }: Pick<Showcase, 'pages'>, itemId: string): Page | undefined =>
  pages.find(({ parent_id }) => parent_id === itemId)

// Changes.

let lastKey = 0
/** Later than any key before it, also for several made at once. */
const newKey = (): string => String((lastKey = Math.max(lastKey + 1, serviceNow())))

export function addPage(peer: UiPeer, parentId: string | null, title: string): void {
  const { sent } = showcaseItems.add(peer, 'admin_showcase', {
    sort_key: newKey(),
    ...(parentId !== null && { parent_id: parentId }),
    ...(title && { title }),
  })
  attempt(sent, title)
}

export function addItem(peer: UiPeer, rowId: string, fields: { uid?: string } = {}): void {
  attempt(showcaseItems.add(peer, 'admin_row_item', { row_id: rowId, sort_key: newKey(), ...fields }, { parent: rowId }).sent)
}

/** The empty places of a banner, or of one more slide. */
export function addCells(peer: UiPeer, rowId: string, gridType: string): void {
  for (const _ of splitGridType(gridType)) addItem(peer, rowId)
}

/** A new row is seen by those who edit the page alone, until it is switched on. */
export function addRow(peer: UiPeer, pageId: string, type: string, gridType: string): void {
  const fields = { showcase_id: pageId, type, grid_type: gridType, is_enabled: false, sort_key: newKey() }
  const texts = type === ShowcaseRowType.LIST ? { title: '', desc: '' } : {}
  const { rid, sent } = showcaseItems.add(peer, 'admin_row', { ...fields, ...texts }, { parent: pageId })
  attempt(sent)
  addCells(peer, rid, gridType)
}

/** Pages that no item opens any more can be chosen for another one. */
export async function detachPages(showcase: Pick<Showcase, 'peer' | 'pages'>, itemIds: readonly string[]): Promise<void> {
  const linked = showcase.pages.filter(({ parent_id }) => itemIds.includes(parent_id))
  await Promise.all(linked.map(({ rid }) => showcaseItems.change(showcase.peer, 'admin_showcase', rid, { parent_id: FREE })))
}

export async function removeItems(showcase: Showcase, rids: readonly string[]): Promise<void> {
  if (await showcaseItems.remove(showcase.peer, rids)) attempt(detachPages(showcase, rids))
}

/** Takes a row away with all that stands in it. */
export async function removeRow(showcase: Showcase, { rid, title }: Row): Promise<void> {
  const own = itemsOf(showcase, rid)
  if (!canDeleteShowcaseRow(own, showcase.pages, showcase.rows)) openModal('info', { textId: 'showcase.canNotDeleteRow' })
  else if (await ask('modals.confirm.deleteItem', { what: title, effects: [['itemsInside', own.length]] }))
    removeItems(showcase, [...own.map((one) => one.rid), rid])
}
