/*
 * Fills one group with JSON items that form a tree: a page holds rows, and a row holds its
 * entries. Each child names its parent's rid in its data and also hangs under it as a message, so
 * parents have to be stored first. One entry of the first page opens a second page, built the same
 * way. The owner writes everything.
 */
import type { GroupRow } from '../groups'
import type { MessageRow } from '../messages'
import { DUSK, landscape, MORNING, NIGHT } from './pictures'
import type { Person, Scene } from './scene'

/**
 * People and groups share the uid field, and bit 32 tells them apart: group 5 becomes 4294967301,
 * while a person's id goes in bare.
 */
const groupLink = (id: number) => String((1n << 32n) | BigInt(id))

/** The office's storefront: pictures to swipe through, banners, people, and a page inside. */
export function seedShowcase(scene: Scene, [owner, ...others]: [Person, ...Person[]], groups: readonly GroupRow[]): void {
  const group = scene.ago(24 * 20).group('SHOWCASE', 'ویترین کاج', [owner, ...others], { about: 'آنچه همه باید دم دست داشته باشند' })
  // Raised by one before each item, so sort keys follow the order of the calls below; reordering
  // those calls reorders the showcase.
  let key = scene.service.now()
  const item = (kind: string, data: object, parent?: MessageRow) =>
    scene.item(group, owner, kind, { ...data, sort_key: `${++key}` }, parent)
  const page = (title?: string, opener?: MessageRow) =>
    item('admin_showcase', { ...(title && { title }), ...(opener && { parent_id: `${opener.rid}` }) })
  const row = (on: MessageRow, type: string, grid_type: string, title = '', more: object = {}) =>
    item('admin_row', { showcase_id: `${on.rid}`, type: `ROW_TYPE_${type}`, grid_type, title, is_enabled: true, ...more }, on)
  const place = (on: MessageRow, data: object) => item('admin_row_item', { row_id: `${on.rid}`, ...data }, on)
  // Only the big picture is stored; its small version is not used here. Both ids go as text, which
  // keeps every digit of a 64-bit number in JSON.
  const picture = (...painted: Parameters<typeof landscape>) => {
    const { fileId, accessHash } = scene.service.files.add(owner.id, 'picture.png', landscape(...painted).bytes)
    return { image_id: `${fileId}`, access_hash: `${accessHash}` }
  }

  const root = page()
  const slider = row(root, 'SLIDER', 'TWO', 'نمایشگاه پاییز')
  // The flag announces a page inside; the page itself comes further down and names this entry as
  // its opener.
  const exhibition = place(slider, { ...picture(960, 480, DUSK, 1), has_internal_showcase: true })
  place(slider, { ...picture(960, 480, MORNING, 3), url: 'https://example.com/riverside-library' })
  const banners = row(root, 'BANNER', 'ONE_TWO')
  place(banners, { ...picture(480, 480, NIGHT, 2), text: 'در پشتی هر روز ساعت هشت باز می‌شود.\nThe side door opens at eight.' })
  // Needs at least one group; an empty list fails here.
  place(banners, { ...picture(960, 480, MORNING, 5), uid: groupLink(groups[0]!.id) })
  const people = row(root, 'LIST', '', 'از چه کسی بپرسم؟', { desc: 'Who knows what in the office' })
  for (const { id } of others) place(people, { uid: `${id}` })
  for (const { id } of groups) place(people, { uid: groupLink(id) })

  const inside = page('نمایشگاه پاییز', exhibition)
  place(row(inside, 'BANNER', 'THREE'), { ...picture(960, 320, DUSK, 4), text: 'غرفهٔ ۱۲، از شنبه تا چهارشنبه، ساعت ۱۰ تا ۱۸' })
  const views = row(inside, 'BANNER', 'ONE_ONE', 'طرح‌ها')
  place(views, picture(480, 480, DUSK, 6))
  place(views, picture(480, 480, NIGHT, 7))
}
