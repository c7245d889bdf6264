import { isDeepStrictEqual } from 'node:util'
import { type Json, writeJson } from '../api/exact-json'
import { isByAdmins } from '../api/form-answers'
import { formRules, type GroupRule, mayChangeAnswers, ruleOf } from '../api/group-rules'
import { EDIT, SAID, WITHHELD } from '../api/items'
import { flag } from '../api/read'
import type { JsonMessage, MapValue, MessageContentUnion, WireGroupType } from '../engine/schema/structs'
import { isHiddenFrom, PLACE } from './confidential'
import { type Data, itemIn, read, readContent, record, rowsIn, textOf, withFields, writtenField } from './contents'
import {
  elementsOf,
  type GroupRow,
  isConfidential,
  isConversation,
  isSharedWork,
  type MemberRow,
  maySend,
  maySendFiles,
  mayTakePart,
  settingIn,
} from './groups'
import { findMessage, type MessageRow } from './messages'
import { readMap } from './people'
import { refuse, type Service } from './service'

// Who may write what in a group. Clients hide what isn't allowed; only here is it refused.

/** Somebody before an item. Guests never come this far. */
interface Asked {
  readonly service: Service
  readonly group: GroupRow
  readonly member: MemberRow
  /** Who wrote the item. */
  readonly author: number
  /** What it holds now; a new one, what it is to hold. */
  readonly data: Data
  /** When that was written; absent for a new one. */
  readonly writtenAt?: number
  /** The item under which it stands. */
  readonly parent?: number | bigint | null | undefined
}

type Rule = (asked: Asked) => boolean

/**
 * What a field becomes; `STAYS` where only administrators write it, or where it is settled for good. `KNOWN` where that is no reason to refuse
 * anything: the same may be said again by a device that heard no answer.
 */
type Settled = (
  asked: Asked,
  name: string,
  before: Json | undefined,
  after: Json | undefined,
) => Json | undefined | typeof STAYS | typeof KNOWN

interface Rights {
  create: Rule
  change: Rule
  /** Where nothing is said, whoever may change it. */
  remove?: Rule
  /** It can be taken out again, unlike what was deleted. Where nothing is said, whoever may delete it. */
  archive?: Rule
  /** What becomes of a field that somebody other than an administrator writes. Fields "admin_…" always stay as they were. */
  settle?: Settled
  /** What the service itself writes into an item of somebody other than an administrator. */
  note?: (asked: Asked, item: JsonMessage) => JsonMessage
}

const STAYS = Symbol('stays')
const KNOWN = Symbol('known')

// ---- People -------------------------------------------------------------------------------------------------------------

const everybody: Rule = () => true
const admins: Rule = ({ member }) => member.is_admin === 1
const speakers: Rule = ({ group, member }) => maySend(group, member) && mayDiscuss(group, member)
const author: Rule = ({ member, author }) => member.user === author
const named =
  (...fields: string[]): Rule =>
  ({ member, data }) =>
    fields.some((field) => idsIn(data[field]).includes(`${member.user}`))
const any =
  (...rules: Rule[]): Rule =>
  (asked) =>
    rules.some((rule) => rule(asked))

const idsIn = (value: Json | undefined): string[] => (Array.isArray(value) ? value.map(String) : [])
const allows = (group: GroupRow, rule: GroupRule): boolean => ruleOf(rule, settingIn(group, rule))
const rulesOf = (group: GroupRow) => formRules(settingIn(group, 'meta-settings'))

/** A project may leave all talk to its administrators, a form the discussion of its submissions. */
const mayDiscuss = (group: GroupRow, member: MemberRow): boolean =>
  member.is_admin === 1 || (allows(group, 'meta-project-guest-can-send-message') && rulesOf(group).can_write_timeline)

// ---- Kinds --------------------------------------------------------------------------------------------------------------

/** Fields of posts and albums that hold pictures. */
const PICTURES = ['imageMap', 'album']
const hasPictures = (data: Data): boolean => PICTURES.some((name) => Object.keys(record(read(data[name]))).length > 0)

/** What people say to each other, if in another form than text. */
const said: Rights = {
  create: (asked) => speakers(asked) && (!hasPictures(asked.data) || maySendFiles(asked.group, asked.member)),
  change: author,
  remove: any(author, admins),
  settle: ({ group, member }, name, _, after) => (PICTURES.includes(name) && !maySendFiles(group, member) ? STAYS : after),
}

const led: Rights = { create: admins, change: admins }
const shared: Rights = { create: everybody, change: everybody }
const own: Rights = { create: everybody, change: any(admins, author) }

/** What a form, exam or survey asks of its members. Forms and exams take so many answers of each, a survey so many in all. */
const mayAnswer =
  (setting: string, limitOf: (rules: Data) => Json | undefined, isClosed: (rules: Data) => boolean = () => false): Rule =>
  (asked) => {
    const rules = record(read(settingIn(asked.group, setting)))
    const limit = Number(limitOf(rules)) || 0
    return admins(asked) || (!isClosed(rules) && (limit <= 0 || answersFor(asked) < limit))
  }

const answersFor = ({ service, group, member }: Asked): number =>
  service.store.get<{ count: number }>(
    "SELECT count(*) AS count FROM messages WHERE chat = ? AND (? OR sender = ?) AND data_type IN ('wg_form', 'submission') AND is_deleted = 0",
    `g${group.id}`,
    group.type === 'SURVEY' ? 1 : 0,
    member.user,
  )!.count

/** Only the service's clock counts. It takes the word of a page that is no older than the way here may be long. */
const LONGEST_WAY = 30_000

function timeOf({ service }: Pick<Asked, 'service'>, said: Json | undefined, otherwise = service.now()): number {
  const now = service.now()
  const time = Number(said)
  return time <= now && time > now - LONGEST_WAY ? time : otherwise
}

/**
 * Exams and surveys may begin and end at a certain time. What was begun in between may come back later. Whoever began an exam without a
 * network is known here only afterwards: the page's word is enough, since everybody reads by how much the sheet came too late. A late vote
 * would change a survey's result, and nobody would see it.
 */
const isUnderWay =
  (isAnswerWanted: Rule): Rule =>
  (asked) => {
    const { start_time, end_time } = record(read(settingIn(asked.group, 'meta-schema')))
    const began = timeOf(asked, asked.data.start_time)
    const last = asked.group.type === 'EXAM' ? Math.min(began, Number(asked.data.start_time) || began) : began
    return isAnswerWanted(asked) && (admins(asked) || (began >= (Number(start_time) || 0) && last <= (Number(end_time) || Infinity)))
  }

const isHandedIn = ({ status, end_time }: Data): boolean => Number(status) > 0 || Number(end_time) > 0

/** Notes when a sheet was begun, and when it came back. */
function noteTimes(asked: Asked, sheet: JsonMessage): JsonMessage {
  const { data: before } = asked
  const { data: after = {} } = itemIn(sheet)
  const now = asked.service.now()
  const said = Number(after.end_time)
  // What was answered in time is in time, however late the device wakes up that hands it in.
  const isOld = said <= now && isSame(read(before.answers), read(after.answers))
  const isNews = { start_time: before.start_time === undefined, end_time: isHandedIn(after) && !isHandedIn(before) }
  const times = Object.entries(isNews).flatMap(([name, isNew]): [string, string][] => {
    const time = timeOf(asked, after[name], name === 'end_time' && isOld ? Math.max(said, asked.writtenAt ?? now) : undefined)
    return isNew && time !== Number(after[name]) ? [[name, `${time}`]] : []
  })
  return withFields(sheet, new Map(times))
}

const CORRECTED = 2
const HANDED_IN = ['answers', 'end_time', 'status', 'start_time']

/** Once a sheet is handed in, its answers stand. */
const settleSheet: Settled = ({ data }, name, before, after) => {
  // The service has noted its own times.
  if (name.endsWith('_time') && Number(before) > 0 && Number(after) > 0) return KNOWN
  if (HANDED_IN.includes(name) && isHandedIn(data)) return STAYS
  if (name === 'start_time' && before !== undefined) return STAYS
  // As pages read it: "02" is the same.
  if (name === 'status' && Number(after) === CORRECTED) return STAYS
  return name === 'answers' ? withMarks(before, after) : after
}

/** Points and comments stand beside the answers they are for. */
function withMarks(before: Json | undefined, after: Json | undefined): Json | undefined {
  const isMark = (name: string) => name.startsWith('admin_')
  const marked = rowsIn(before).filter((row) => Object.keys(row).some(isMark))
  const given = rowsIn(after)
  if (marked.length === 0 && !given.some((row) => Object.keys(row).some(isMark))) return after
  const marksOf = (row: Data | undefined) => Object.fromEntries(Object.entries(row ?? {}).filter(([name]) => isMark(name)))
  const answers = given.map((row) => ({
    ...Object.fromEntries(Object.entries(row).filter(([name]) => !isMark(name))),
    ...marksOf(marked.find(({ q_id }) => q_id === row.q_id)),
  }))
  const left = marked.filter(({ q_id }) => !given.some((row) => row.q_id === q_id))
  return writeJson([...answers, ...left])
}

/** Rows of a list whose fields belong to administrators stay as they were. */
function withoutForeign(before: Json | undefined, after: Json | undefined, fields: readonly Data[]): Json[] | undefined {
  const tags = new Set(fields.map(({ tag }) => textOf(tag)))
  const isForeign = ({ tag }: Data) => tags.has(textOf(tag))
  const [stored, given] = [rowsIn(before).filter(isForeign), rowsIn(after)]
  if (stored.length === 0 && !given.some(isForeign)) return undefined
  return [...given.filter((row) => !isForeign(row)), ...stored]
}

const settleForm: Settled = ({ group }, name, before, after) => {
  if (name !== 'content') return after
  const foreign = elementsOf(group).filter(isByAdmins)
  const fields = withoutForeign(record(before).fields, record(after).fields, foreign)
  return fields ? { ...record(after), fields } : after
}

const OWNERS = ['_title', '_due_date', '_supervision_date', 'member_user_ids', 'supervisor_ids', 'is_confidential']
/** With the line that names the list. */
const MOVED = [...PLACE, 'text']
const hasPart = any(author, named('member_user_ids', 'supervisor_ids'))

const settleTask: Settled = (asked, name, before, after) => {
  const { group } = asked
  if (!hasPart(asked) && !MOVED.includes(name)) return STAYS
  if (OWNERS.includes(name) && !author(asked)) return STAYS
  // Items of other programs are accepted by their status.
  if (name === '_status' && after === 'ACCEPTED') return STAYS
  // A new task begins in any state.
  const isStored = Object.keys(asked.data).length > 0
  if (name === '_status' && isStored && !allows(group, 'meta-project-member-can-change-status')) return STAYS
  if (name !== '_custom_fields') return after
  const foreign = rowsIn(settingIn(group, 'meta-custom-fields')).filter(({ readOnlyForNonAdmins }) => flag(readOnlyForNonAdmins))
  const fields = withoutForeign(before, after, foreign)
  return fields ? writeJson(fields) : after
}

interface Meeting {
  readonly sender: number
  readonly data: Data
}

/** The meeting that an id names, itself or by an item that belongs to it. One that isn't known here forbids nothing. */
function meetingNamed(asked: Pick<Asked, 'service' | 'group'>, id: Json | undefined, depth = 0): Meeting | undefined {
  const { service, group } = asked
  const rid = textOf(id)
  const row = /^\d{1,19}$/.test(rid) ? findMessage(service, `g${group.id}`, BigInt(rid)) : undefined
  const content = row && readContent(row.content)
  if (content?.$ !== 'JsonMessage') return undefined
  const { dataType, data = {} } = itemIn(content)
  if (dataType === 'admin_meeting') return { sender: row!.sender, data }
  return depth === 0 ? meetingNamed(asked, data.meeting_id, 1) : undefined
}

const ROLES = ['ADMIN', 'SECRETARY', 'GUEST']

/** The roles of people in a meeting; all others are guests. */
function rolesIn({ sender, data }: Meeting): ReadonlyMap<string, string> {
  const roles = new Map([[`${sender}`, 'ADMIN']])
  // Of two rows for one person the last one counts, as in pages.
  for (const row of rowsIn(data.user_info)) roles.set(textOf(row.id), ROLES.includes(textOf(row.roles)) ? textOf(row.roles) : 'GUEST')
  return roles
}
const roleOf = (roles: ReadonlyMap<string, string>, user: string): string => roles.get(user) ?? 'GUEST'

/** Whoever called a meeting or keeps its minutes writes in it, until the minutes are closed. */
const keepsMinutes = ({ member }: Asked, meeting: Meeting | undefined): boolean =>
  !meeting || (roleOf(rolesIn(meeting), `${member.user}`) !== 'GUEST' && textOf(meeting.data.isFinalized) !== 'true')

/** Fields that put an item into a meeting. It shows in every meeting that one of them names. */
const MEETINGS = ['meeting_id', 'agenda_id']
const ofMeeting: Rule = any(admins, (asked) =>
  [...MEETINGS.map((name) => asked.data[name]), `${asked.parent ?? ''}`].every((id) => keepsMinutes(asked, meetingNamed(asked, id))),
)
const partOfMeeting: Rights = {
  create: ofMeeting,
  change: ofMeeting,
  settle: (asked, name, _, after) => (MEETINGS.includes(name) && !keepsMinutes(asked, meetingNamed(asked, after)) ? STAYS : after),
}
const meeting: Rule = any(admins, (asked) => keepsMinutes(asked, { sender: asked.author, data: asked.data }))

/** Nobody in a meeting gives or takes a role above the own one. */
const settleMeeting: Settled = ({ member, author: sender, data }, name, before, after) => {
  if (name !== 'user_info') return after
  const [was, is] = [rolesIn({ sender, data }), rolesIn({ sender, data: { user_info: after ?? null } })]
  const own = ROLES.indexOf(roleOf(was, `${member.user}`))
  const isForeign = ({ id }: Data) => {
    const roles = [was, is].map((meeting) => roleOf(meeting, textOf(id)))
    return roles[0] !== roles[1] && roles.some((role) => ROLES.indexOf(role) < own)
  }
  const [stored, given] = [rowsIn(before), rowsIn(after)]
  if (![...stored, ...given].some(isForeign)) return after
  return [...given.filter((row) => !isForeign(row)), ...stored.filter(isForeign)]
}

/** What each kind of group keeps. Kinds that aren't here are written by whoever may speak there. */
export const RIGHTS: Partial<Record<WireGroupType, Readonly<Record<string, Rights>>>> = {
  PROJECT: {
    admin_list: led,
    admin_tag: led,
    task: {
      create: any(admins, ({ group }) => allows(group, 'meta-project-member-can-create-task')),
      // Moving one card may move its neighbours.
      change: any(admins, hasPart, ({ group }) => allows(group, 'meta-project-member-can-reorder-task')),
      remove: any(admins, author),
      archive: any(admins, hasPart),
      settle: settleTask,
    },
  },
  FINANCE: {
    admin_source: led,
    admin_tag: led,
    // Whoever was paid must not make that vanish.
    transaction: {
      create: everybody,
      change: any(admins, author, named('member_user_ids')),
      remove: any(admins, author),
      archive: any(admins, author, named('member_user_ids')),
    },
  },
  // Wages are paid by these two.
  WORKGROUP: { task: shared, transaction: own, time_track: own },
  MEETING: {
    admin_meeting: {
      create: speakers,
      change: meeting,
      remove: any(admins, (asked) => author(asked) && meeting(asked)),
      settle: settleMeeting,
    },
    admin_agenda: partOfMeeting,
    admin_approval: partOfMeeting,
    admin_guest: partOfMeeting,
    admin_tag: shared,
    admin_position: led,
  },
  FORM: {
    wg_form: {
      create: mayAnswer(
        'meta-settings',
        (rules) => (formRules(rules).one_per_user ? 1 : rules.submission_limit),
        (rules) => formRules(rules).disabled,
      ),
      change: any(admins, (asked) => author(asked) && mayChangeAnswers(settingIn(asked.group, 'meta-settings'))),
      remove: any(admins, (asked) => author(asked) && rulesOf(asked.group).deletable_by_users),
      settle: settleForm,
    },
  },
  EXAM: {
    submission: {
      create: isUnderWay(mayAnswer('meta-schema', ({ submission_limit }) => submission_limit)),
      change: any(admins, author),
      remove: admins,
      settle: settleSheet,
      note: noteTimes,
    },
  },
  SURVEY: {
    submission: {
      // Under this name stands whether members may take part.
      create: isUnderWay(
        mayAnswer(
          'meta-schema',
          ({ submission_limit }) => submission_limit,
          ({ disabled }) => !flag(disabled ?? true),
        ),
      ),
      change: any(admins, author),
      remove: admins,
      settle: settleSheet,
      note: noteTimes,
    },
  },
  EDUCATION: {
    section: led,
    lesson: led,
    exam: led,
    survey: led,
    form: led,
    profile_info: own,
  },
  FORUM: { section: led, subject: led },
  SHOWCASE: { admin_showcase: led, admin_row: led, admin_row_item: led },
}

function rightsOn(group: GroupRow, kind: string | undefined): Rights {
  const own = RIGHTS[group.type]
  if (kind !== undefined && own && Object.hasOwn(own, kind)) return own[kind]!
  if (isConversation(group) || SAID.has(kind)) return said
  return { create: speakers, change: isSharedWork(group) ? speakers : any(admins, author) }
}

// ---- Asking -------------------------------------------------------------------------------------------------------------

export interface Place {
  readonly group: GroupRow
  readonly member: MemberRow
}

export const isFileOfAnswer = (ext: MapValue | undefined): boolean => ext?.items.some(({ key }) => key === 'attachment') ?? false

/** Also what an administrator answers to a form, exam or survey isn't for everybody, nor are the files in it. */
export const isAnswer = (content: MessageContentUnion, ext: MapValue | undefined): boolean =>
  isFileOfAnswer(ext) || (content.$ === 'JsonMessage' && ['wg_form', 'submission'].includes(itemIn(content).dataType ?? ''))

/** Whether a message belongs to the work that members of a group share, and isn't said by one to the others. Files do as answers in an item. */
export function isWork(group: GroupRow, content: MessageContentUnion, parent: bigint | undefined, ext: MapValue | undefined): boolean {
  if (isConversation(group)) return false
  if (content.$ === 'DocumentMessage') return Boolean(parent) && isFileOfAnswer(ext)
  return content.$ === 'JsonMessage' && !SAID.has(itemIn(content).dataType)
}

/** Whether only administrators read what is said about an item. Files that are answers belong to the item. */
export const isAmongAdmins = (group: GroupRow, parent: bigint | undefined, ext: MapValue | undefined): boolean =>
  Boolean(parent) && !rulesOf(group).can_read_timeline && !isFileOfAnswer(ext)

/** In groups of answers and homework only administrators speak to everybody. */
export const mayPublish = ({ group, member }: Place): boolean => !isConfidential(group) || member.is_admin === 1

/** What is stored of a new message. */
export function admitNew(
  service: Service,
  place: Place,
  content: MessageContentUnion,
  parent?: bigint,
  ext?: MapValue,
): MessageContentUnion {
  const { group, member } = place
  if (content.$ !== 'JsonMessage') {
    const isFile = content.$ === 'DocumentMessage'
    // Files that are answers belong to an item, and whoever may write that may send them.
    const isAllowed =
      isFile && isWork(group, content, parent, ext)
        ? mayTakePart(group, member)
        : (isFile ? maySendFiles : maySend)(group, member) && mayDiscuss(group, member)
    return isAllowed ? content : refuse('NO_PERMISSION')
  }
  const { dataType, data = {} } = itemIn(content)
  const rights = rightsOn(group, dataType)
  const asked: Asked = { service, ...place, author: member.user, data: {}, parent }
  if (member.is_guest || !rights.create({ ...asked, data })) refuse('NO_PERMISSION')
  // A copy of what was hidden is an item of its own.
  return settled(
    rights,
    asked,
    itemIn(content).data?.[WITHHELD] ? withFields(content, new Map([[WITHHELD, undefined]])) : content,
    undefined,
  )
}

const askedOn = (service: Service, place: Place, row: MessageRow): { asked: Asked; rights: Rights; before: MessageContentUnion } => {
  const before = readContent(row.content)
  const { dataType, data = {} } = before.$ === 'JsonMessage' ? itemIn(before) : {}
  const asked = { service, ...place, author: row.sender, data, parent: row.parent, writtenAt: row.edited ?? row.date }
  return { asked, rights: rightsOn(place.group, dataType), before }
}

/** Whether somebody may change a message at all. */
export function mayChange(service: Service, place: Place, row: MessageRow): boolean {
  const { asked, rights } = askedOn(service, place, row)
  return row.kind === 'json' ? !place.member.is_guest && rights.change(asked) : author(asked) && !isSettled(service, place, row)
}

/** A file that is an answer stands as long as its writer may not change the item, or that answer in it. */
function isSettled(service: Service, place: Place, { chat, rid, parent, ext }: MessageRow): boolean {
  const item = parent !== null && isFileOfAnswer(readMap(ext)) ? findMessage(service, chat, BigInt(parent)) : undefined
  if (!item || item.is_deleted) return false
  const { data } = askedOn(service, place, item).asked
  const isAnswered = rowsIn(data.answers).some(({ f_id }) => textOf(f_id) === `${rid}`)
  return !mayChange(service, place, item) || (isAnswered && isHandedIn(data) && place.member.is_admin !== 1)
}

export function mayRemove(service: Service, place: Place, row: MessageRow, isArchiving = false): boolean {
  const { asked, rights } = askedOn(service, place, row)
  if (admins(asked)) return true
  // Who has changed what in an item stands there as long as the item does.
  if (row.kind === 'service' && row.parent !== null) return false
  const { change, remove = change, archive = remove } = rights
  return row.kind === 'json'
    ? !place.member.is_guest && (isArchiving ? archive : remove)(asked)
    : author(asked) && !isSettled(service, place, row)
}

/** What is stored of a changed message. Fields that somebody may not change stay; where nothing else is left, the change is refused. */
export function admitChange(service: Service, place: Place, row: MessageRow, after: MessageContentUnion): MessageContentUnion {
  if (!mayChange(service, place, row)) refuse('NO_PERMISSION')
  const { asked, rights, before } = askedOn(service, place, row)
  const kindOf = (content: MessageContentUnion) => (content.$ === 'JsonMessage' ? (itemIn(content).dataType ?? '') : content.$)
  // Nobody makes a lesson out of a greeting, nor hours of work in another's name out of a shared task.
  if (kindOf(before) !== kindOf(after)) {
    if (!author(asked) || !mayRemove(service, place, row)) refuse('NO_PERMISSION')
    return admitNew(service, place, after, row.parent === null ? undefined : BigInt(row.parent))
  }
  if (before.$ !== 'JsonMessage' || after.$ !== 'JsonMessage') return after
  // Made without what is hidden from its author, or was until just now.
  const isBlind = isHiddenFrom(service, row, place.member.user) || WITHHELD in (itemIn(after).data ?? {})
  return settled(rights, asked, after, before, isBlind)
}

/**
 * By these items people are paid and judged, so nobody changes them without a note of it, whatever his program asks for: a task that another
 * person has written, money and working hours also where they are his own. Places among others aside: whoever moves one card moves its
 * neighbours.
 */
export function isOnRecord(row: MessageRow, user: number, before: MessageContentUnion, after: MessageContentUnion): boolean {
  const isRecorded = row.data_type === 'task' ? row.sender !== user : ['transaction', 'time_track'].includes(row.data_type ?? '')
  if (!isRecorded || before.$ !== 'JsonMessage' || after.$ !== 'JsonMessage') return false
  const [was = {}, is = {}] = [before, after].map((content) => itemIn(content).data)
  return Object.keys({ ...was, ...is }).some((name) => ![...MOVED, EDIT].includes(name) && !isSame(was[name], is[name]))
}

function settled(
  { settle, note = (_, item) => item }: Rights,
  asked: Asked,
  after: JsonMessage,
  before: JsonMessage | undefined,
  isBlind = false,
): JsonMessage {
  const { data: given } = itemIn(after)
  const stored = asked.data
  if (admins(asked) && !isBlind) return after
  // Without fields there is nothing to judge, and all that stands there would be gone.
  if (!given) return before && Object.keys(stored).length > 0 ? refuse('NO_PERMISSION') : after
  const corrections = new Map<string, string | undefined>()
  let hasOther = false
  let known = 0
  for (const name of new Set([...Object.keys(stored), ...Object.keys(given)])) {
    if (isSame(stored[name], given[name])) continue
    const isFixed = name.startsWith('admin_') || (isBlind && !PLACE.includes(name))
    const value = isFixed ? STAYS : settle ? settle(asked, name, stored[name], given[name]) : given[name]
    if (value === KNOWN) known++
    if (value === STAYS || value === KNOWN) corrections.set(name, before && writtenField(before, name))
    else {
      if (!isSame(value, given[name])) corrections.set(name, value === undefined ? undefined : writeJson(value))
      if (!isSame(value, stored[name]) && name !== EDIT) hasOther = true
    }
  }
  const corrected = corrections.size - (corrections.has(EDIT) ? 1 : 0)
  if (before && corrected > known && !hasOther) refuse('NO_PERMISSION')
  // What stayed as it was may be older than this version says.
  const { more, ...edit } = record(given[EDIT])
  if (corrected > 0 && more && !corrections.has(EDIT)) corrections.set(EDIT, writeJson(edit))
  return note(asked, withFields(after, corrections))
}

/** Programs write the same number as digits or as text, and leave out what is empty. */
function isSame(one: Json | undefined, other: Json | undefined): boolean {
  const [a, b] = [one, other].map((value) =>
    value === null || value === false || (Array.isArray(value) && value.length === 0) ? '' : (value ?? ''),
  )
  return typeof a === 'object' || typeof b === 'object' ? isDeepStrictEqual(a, b) : `${a}` === `${b}`
}
