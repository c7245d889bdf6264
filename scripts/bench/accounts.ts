/*
 * Fills a store, through a `Scene` and a few direct statements, with one account of the given
 * sizes, and returns the phone numbers and ids needed to log in and find its parts. The builders
 * of task, sheet and entry data are exported so that later writes have the same shape as the
 * filled ones. The filling goes from the past towards now, with ever smaller values for
 * `scene.ago`, and its order matters for what ends up archived, read and newest.
 */
import { MapValueItem, StringValue } from '../../engine/schema'
import { groupKey, openDialog } from '../../gateway/chats'
import type { GroupRow } from '../../gateway/groups'
import type { Person, Scene } from '../../gateway/seed/scene'

// An account that has grown for years, and one that holds a hundredth of each.

export const LARGE = {
  conversations: 2000,
  members: 3000,
  messages: 50_000,
  tasks: 3000,
  archived: 3000,
  comments: 10_000,
  sheets: 5000,
  entries: 10_000,
  answers: 3000,
}
export type Sizes = typeof LARGE
/**
 * 3000 members become 30. Each size has to be a multiple of 100, as `Array` throws a RangeError
 * for a length that isn't whole.
 */
export const SMALL = Object.fromEntries(Object.entries(LARGE).map(([name, size]) => [name, size / 100])) as Sizes

const range = (length: number) => [...Array(length).keys()]
/**
 * Hours in a day: `90 * DAYS` is 2160.
 */
const DAYS = 24

export const taskData = (title: string, list: string, place: number) => ({
  ...{ _title: title, _list_id: list, _status: 'DOING', _sort_key: String(place) },
})
/**
 * The tag `a` is the one that the form's schema in `fillAccount` declares.
 */
export const sheetData = (at: number) => ({ content: { fields: [{ tag: 'a', value: `به خاطر جلسه‌ی شماره‌ی ${at}` }] } })
export const entryData = (at: number) => ({ title: `Entry ${at}`, amount: 1000, type: at % 2 ? 'IN' : 'OUT' })

export interface Filled {
  phone: string
  /** The one who writes while the account looks on. */
  colleague: { phone: string; id: number }
  talk: number
  project: number
  /** Nearly all that was done there lies in its archive. */
  oldProject: number
  form: number
  ledger: number
  survey: number
  list: string
  /**
   * In the order of their places: the index of a task is also its sort key.
   */
  tasks: bigint[]
}

/** `mark` is a digit of its own, for phone numbers. */
export function fillAccount(scene: Scene, sizes: Sizes, mark: number): Filled {
  const { service } = scene
  // Place 2 with mark 1 ends in 1000002. The padding keeps numbers equally long up to place
  // 999999.
  const phoneOf = (at: number) => `0935 ${mark}${String(at).padStart(6, '0')}`
  scene.ago(90 * DAYS)
  const person = (name: string, at: number) => scene.person(phoneOf(at), name, 'Rahimi', `${name.replace(' ', '_')}_${mark}`)
  const own = person('Owner', 1)
  const colleague = person('Colleague', 2)
  // Places start at 10, clear of 1 and 2, which the owner and the colleague have.
  const people = range(sizes.members).map((at) => person(`Person ${at}`, at + 10))

  const greet = (who: Person) => {
    const chat = scene.between(own, who)
    scene.say(chat, who, 'Good morning')
    scene.read(own, chat)
  }
  // One fewer than asked for, because the colleague's conversation follows at the end: 1999 and 1
  // make 2000. There must be at least that many members.
  people.slice(0, sizes.conversations - 1).forEach(greet)

  // Its people join last: each message looks at the lists of all who read it.
  const talk = scene.group('GROUP', 'Everybody', [own, colleague])
  for (const at of range(sizes.messages))
    scene.say(talk, at % 2 ? own : colleague, `Message ${at}, as long as most are at work.`.repeat(1 + (at % 3)))
  for (const one of people) {
    // Written straight into the table, so the conversation has to be put into each member's list
    // by the next call.
    service.store.run('INSERT INTO members (grp, user, inviter, date) VALUES (?, ?, ?, ?)', talk.id, one.id, own.id, service.now())
    openDialog(service, one.id, groupKey(talk.id))
  }

  scene.ago(30 * DAYS)
  const project = scene.group('PROJECT', 'Plan', [colleague, own])
  // Tasks name their list by the number of the message that made it, so the list has to exist
  // first.
  const list = String(scene.item(project, colleague, 'admin_list', { title: 'Doing', sort_key: '1' }).rid)
  const tasks = range(sizes.tasks).map((at) => scene.item(project, colleague, 'task', taskData(`Task ${at}`, list, at)))
  // Comments go round the tasks: 10,000 over 3000 give the first 1000 tasks four each and the
  // others three.
  for (const at of range(sizes.comments)) scene.say(project, colleague, `Comment ${at}`, { parent: tasks[at % tasks.length]! })

  const oldProject = scene.group('PROJECT', 'Last plan', [colleague, own])
  const oldList = String(scene.item(oldProject, colleague, 'admin_list', { title: 'Done', sort_key: '1' }).rid)
  for (const at of range(sizes.archived)) scene.item(oldProject, colleague, 'task', taskData(`Old task ${at}`, oldList, at))
  // Archives all tasks written so far in one statement; the list itself is of another type and
  // stays. The task after it must come later, or it would be archived as well.
  service.store.run("UPDATE messages SET is_archived = 1 WHERE chat = ? AND data_type = 'task'", groupKey(oldProject.id))
  scene.item(oldProject, colleague, 'task', taskData('Left over', oldList, 0))

  scene.ago(29 * DAYS)
  // The form passes an array of fields and the survey an object with `questions`; both are stored
  // as JSON text under the same key.
  const asked = (what: object) => [MapValueItem({ key: 'meta-schema', value: StringValue({ text: JSON.stringify(what) }) })]
  const ext = asked([{ tag: 'a', type: 1, title: 'Why', inSummary: true }])
  const form = scene.group('FORM', 'Requests', [own, colleague], { ext })
  for (const at of range(sizes.sheets)) scene.item(form, colleague, 'wg_form', sheetData(at))

  scene.ago(28 * DAYS)
  const ledger = scene.group('FINANCE', 'Money', [own, colleague])
  for (const at of range(sizes.entries)) scene.item(ledger, colleague, 'transaction', entryData(at))

  scene.ago(27 * DAYS)
  const questions = [{ id: '1', q_type: 3, title: 'What is missing?', isRequired: false, sort_key: 1, choices: [] }]
  const survey = scene.group('SURVEY', 'Opinions', [own, colleague], { ext: asked({ questions }) })
  for (const at of range(sizes.answers)) {
    // The answers are a JSON text of their own within the data, and `q_id` has to match the
    // question's `id` above.
    const answers = JSON.stringify([{ q_id: '1', text: `Answer ${at}` }])
    scene.item(survey, colleague, 'submission', { status: 1, start_time: 1, end_time: 2, answers })
  }

  // The one that is open at the start and written in: the newest in the list.
  scene.ago(1)
  greet(colleague)
  // Comes after all writing to these groups, so that the owner starts with them read.
  const read = (group: GroupRow) => scene.read(own, group)
  ;[talk, project, oldProject, form, ledger, survey].forEach(read)
  return {
    phone: phoneOf(1),
    colleague: { phone: phoneOf(2), id: colleague.id },
    ...{ talk: talk.id, project: project.id, oldProject: oldProject.id, form: form.id, ledger: ledger.id, survey: survey.id },
    list,
    tasks: tasks.map(({ rid }) => BigInt(rid)),
  }
}
