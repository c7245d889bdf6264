/*
 * Seeds one project group whose tasks refer to lists, tags, people and, in one case, another task.
 * These references are row ids as strings, so lists and tags are created before the tasks, and the
 * stand before the task that depends on it. The running task number is written to the group's
 * counter once all tasks exist. A short discussion then hangs under the stand, and read marks come
 * last.
 */
import { BoolValue, MapValueItem, StringValue } from '../../engine/schema/structs'
import type { MessageRow } from '../messages'
import type { Person, Scene } from './scene'

interface Team {
  sara: Person
  daniel: Person
  maryam: Person
  omid: Person
  negar: Person
  pooya: Person
}

const DAY = 86_400_000

/** A project with lists, tags and tasks, and a discussion under one of them. */
export function seedProject(scene: Scene, { sara, daniel, maryam, omid, negar, pooya }: Team): void {
  const project = scene.ago(24 * 12).group('PROJECT', 'نمایشگاه پاییز', [sara, daniel, maryam, omid, negar, pooya], {
    about: 'غرفه، پوستر، ماکت و هر چه تا اول آبان باید آماده شود',
    ext: [
      MapValueItem({
        key: 'meta-special-fields',
        value: StringValue({ text: 'checklist,startDate,dueDate,taskNum,statusShow,taskListShow,relationship' }),
      }),
      MapValueItem({ key: 'meta-project-guest-can-send-message', value: BoolValue({ value: true }) }),
    ],
  })
  scene.role(project, maryam, 'admin')
  scene.role(project, pooya, 'guest')
  const { service } = scene
  // Read after the clock was set back for the group, so days and sort keys count from the
  // project's start and not from the present. With it day(0) is noon UTC of the starting day, and
  // day(6) is noon six days later.
  const now = service.now()
  /** A day is kept as noon of the world's clock. */
  const day = (later: number) => `${(Math.floor(now / DAY) + later + 0.5) * DAY}`
  const idOf = (row: MessageRow) => `${row.rid}`

  // Place is added to now, so the lists sort in the order written here. Tags count from 1 again,
  // which gives a tag and a list the same key, though they differ in kind.
  const list = (title: string, place: number) =>
    scene.item(project, sara, 'admin_list', { title, sort_key: `${now + place}`, text: 'ساخت فهرست جدید' })
  const [toDo, doing, done] = [list('برنامه', 1), list('در دست انجام', 2), list('انجام‌شده', 3)]
  const tag = (title: string, color: string, place: number) =>
    scene.item(project, sara, 'admin_tag', { title, color, sort_key: `${now + place}`, text: 'ساخت برچسب جدید' })
  const [print, build] = [tag('چاپ', '#e57373', 1), tag('ساخت', '#4f8ef5', 2)]

  // Raised before each use, so the five tasks below are numbered 1 to 5 in the order of the calls.
  let num = 0
  // The sort key is negative and falls with each task: with now at 1000 the first gets -1001 and
  // the second -1002, so in ascending numeric order the newest comes first. The lane is used
  // twice, as _list_id in the data and as the row passed to scene.item. Fields in more come last
  // and may replace any of the others.
  const task = (who: Person, lane: MessageRow, title: string, status: string, more: object = {}) =>
    scene.item(
      project,
      who,
      'task',
      { num: ++num, _title: title, _status: status, _list_id: idOf(lane), _sort_key: `${-now - num}`, text: 'ساخت کار جدید', ...more },
      lane,
    )
  // Kept because the model task points to it and the discussion hangs under it. The checklist is
  // stored as JSON text, not as an array, unlike the lists of members and tags.
  const stand = task(sara, doing, 'چیدمان غرفه', 'DOING', {
    _description: 'دو میز، یک ویترین، و راه عبور به پهنای دست‌کم ۱۲۰ سانتی‌متر',
    _start_date: day(6),
    _due_date: day(20),
    member_user_ids: [sara.id, omid.id],
    _tag_ids: [idOf(build)],
    _checklist: JSON.stringify([
      { title: 'اندازه‌گیری سالن', checked: true },
      { title: 'نقشهٔ برق', checked: false },
      { title: 'سفارش میزها', checked: false },
    ]),
  })
  task(negar, doing, 'پوستر اصلی', 'DOING', {
    _start_date: day(3),
    _due_date: day(9),
    member_user_ids: [negar.id],
    _tag_ids: [idOf(print)],
  })
  // Has no start or due date of its own; its place in time is given only in relation to the stand.
  task(daniel, toDo, 'Model of the reading terrace, 1:50', 'NOT_STARTED', {
    // Five days, from the day on which the stand is ready.
    _related_task_id: idOf(stand),
    _relationship_type: 2,
    _time_relationship_estimate: 5,
    member_user_ids: [daniel.id, pooya.id],
    _tag_ids: [idOf(build)],
  })
  task(sara, toDo, 'فهرست مهمانان شب افتتاح', 'NOT_STARTED', { member_user_ids: [maryam.id], _due_date: day(15) })
  task(maryam, done, 'اجارهٔ گالری', 'DONE', {
    _start_date: day(0),
    _due_date: day(5),
    admin_accepted: true,
    member_user_ids: [maryam.id],
  })
  // Has to follow the last task, when num is 5. A task added after this line would leave the
  // counter one behind.
  service.store.run('UPDATE groups SET counter = ? WHERE id = ?', num, project.id)

  scene.ago(22)
  // The assertion makes each entry a pair; without it who and text would both be typed as either a
  // person or a string.
  for (const [who, text] of [
    [omid, 'ستون وسط سالن را حساب کرده‌ای؟'],
    [sara, 'بله، ویترین همان‌جا می‌ایستد و ستون پشتش پنهان می‌شود.'],
    [daniel, 'Nice trick. I will bring the lights.'],
  ] as [Person, string][]) {
    scene.say(project, who, text, { after: 4, parent: stand })
  }
  // Omid, Negar and Pooya get no read mark, although Omid opens the discussion.
  for (const who of [sara, daniel, maryam]) scene.read(who, project)
}
