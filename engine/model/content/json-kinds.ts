// What features write into conversations travels as JSON text: { "dataType": …, "data": { … } }. The engine knows the
// kinds that show in its own lists and texts; of all others it keeps the text alone.
import { type Json, parseJson, writeJson } from '../../../api/exact-json'
import { asError, logDebug } from '../../runtime/log'
import type * as api from '../../schema'
import { CodecException, fromBase64 } from '../../schema/binary'
import { taskStatusFromName, transactionTypeFromName } from '../enums'
import { type Content, type ContentOf, makeContent, remote } from './content'
import { asDouble, asFlag, asInteger, asList, asLong, asObject, asText, type JsonObject, need, someOf } from './json-values'
import { expandLongText } from './long-text'

/** Reads a content that is packed inside another one. */
type ReadPacked = (data: Uint8Array) => Content

interface ForwardedForm {
  formName: string
  formData: string
  schema: string
  senderId: number | undefined
  date: number | undefined
  attachments: ReadonlyMap<bigint, Content> | undefined
}

const text = (value: Json | undefined) => asText(value) ?? ''
const time = (value: Json | undefined) => Number(asLong(value) ?? 0n)
const positive = (value: number | undefined) => value || undefined

// The dataType is the kind. The members are named as in the content's JSON form, and stand in its order.
const known = {
  contact(data: JsonObject) {
    const contact = need(asObject(data.contact), 'contact')
    const texts = (name: string) => need(asList(contact[name]), name).map((one) => need(asText(one), name))
    return { name: need(asText(contact.name), 'name'), photo64: asText(contact.photo), phones: texts('phones'), emails: texts('emails') }
  },
  user(data: JsonObject) {
    const user = need(asObject(data.user), 'user')
    return {
      uid: need(asInteger(user.uid), 'uid'),
      completeName: need(asText(user.complete_name), 'complete_name'),
      photo64: asText(user.photo),
    }
  },
  location(data: JsonObject) {
    const location = need(asObject(data.location), 'location')
    return {
      latitude: need(asDouble(location.latitude), 'latitude'),
      longitude: need(asDouble(location.longitude), 'longitude'),
      street: text(location.street),
      place: text(location.place),
    }
  },
  /** The body is HTML written by others. */
  longpost: (data: JsonObject) => ({
    title: text(data.title),
    body: text(data.body),
    source: text(data.source),
    sourceLink: text(data.source_link),
    summary: text(data.summary),
    imageMap: data.imageMap === undefined ? undefined : byId(need(asObject(data.imageMap), 'imageMap'), longPostImage),
  }),
  forwarded_form(data: JsonObject, readPacked: ReadPacked): ForwardedForm {
    const form = need(asObject(data.form), 'form')
    return {
      formName: text(form.name),
      formData: need(asText(form.data), 'data'),
      schema: need(asText(form.schema), 'schema'),
      senderId: form.sender_id === undefined ? undefined : need(asInteger(form.sender_id), 'sender_id'),
      date: form.date === undefined ? undefined : Number(need(asLong(form.date), 'date')),
      attachments: form.attachments === undefined ? undefined : attachments(need(asObject(form.attachments), 'attachments'), readPacked),
    }
  },
  voucher: (data: JsonObject) => ({
    name: text(data.name),
    description: text(data.description),
    reference: text(data.reference),
    username: text(data.username),
    userId: asInteger(data.userId) ?? 0,
    currency: text(data.currency),
    accountNumber: text(data.accountNumber),
    tenant: text(data.tenant),
    maximumUsage: given(data, 'maximumUsage'),
    // Known only to the service, and told elsewhere.
    consumptionCount: undefined,
    fromEffectiveDate: given(data, 'fromEffectiveDate'),
    toEffectiveDate: given(data, 'toEffectiveDate'),
    amounts: data.amounts === undefined ? undefined : need(asList(data.amounts), 'amounts').map((one) => need(asLong(one), 'amounts')),
    maxAmount: given(data, 'maxAmount'),
    minAmount: given(data, 'minAmount'),
    sumAmountTarget: given(data, 'sumAmountTarget'),
    stateType: undefined,
    createDate: Number(need(asLong(data.createDate), 'createDate')),
  }),
  task: (data: JsonObject) => ({
    _title: text(data._title),
    _description: text(data._description),
    _status: taskStatusFromName(text(data._status)),
    _list_id: asLong(data._list_id) ?? 0n,
    member_user_ids: someOf(data.member_user_ids, (one) => need(asInteger(one), 'member_user_ids')),
    _tag_ids: someOf(data._tag_ids, (one) => need(asLong(one), '_tag_ids')),
    _sort_key: asLong(data._sort_key) ?? 0n,
    admin_accepted: asFlag(data.admin_accepted),
    num: asInteger(data.num) ?? 0,
    _start_date: time(data._start_date),
    _due_date: time(data._due_date),
    _weight: asDouble(data._weight),
    _budget: asLong(data._budget) || undefined,
    _estimated_time: positive(asInteger(data._estimated_time)),
    _spent_time: positive(asInteger(data._spent_time)),
    _progress: asInteger(data._progress) ?? 0,
    _custom_fields: text(data._custom_fields),
    _project_title: text(data._project_title),
    _tag_titles: someOf(data._tag_titles, (one) => need(asText(one), '_tag_titles')),
    _tag_colors: someOf(data._tag_colors, (one) => need(asText(one), '_tag_colors')),
    _checklist: text(data._checklist),
    _schema_custom_field: text(data._schema_custom_field),
    _related_task_id: asLong(data._related_task_id) ?? 0n,
  }),
  transaction: (data: JsonObject) => ({
    type: transactionTypeFromName(text(data.type)),
    amount: asDouble(data.amount) ?? 0,
    title: text(data.title),
    category_id: asLong(data.category_id) ?? 0n,
    source_id: asLong(data.source_id) ?? 0n,
    transaction_date: time(data.transaction_date),
  }),
  wg_form(data: JsonObject) {
    // Kept as text: others may nest it deeper than the writer of the message's JSON form can follow.
    const fields = asList(need(asObject(data.content), 'content').fields)
    return { fields: fields && writeJson(fields) }
  },
  admin_tag: (data: JsonObject) => ({
    title: text(data.title),
    color: text(data.color),
    /** In a ledger: whether it is a tag or a category. */
    type: text(data.type),
    sort_key: need(asLong(data.sort_key), 'sort_key'),
  }),
  admin_list: (data: JsonObject) => ({ title: text(data.title), sort_key: need(asLong(data.sort_key), 'sort_key') }),
  admin_source: (data: JsonObject) => ({
    title: text(data.title),
    icon: asInteger(data.icon) ?? 0,
    card_num: text(data.card_num),
    account_num: text(data.account_num),
    sort_key: need(asLong(data.sort_key), 'sort_key'),
  }),
  present: (data: JsonObject) => ({ end_date: time(data.end_date) }),
  time_track: (data: JsonObject) => ({
    startDate: time(data.start_date),
    endDate: time(data.end_date),
    miscellaneousDuration: asInteger(data.miscellaneous_duration) ?? 0,
    description: text(data.description),
  }),
}

type Known = keyof typeof known
export type JsonKinds = { [K in Known]: ReturnType<(typeof known)[K]> } & {
  /** An item that the engine only passes on. */
  json: { contentDescription: string; contentType: string }
}
export type JsonContent = ContentOf<keyof JsonKinds>

const isKnown = (dataType: string): dataType is Known => Object.hasOwn(known, dataType)

/** Throws when the text isn't what its dataType promises. */
export function jsonContent(message: api.JsonMessage, readPacked: ReadPacked): JsonContent {
  const envelope = need(asObject(parseJson(expandLongText(message))), 'object')
  const dataType = need(asText(envelope.dataType), 'dataType')
  const data = asObject(envelope.data)
  if (!isKnown(dataType)) return makeContent('json', { contentDescription: text(data?.text), contentType: dataType }, remote(message))
  // The reader and the kind are found by the same name.
  const read = known[dataType] as (data: JsonObject, readPacked: ReadPacked) => JsonKinds[Known]
  return makeContent(dataType, read(need(data, 'data'), readPacked), remote(message))
}

/** The JSON text of an item. It is unpacked anew each time, so that long texts don't fill the memory twice. */
export const rawJson = (content: JsonContent): string => {
  const { contentContainer } = content
  return contentContainer.kind === 'remote' && contentContainer.message.$ === 'JsonMessage' ? expandLongText(contentContainer.message) : ''
}

/** An exam or a survey that somebody is answering, and hasn't handed in. */
export const isBegun = (content: ContentOf<'json'>): boolean =>
  content.contentType === 'submission' && isOpenSheet(rawJson(content)) === true

/** Whether an answer sheet still waits to be handed in; nothing for any other item. */
function isOpenSheet(item: string | undefined): boolean | undefined {
  const { dataType, data } = asObject(parseJson(item || '{}')) ?? {}
  const sheet = asObject(data)
  return dataType === 'submission' ? !asLong(sheet?.status) && !asLong(sheet?.end_time) : undefined
}

/** The change by which a sheet was handed in. */
export function isHandingIn({ before, after }: ContentOf<'serviceAct'>): boolean {
  try {
    return isOpenSheet(before) === true && isOpenSheet(after) === false
  } catch (error) {
    logDebug('JsonKinds', `What a change was about can't be read: ${asError(error).message}`)
    return false
  }
}

/** A 64-bit number that may be missing, but not be something else. */
const given = (data: JsonObject, name: string) => (data[name] === undefined ? undefined : need(asLong(data[name]), name))

/** Maps keep what others wrote away from the prototypes of objects. */
function byId<V>(members: JsonObject, read: (value: Json) => V): ReadonlyMap<bigint, V> {
  return new Map(Object.entries(members).map(([name, value]) => [need(asId(name), name), read(value)]))
}
const asId = (name: string) => (/^[+-]?\d+$/.test(name) ? asLong(name) : undefined)

export type LongPostImage = ReturnType<typeof longPostImage>
function longPostImage(value: Json) {
  const image = need(asObject(value), 'image')
  const integer = (name: string) => (image[name] === undefined ? undefined : need(asInteger(image[name]), name))
  return {
    url: asText(image.url),
    id: given(image, 'id'),
    hash: given(image, 'hash'),
    name: asText(image.name),
    size: given(image, 'size'),
    width: integer('width'),
    height: integer('height'),
    fastThumbData: asText(image.fast_thumb_data),
  }
}

/** Contents in Base64. One that is damaged is left out. */
function attachments(members: JsonObject, readPacked: ReadPacked): ReadonlyMap<bigint, Content> {
  const found = new Map<bigint, Content>()
  for (const [name, value] of Object.entries(members)) {
    const id = need(asId(name), name)
    try {
      found.set(id, readPacked(fromBase64(need(asText(value), name))))
    } catch (error) {
      if (!(error instanceof CodecException)) throw error
    }
  }
  return found
}
