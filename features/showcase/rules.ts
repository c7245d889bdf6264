import type { JsDialog } from '../../api'
import type { Json } from '../../api/exact-json'
import { record } from '../../api/read'

/** What a press on an item does. The numbers are those of its editor's steps. */
export const ShowcaseItemKind = {
  PEER: 0,
  URL: 1,
  PAGE: 2,
  TEXT: 3,
  PHONE: 4,
  VIDEO: 5,
  AUDIO: 6,
  FILE: 7,
  STREAM: 8,
} as const
export type ShowcaseItemKind = (typeof ShowcaseItemKind)[keyof typeof ShowcaseItemKind]

export const PHONE = 'tel:'

export interface Media {
  type: 'video' | 'audio' | 'file'
  fileId: string
  accessHash: string
  name: string
  size: number
  /** Of a film: what it looks like before it plays. */
  preview?: string
}

export interface ItemLinks {
  uid: string
  url: string
  text: string
  has_internal_showcase: boolean
  live_stream_url: string
  media: Json | undefined
}

const MEDIA = { audio: ShowcaseItemKind.AUDIO, video: ShowcaseItemKind.VIDEO, file: ShowcaseItemKind.FILE }

/** The file that an item plays or hands out; null for none, or for one that can't be read. */
export function mediaOf({ media }: Pick<ItemLinks, 'media'>): Media | null {
  const { type, file_info, thumb } = record(media)
  const { id, access_hash, name, size } = record(file_info)
  if ((type !== 'video' && type !== 'audio' && type !== 'file') || !id) return null
  const { image } = record(thumb)
  return {
    type,
    fileId: String(id),
    accessHash: String(access_hash ?? '0'),
    name: String(name ?? ''),
    size: Number(size) || 0,
    ...(typeof image === 'string' && image && { preview: `data:image/jpeg;base64,${image.replace(/^data:[^,]*,/, '')}` }),
  }
}

export function getShowcaseItemKind(item: ItemLinks | null | undefined): ShowcaseItemKind {
  if (!item || item.uid) return ShowcaseItemKind.PEER
  if (item.url.startsWith(PHONE)) return ShowcaseItemKind.PHONE
  if (item.text) return ShowcaseItemKind.TEXT
  if (item.url) return ShowcaseItemKind.URL
  if (item.has_internal_showcase) return ShowcaseItemKind.PAGE
  const media = mediaOf(item)
  if (media) return MEDIA[media.type]
  return item.live_stream_url ? ShowcaseItemKind.STREAM : ShowcaseItemKind.PEER
}

/** Empty in an item whose press does something else: readers go by whichever field they find first. */
export const NO_ACTION = {
  uid: null,
  params: null,
  url: null,
  is_sso_enabled: null,
  text: null,
  has_internal_showcase: null,
  media: null,
  live_stream_url: null,
}

// Layouts: the proportions of the cells that stand side by side.

/** Width by height. */
const RATIOS = { ONE: 1, TWO: 2, THREE: 3, FOUR: 4, FIVE: 5, THREE_BY_FOUR: 3 / 4, HALF: 1 / 2, THIRD: 1 / 3 } as const
export type Cell = keyof typeof RATIOS

export const ratioOf = (cell: string): number => RATIOS[cell as Cell] ?? 1

export const splitGridType = (gridType: string): readonly string[] =>
  gridType === 'THREE_BY_FOUR' ? [gridType] : gridType.split('_').filter(Boolean)

export const ShowcaseRowType = { BANNER: 'ROW_TYPE_BANNER', SLIDER: 'ROW_TYPE_SLIDER', LIST: 'ROW_TYPE_LIST' } as const

/** The layouts on offer, each with the text that names it. */
export const BANNERS: readonly (readonly [gridType: string, text: string])[] = [
  ['ONE', 'oneInOne'],
  ['TWO', 'oneInTwo'],
  ['THREE', 'oneInThree'],
  ['FOUR', 'oneInFour'],
  ['FIVE', 'oneInFive'],
  ['THREE_BY_FOUR', 'oneThreeInFour'],
  ['ONE_ONE', 'twoOneInOne'],
  ['TWO_TWO', 'twoTwoInOne'],
  ['ONE_ONE_ONE', 'threeOneInOne'],
  ['ONE_ONE_ONE_ONE', 'fourOneInOne'],
  ['ONE_TWO', 'differentSize'],
  ['TWO_ONE', 'differentSize'],
  ['HALF', 'oneOneInTwo'],
  ['HALF_HALF', 'twoOneInTwo'],
  ['THIRD_THIRD_THIRD', 'threeOneInThree'],
]
const NOT_SLIDING = ['ONE_ONE_ONE_ONE', 'ONE_TWO', 'TWO_ONE']
export const SLIDERS = BANNERS.filter(([gridType]) => !NOT_SLIDING.includes(gridType))

/** The place of an item in the layout of its row. */
export function cellOf(
  { rows, items }: { rows: readonly { rid: string; grid_type: string }[]; items: readonly { rid: string; row_id: string }[] },
  { rid, row_id }: { rid: string; row_id: string },
): string {
  const cells = splitGridType(rows.find((row) => row.rid === row_id)?.grid_type ?? '')
  const place = items.filter((item) => item.row_id === row_id).findIndex((item) => item.rid === rid)
  return cells[place % cells.length] ?? 'ONE'
}

/** The whole slides. One that isn't complete, since somebody deleted an item of it, is for those who can take it away. */
export function slidesOf<Item>(items: readonly Item[], gridType: string, withIncomplete = false): Item[][] {
  const size = splitGridType(gridType).length || 1
  return Array.from({ length: Math[withIncomplete ? 'ceil' : 'floor'](items.length / size) }, (_, slide) =>
    items.slice(slide * size, (slide + 1) * size),
  )
}

// Pages. The root has no parent; "0" marks one that no item opens any more.

export const FREE = '0'

interface LinkedPage {
  rid: string
  parent_id: string
}

export const rootOf = <Page extends LinkedPage>(pages: readonly Page[]): Page | null => pages.find(({ parent_id }) => !parent_id) ?? null

/** Whether a row can go: none of its items may open a page that still holds something. */
export const canDeleteShowcaseRow = (
  rowItems: readonly { rid: string; has_internal_showcase: boolean }[],
  pages: readonly LinkedPage[],
  rows: readonly { showcase_id: string }[],
): boolean =>
  rowItems.every(({ rid, has_internal_showcase }) => {
    const page = has_internal_showcase && pages.find(({ parent_id }) => parent_id === rid)
    return !page || !rows.some(({ showcase_id }) => showcase_id === page.rid)
  })

// Roles.

export interface ShowcaseRole {
  id: string
  name: string
  /** Its id as the group's settings write it: readers of an item look for exactly that. */
  written: Json
}

export function readRoles(stored: string | undefined): ShowcaseRole[] {
  try {
    const roles: unknown = JSON.parse(stored || '[]')
    if (!Array.isArray(roles)) return []
    return roles.flatMap((role) =>
      role?.id === undefined ? [] : [{ id: String(role.id), name: String(role.name ?? ''), written: role.id }],
    )
  } catch {
    return []
  }
}

/** Numbers too count as texts here: that is how they are read back. */
export const writeRoleIds = (ids: readonly string[], roles: readonly ShowcaseRole[]): string[] =>
  ids.map((id) => (roles.find((role) => role.id === id)?.written ?? id) as string)

const shares = (ids: readonly string[], roles: readonly ShowcaseRole[]) => roles.some(({ id }) => ids.includes(id))

export const isVisible = ({ role_ids }: { role_ids: readonly string[] }, isAdmin: boolean, roles: readonly ShowcaseRole[]): boolean =>
  isAdmin || role_ids.length === 0 || shares(role_ids, roles)

/** The roles of an item that are gone. One for them alone is seen by nobody but administrators, until somebody takes them away from it. */
export const goneRoles = (
  { role_ids, edit_role_ids }: { role_ids: readonly string[]; edit_role_ids: readonly string[] },
  roles: readonly ShowcaseRole[],
): string[] => [...new Set([...role_ids, ...edit_role_ids])].filter((id) => !roles.some((role) => role.id === id))

/** Who may edit also sees. */
export function toggleRole(
  { role_ids, edit_role_ids }: { role_ids: readonly string[]; edit_role_ids: readonly string[] },
  id: string,
  right: 'see' | 'edit',
) {
  const without = (ids: readonly string[]) => ids.filter((one) => one !== id)
  if (right === 'see')
    return role_ids.includes(id)
      ? { role_ids: without(role_ids), edit_role_ids: without(edit_role_ids) }
      : { role_ids: [...role_ids, id], edit_role_ids }
  return edit_role_ids.includes(id)
    ? { role_ids, edit_role_ids: without(edit_role_ids) }
    : { role_ids: [...without(role_ids), id], edit_role_ids: [...edit_role_ids, id] }
}

/** The oldest: anybody may add people to a new one, and must not take the place of the organisation's own by it. */
export const firstShowcase = (dialogs: readonly Pick<JsDialog, 'type' | 'peer'>[]): number | null =>
  dialogs.reduce<number | null>(
    (first, { type, peer }) => (type === 'showcase' && (first === null || peer.peer.id < first) ? peer.peer.id : first),
    null,
  )
