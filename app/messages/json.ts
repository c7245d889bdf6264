import { enhancedJsonParse, type Json, writeJson } from '../../api/exact-json'

/** An item as it travels: its kind, and its fields. A readable line for lists stands in `data.text`. */
export interface JsonEnvelope {
  dataType: string
  data: Record<string, Json>
}

// Ids, dates, amounts and sort keys of the items that other programs write too: read as decimal texts also where a number would
// hold them, so that the same field has one form in every message. A feature that reads its fields with `long` needs no entry here.
const LONG_NUMBER_JSON_PATHS = [
  '_budget _due_date _list_id _related_task_id _sort_key _start_date _tag_ids access_hash agenda_id avatar_id banner_id category_id',
  'courier_price date end_time exam_id examId f_id file_size from_uid image_id meeting_id parent_id price receiver_user_id row_id',
  'section_id showcase_id sort_key source_id start_time tag_ids tags to_uids transaction_date uid',
].flatMap((names) => names.split(' ').map((name) => `data.${name}`))

/** Other programs read amounts as numbers. One with more digits than a number here can hold was read as a text. */
const written = ([name, value]: [string, unknown]): [string, unknown] =>
  name === 'amount' && typeof value === 'string' && /^-?\d{16,}$/.test(value) ? [name, BigInt(value)] : [name, value]

/** The text of an item. Its fields without a value are left out; what stands deeper is written as it is. */
export function buildJsonMessage(dataType: string, data: object): string {
  const fields = Object.entries(data).filter(([, value]) => value !== null && value !== undefined)
  return writeJson({ dataType, data: Object.fromEntries(fields.map(written)) })
}

/** Throws for a text that is no item. */
export function readJsonMessage(text: string): JsonEnvelope {
  const value = enhancedJsonParse(text, LONG_NUMBER_JSON_PATHS)
  if (!isObject(value) || typeof value.dataType !== 'string') throw new Error('The text holds no item')
  return { dataType: value.dataType, data: isObject(value.data) ? value.data : {} }
}

const isObject = (value: Json | undefined): value is { [name: string]: Json } =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
