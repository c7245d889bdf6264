// The items of features name others by 64-bit ids. On the wire these are numbers; the interface, whose numbers are too short
// for them, takes and gives decimal texts. Which members are meant depends on the item's dataType. A member that isn't named here
// travels as it was written, number or text; a new kind of item needs no entry unless other programs expect numbers.
import { type Json, parseJson, parseLong, writeJson } from '../../api/exact-json'
import { asObject } from '../model/content/json-values'
import { logError, logWarning } from '../runtime/log'

const longMembers: Record<string, string> = {
  admin_agenda: 'meeting_id sort_key',
  admin_approval: 'meeting_id agenda_id sort_key',
  admin_cat: 'sort_key',
  admin_cat_item: 'category_id sort_key uid',
  admin_list: 'sort_key',
  admin_meeting: 'date sort_key tags',
  admin_row: 'showcase_id sort_key',
  admin_row_item: 'access_hash file_size image_id media.file_info.access_hash media.file_info.id row_id sort_key uid',
  admin_showcase: 'parent_id sort_key',
  admin_slide: 'banner_id sort_key uid',
  admin_source: 'sort_key',
  admin_tag: 'sort_key',
  exam: 'avatar_info.avatar_hash avatar_info.avatar_id end_time finish_page.f_id section_id sort_key start_time',
  exam_question: 'choices.f_id choices.sort_key exam_id f_id sort_key',
  exam_submission: 'answers.f_id answers.q_id end_time examId start_time',
  form: 'avatar_info.avatar_hash avatar_info.avatar_id section_id sort_key',
  lesson: 'avatar_info.avatar_hash avatar_info.avatar_id section_id sort_key',
  mail: 'from_uid history.from_uid history.random_id history.to_uids to_uids',
  present: 'end_date',
  section: 'avatar_info.avatar_hash avatar_info.avatar_id sort_key',
  shop_cat: 'sort_key',
  shop_prd: 'avatar_id category_id discount.value images.image_id images.sort_key price',
  shopping_info: 'banner_images.image_id banner_images.sort_key courier_price post_price_services.price',
  submission: 'answers.f_id end_time start_time',
  survey: 'avatar_info.avatar_hash avatar_info.avatar_id section_id sort_key',
  task: '_budget _due_date _list_id _sort_key _start_date _tag_ids _related_task_id',
  transaction: 'category_id receiver_user_id source_id tag_ids transaction_date',
}

type Kind = 'long' | 'date' | 'way'
const paths = new Map<string, Kind>()
const enter = (path: string, kind: Kind) => {
  for (let dot = path.indexOf('.'); dot > 0; dot = path.indexOf('.', dot + 1)) paths.set(path.slice(0, dot), 'way')
  paths.set(path, kind)
}
for (const [dataType, members] of Object.entries(longMembers))
  for (const member of members.split(' ')) enter(`${dataType}.${member}`, 'long')
for (const path of ['mail.seen_at', 'mail.history.date', 'mail.history.seen_at']) enter(path, 'date')

type Exact = Json | bigint | Exact[] | { [name: string]: Exact }
type Convert = (value: string | number, kind: Kind) => string | number | bigint | null

const toInterface: Convert = (value, kind) => (kind === 'date' ? dateText(Number(value)) : (parseLong(value)?.toString() ?? null))
const fromInterface: Convert = (value, kind) => (kind === 'date' ? dateFromText(String(value)) : parseLong(value))

interface Item {
  readonly dataType: string
  readonly data: { [name: string]: Json }
}

/** An item as the interface reads it; null for a text that holds none. Members that can't be converted stay as they are. */
export function itemToInterface(text: string): Item | null {
  try {
    // Toward the interface everything becomes text.
    return convertItem(text, toInterface) as Item
  } catch (error) {
    logError('MessageData', error)
    return null
  }
}

/** An item's JSON text as it travels. A text that holds no item stays as it is. */
export function dataFromInterface(text: string): string {
  try {
    return writeJson(convertItem(text, fromInterface))
  } catch (error) {
    logError('MessageData', error)
    return text
  }
}

function convertItem(text: string, convert: Convert): object {
  const envelope = asObject(parseJson(text))
  const data = asObject(envelope?.data)
  if (!data || typeof envelope?.dataType !== 'string') throw new Error('Not an item of a feature')
  return { ...envelope, data: walk(data, envelope.dataType, convert) }
}

function walk(value: Json, path: string, convert: Convert): Exact {
  if (Array.isArray(value)) return value.map((one) => walk(one, path, convert))
  if (typeof value === 'object' && value !== null) {
    // From entries, since the names are others' words.
    return Object.fromEntries(
      Object.entries(value).map(([name, member]) => {
        const inner = `${path}.${name}`
        return [name, paths.has(inner) ? walk(member, inner, convert) : member]
      }),
    )
  }
  const kind = paths.get(path)
  if (value === null || typeof value === 'boolean' || kind === undefined || kind === 'way') return value
  const converted = convert(value, kind)
  if (converted === null) logWarning('MessageData', `${path} holds something else than expected`)
  return converted ?? value
}

const days = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']
const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']
const two = (value: number) => String(value).padStart(2, '0')

/** "Sat Mar 02 09:05:00 GMT+330 2024", in local time. */
function dateText(time: number): string | null {
  const date = new Date(time)
  if (Number.isNaN(date.getTime())) return null
  const offset = -date.getTimezoneOffset()
  const clock = [date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')
  const zone = `GMT${offset < 0 ? '-' : '+'}${Math.trunc(Math.abs(offset) / 60)}${two(Math.abs(offset) % 60)}`
  return `${days[date.getDay()]} ${months[date.getMonth()]} ${two(date.getDate())} ${clock} ${zone} ${date.getFullYear()}`
}

function dateFromText(text: string): number | null {
  const found = /^\w{3} (\w{3}) (\d\d) (\d\d):(\d\d):(\d\d) GMT([+-])(\d{1,2})(\d\d) (\d+)$/.exec(text)
  if (!found) return parseLong(text) === null ? null : Number(text)
  const [, month, day, hours, minutes, seconds, sign, zoneHours, zoneMinutes, year] = found
  const offset = (Number(zoneHours) * 60 + Number(zoneMinutes)) * (sign === '-' ? -1 : 1)
  return Date.UTC(Number(year), months.indexOf(month!), Number(day), Number(hours), Number(minutes) - offset, Number(seconds))
}
