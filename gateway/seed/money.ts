/*
 * Seeds money and work: a cash book group of its own, and tasks, a payment and working hours for a
 * workgroup that the caller passes in. In the cash book the categories, tags and sources are made
 * first, because each transaction refers to them by row id. The two exported functions are
 * independent of each other and share only the type of their cast and the length of a day. Both
 * write through the scene, apart from one direct update of the workgroup's counter.
 */
import { LongValue, MapValueItem } from '../../engine/schema/structs'
import type { GroupRow } from '../groups'
import type { MessageRow } from '../messages'
import type { Person, Scene } from './scene'

/**
 * Lets each function state by name just the people it uses; a caller may pass an object that holds
 * more.
 */
type Team<Name extends string> = Record<Name, Person>

const DAY = 86_400_000

/** The studio's petty cash: half a year of income and expenses, with a question under one of them. */
export function seedCashBook(
  scene: Scene,
  { sara, daniel, maryam, hanieh, pooya }: Team<'sara' | 'daniel' | 'maryam' | 'hanieh' | 'pooya'>,
): void {
  const cash = scene.ago(24 * 26).group('FINANCE', 'تنخواه استودیو', [hanieh, sara, daniel, maryam, pooya], {
    about: 'هزینه‌های روزانه و دریافتی‌های کوچک. رسیدها را زیر هر تراکنش بگذارید.',
    ext: [MapValueItem({ key: 'meta-currency', value: LongValue({ value: 365n }) })],
  })
  scene.role(cash, sara, 'admin')
  scene.role(cash, pooya, 'guest')
  // Fixed once and used for the sort keys only. Transactions read the clock again, because it is
  // moved before they are added.
  const now = scene.service.now()
  let place = 0
  const add = (kind: string, data: object) => scene.item(cash, hanieh, kind, { sort_key: `${now + ++place}`, ...data })
  // Categories and tags are the same kind of item, admin_tag, and differ by type alone: CAT_IN and
  // CAT_OUT against TAG.
  const category = (title: string, type: 'CAT_IN' | 'CAT_OUT') => add('admin_tag', { title, type })
  const tag = (title: string, color: string) => add('admin_tag', { title, type: 'TAG', color })
  const source = (title: string, type: 'BANK' | 'CASH', card_num = '') => add('admin_source', { title, type, card_num, account_num: '' })
  // Array elements are evaluated from left to right, so the keys run on over these four lines:
  // design gets now + 1, course now + 2, print now + 3, and so on up to box with now + 10.
  const [design, course] = [category('طراحی', 'CAT_IN'), category('کلاس ماکت', 'CAT_IN')]
  const [print, kitchen, travel] = [category('چاپ', 'CAT_OUT'), category('آشپزخانه', 'CAT_OUT'), category('رفت‌وآمد', 'CAT_OUT')]
  const [urgent, fair, receipt] = [tag('فوری', '#e53935'), tag('نمایشگاه پاییز', '#3949ab'), tag('رسید دارد', '#7cb342')]
  const [bank, box] = [source('حساب پاسارگاد', 'BANK', '5022 2910 0000 1234'), source('صندوق دفتر', 'CASH')]

  // The sign of the amount chooses the type and only its size is stored: -6_200_000 becomes OUT
  // with 6200000, and zero would count as OUT. The date goes back daysAgo days from the clock at
  // the time of the call. A null kind leaves category_id out. Fields in more come last, so a tag
  // list given there replaces the empty one. These rows are not made with add and carry no
  // sort_key.
  const move = (
    daysAgo: number,
    who: Person,
    amount: number,
    title: string,
    kind: MessageRow | null,
    from: MessageRow,
    more: object = {},
  ) =>
    scene.item(cash, who, 'transaction', {
      title,
      transaction_date: `${scene.service.now() - daysAgo * DAY}`,
      type: amount > 0 ? 'IN' : 'OUT',
      amount: Math.abs(amount),
      source_id: `${from.rid}`,
      tag_ids: [],
      ...(kind && { category_id: `${kind.rid}` }),
      ...more,
    })
  // Gives an object rather than a list, so it can be passed as more directly or spread beside
  // other fields, as the invoice below does.
  const tags = (...chosen: MessageRow[]) => ({ tag_ids: chosen.map(({ rid }) => `${rid}`) })
  // Must stay above the transactions, since each of them counts its days back from this clock.
  scene.ago(24 * 5)
  move(170, hanieh, 48_000_000, 'پیش‌پرداخت طرح کتابخانهٔ کنار رود', design, bank)
  move(150, maryam, -6_200_000, 'تعمیر قهوه‌ساز', kitchen, box)
  move(121, daniel, -3_450_000, 'Taxi and train to the steel works', travel, box, { member_user_ids: [daniel.id] })
  move(95, hanieh, 22_500_000, 'کلاس ماکت، گروه تابستان', course, bank)
  move(64, sara, -9_800_000, 'چاپ پوسترهای بزرگ', print, bank, tags(fair, receipt))
  // No category fits this one, hence the null; it still needs a source, which the signature
  // requires.
  move(40, daniel, -1_250_000, 'Balsa wood, 2 mm and 5 mm', null, box, tags(receipt))
  move(33, hanieh, 31_000_000, 'قسط دوم کتابخانه', design, bank, tags(receipt))
  // Kept as the parent of the question and answer below. It takes its three tags and its member
  // through one object.
  const sheets = move(9, sara, -18_400_000, 'فاکتور چاپ‌خانه برای نمایشگاه', print, bank, {
    ...tags(fair, urgent, receipt),
    member_user_ids: [hanieh.id],
  })
  move(4, maryam, -2_100_000, 'میوه و چای هفته', kitchen, box)
  move(2, daniel, 4_000_000, 'Two places in the model class', course, box)
  scene.ago(7)
  scene.say(cash, sara, 'رسیدش را بعدازظهر می‌آورم.', { parent: sheets })
  scene.say(cash, hanieh, 'ممنون، تا آن موقع پرداختش می‌کنم.', { parent: sheets, after: 12 })
  // Pooya, the guest, gets no read mark.
  for (const who of [sara, daniel, maryam, hanieh]) scene.read(who, cash)
}

/** What the people of a workgroup have to do, have paid, and when they worked. */
export function seedWork(scene: Scene, group: GroupRow, { sara, daniel, shirin }: Team<'sara' | 'daniel' | 'shirin'>): void {
  // From and to are minutes after local midnight. setHours accepts more than 59 minutes and
  // carries the rest into hours, so 17 * 60 + 30 = 1050 becomes 17:30. Each end works on a fresh
  // copy of the day, because setHours changes the date it is called on.
  const hours = (who: Person, daysAgo: number, from: number, to: number, miscellaneous_duration: number, description = '') => {
    const day = new Date(scene.service.now() - daysAgo * DAY)
    const [start_date, end_date] = [from, to].map((minutes) => `${new Date(day).setHours(0, minutes, 0, 0)}`)
    scene.item(group, who, 'time_track', { start_date, end_date, miscellaneous_duration, description })
  }
  scene.ago(50)
  // These numbers are given by hand and have to stay unique within the group.
  scene.item(group, shirin, 'task', { num: 1, _title: 'سفارش چوب بالسا', _status: 'DONE', _description: '' })
  scene.item(group, daniel, 'task', { num: 2, _title: 'Sharpen the blades of the small cutter', _status: 'DOING', _description: '' })
  scene.item(group, sara, 'task', { num: 3, _title: 'برچسب زدن قفسه‌ها', _status: 'NOT_STARTED', _description: 'فارسی و انگلیسی' })
  // A payment, not a task: it takes no num and leaves the counter below alone.
  scene.item(group, daniel, 'transaction', { amount: '850000', title: 'Glue and sandpaper', type: 'OUT' })
  hours(daniel, 1, 9 * 60, 17 * 60 + 30, 30, 'Roof of the reading terrace')
  hours(shirin, 1, 8 * 60 + 15, 13 * 60, 0)
  // Equals the highest num above. Adding a fourth task means raising this as well, as nothing here
  // counts them.
  scene.service.store.run('UPDATE groups SET counter = 3 WHERE id = ?', group.id)
  scene.read(sara, group)
}
