/*
 * Builds one meeting group in which tags, meetings, agenda items and approvals are all items of
 * the same group, tied together by row ids written as strings. The order of creation therefore
 * matters: tags before the meetings that carry them, a meeting before its agenda, an agenda item
 * before the approval that cites it. Meeting dates are counted from today's midnight, while the
 * scene's clock is moved separately with ago. The bot is inserted first, because the group lists
 * it as a member.
 */
import type { MessageRow } from '../messages'
import { randomLong } from '../service'
import type { Person, Scene } from './scene'

interface Team {
  sara: Person
  daniel: Person
  maryam: Person
  omid: Person
  negar: Person
  pooya: Person
}

const HOUR = 3_600_000
const DAY = 24 * HOUR

/** A group for meetings: one to come, one that was put off, and one whose minutes wait for signatures. */
export function seedMeetings(scene: Scene, { sara, daniel, maryam, omid, negar, pooya }: Team): void {
  // The bot's created time is whatever the clock shows on entry, since ago is first called on the
  // next line.
  const bot = inviter(scene)
  // Read before the scene is set back for the group, so that the meeting dates below count from
  // the present and not from two weeks ago.
  const now = scene.ago(0).service.now()
  const group = scene.ago(24 * 14).group('MEETING', 'جلسه‌های دفتر', [sara, maryam, daniel, omid, negar, pooya, bot], {
    about: 'جلسه‌ها، دستور هر کدام و آنچه تصویب شد',
  })
  scene.role(group, maryam, 'admin')
  scene.role(group, pooya, 'guest')
  // setHours returns the timestamp of local midnight, and at adds whole days and hours to it. So
  // at(1, 10) is ten in the morning tomorrow, and at(-3, 10) is midnight minus 259,200,000 plus
  // 36,000,000 ms, ten in the morning three days back.
  const today = new Date(now).setHours(0, 0, 0, 0)
  const at = (days: number, hour: number) => today + days * DAY + hour * HOUR
  // One counter for every kind of item in this group, so no two of them share a sort_key. The key
  // is written after the data and would win over one given there.
  let key = now
  const idOf = (row: MessageRow) => `${row.rid}`
  const item = (who: Person, kind: string, data: object) => scene.item(group, who, kind, { ...data, sort_key: `${++key}` })

  const tag = (title: string, color: string) => item(sara, 'admin_tag', { title, color })
  // Destructuring follows the order of creation. The rows are needed as such, because meetings
  // store their ids.
  const [weekly, client, site] = [tag('هفتگی', '#1e88e5'), tag('کارفرما', '#8e24aa'), tag('Site', '#f4511e')]
  // Fields in more come last and replace the defaults: the library review ends up with type 0 and
  // status 3, while the weekly meeting keeps type 1 and status 0. People are stored by id only.
  const meeting = (who: Person, title: string, people: Person[], more: object) =>
    item(who, 'admin_meeting', { title, status: 0, type: 1, member_user_ids: people.map(({ id }) => id), ...more })

  scene.ago(24 * 4)
  // The people appear twice, as member_user_ids and again in user_info with role and presence.
  // Keep the two in step when changing who took part.
  const last = meeting(maryam, 'بازبینی طرح کتابخانه', [sara, maryam, daniel, omid], {
    date: at(-3, 10),
    duration: 90,
    type: 0,
    location: 'سالن بزرگ، طبقهٔ دوم',
    status: 3,
    isFinalized: true,
    note: 'نقشه‌های مرحلهٔ دوم و تصمیم دربارهٔ پله',
    tags: [idOf(client)],
    user_info: [
      { id: maryam.id, roles: 'ADMIN', presence_status: 'PRESENT' },
      { id: sara.id, roles: 'SECRETARY', presence_status: 'PRESENT' },
      { id: daniel.id, roles: 'GUEST', presence_status: 'PRESENT' },
      { id: omid.id, roles: 'GUEST', presence_status: 'ABSENT' },
    ],
  })
  // Kept for the approval, which refers to this agenda item as well as to the meeting. The second
  // agenda item is not referred to again.
  const stairs = item(maryam, 'admin_agenda', { meeting_id: idOf(last), title: 'پلهٔ اصلی', duration: 40, member_user_ids: [omid.id] })
  item(maryam, 'admin_agenda', { meeting_id: idOf(last), title: 'Reading terrace', duration: 30, member_user_ids: [daniel.id] })
  // The approval has its own people, Omid and Negar, and Negar is not among the members of the
  // meeting itself. The inner spread only groups the fields on one line and changes nothing in the
  // result.
  item(sara, 'admin_approval', {
    ...{ meeting_id: idOf(last), agenda_id: idOf(stairs), due_date: at(6, 17), member_user_ids: [omid.id, negar.id] },
    title: 'پله فلزی ساخته می‌شود',
    description: 'نقشهٔ کارگاهی تا پایان هفته',
  })
  scene.say(group, daniel, 'I will send the model photos tonight.', { parent: last })
  scene.say(group, maryam, 'ممنون. صورت‌جلسه را همین‌جا امضا کنید.', { parent: last })
  // Written straight to the store, so the chat key has to be spelled out here: the letter g and
  // the group id. The code sits in the statement itself, which leaves three placeholders for chat,
  // row and user.
  scene.service.store.run(`INSERT INTO reactions (chat, rid, code, user) VALUES (?, ?, '👍', ?)`, `g${group.id}`, last.rid, maryam.id)

  scene.ago(26)
  const next = meeting(sara, 'جلسهٔ هفتگی دفتر', [sara, maryam, daniel, omid, negar], {
    date: at(1, 10),
    duration: 60,
    link: 'meet.example.com/kaj-weekly',
    tags: [idOf(weekly)],
  })
  // Its row is kept so that Sara's answer can hang under the agenda item, while Negar's question
  // hangs under the meeting.
  const exhibition = item(sara, 'admin_agenda', {
    ...{ meeting_id: idOf(next), title: 'نمایشگاه پاییز', duration: 20, member_user_ids: [negar.id, sara.id] },
    description: 'غرفه، پوستر و فهرست مهمانان',
  })
  item(sara, 'admin_agenda', { meeting_id: idOf(next), title: 'بودجهٔ مهر', duration: 15, member_user_ids: [maryam.id] })
  scene.say(group, negar, 'چاپ پوستر را هم بگذاریم در دستور؟', { parent: next })
  scene.say(group, sara, 'بله، زیر نمایشگاه پاییز می‌آید.', { parent: exhibition })

  // The only meeting here with two tags and with coordinates, which are given as strings.
  meeting(daniel, 'Site visit: Riverside Library', [daniel, sara, omid], {
    ...{ date: at(8, 9), duration: 120, type: 0, location: 'Gate 2, Riverside Road', tags: [idOf(site), idOf(client)] },
    location_coordinates: { latitude: '35.7219', longitude: '51.3347' },
  })
  meeting(maryam, 'ناهار با شهرداری', [maryam, sara], { status: 2, type: 0, date: at(-1, 13), duration: 60, location: 'رستوران باغ' })
  // Sara is left out, so this function sets no read mark for her.
  for (const who of [maryam, daniel, omid, negar, pooya]) scene.read(who, group)
}

/** Clients know by its number who invites people from outside. */
function inviter({ service }: Scene): Person {
  // The id is fixed rather than drawn by the store, and the same object serves as a member of the
  // group, so the row and the returned person must agree on it.
  const bot = { id: 544977440, name: 'دعوت به جلسه' }
  // Five values fill the placeholders in column order: id, hash, name, about and created. Nick and
  // is_bot are literals in the statement, so a new column must be added in the matching place in
  // both lists.
  service.store.run(
    `INSERT INTO users (id, hash, name, nick, about, created, is_bot) VALUES (?, ?, ?, 'meeting_invitations', ?, ?, 1)`,
    ...[bot.id, randomLong(), bot.name, 'از بیرون گروه هم می‌توان به جلسه دعوت کرد.', service.now()],
  )
  return bot
}
