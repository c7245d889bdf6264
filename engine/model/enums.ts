// The closed lists of the model. Names travel in JSON; the numbers are what stored records keep.

import { WireGroupType } from '../schema/structs'

type NameOf<T> = keyof T & string

function byCode<const T extends Record<string, number>>(codes: T) {
  const names = new Map(Object.entries(codes).map(([name, code]) => [code, name as NameOf<T>]))
  return (code: number): NameOf<T> | undefined => names.get(code)
}

/** What the last line of a dialog, a notification or a summary speaks of. */
export const contentTypeCodes = {
  TEXT: 2,
  NONE: 1,
  DOCUMENT: 3,
  PHOTO: 4,
  VIDEO: 5,
  VOICE: 17,
  MUSIC: 31,
  ANIMATION: 32,
  CONTACT: 18,
  LOCATION: 19,
  STICKER: 20,
  SERVICE: 6,
  SERVICE_ADD: 7,
  SERVICE_KICK: 8,
  SERVICE_LEAVE: 9,
  SERVICE_REGISTERED: 10,
  SERVICE_CREATED: 11,
  SERVICE_JOINED: 16,
  SERVICE_TITLE: 12,
  SERVICE_AVATAR: 13,
  SERVICE_AVATAR_REMOVED: 14,
  CUSTOM_JSON_MESSAGE: 21,
  SERVICE_CALL_ENDED: 22,
  SERVICE_CALL_MISSED: 23,
  SERVICE_TOPIC: 24,
  SERVICE_ABOUT: 25,
  SERVICE_EXT_CHANGED: 26,
  SERVICE_ACT: 27,
  USER: 28,
  SERVICE_ARCHIVED: 29,
  SERVICE_UNARCHIVED: 30,
  SERVICE_CALL_STARTED: 33,
  TASK: 100,
  TRANSACTION: 101,
  FORM: 102,
  ADMIN_TAG: 103,
  ADMIN_LIST: 104,
  ADMIN_SOURCE: 105,
  LONG_POST: 106,
  FORWARDED_FORM: 107,
  TIME_TRACK: 108,
  VOUCHER: 110,
  PRESENT: 200,
  UNKNOWN_CONTENT: 15,
} as const
export type ContentType = keyof typeof contentTypeCodes
const contentTypeOf = byCode(contentTypeCodes)
export const contentTypeFromCode = (code: number): ContentType => contentTypeOf(code) ?? 'NONE'

/** How far a message has come. The ticks of own messages come from the conversation's dates, not from here. */
export const messageStateCodes = { PENDING: 1, SENT: 2, ERROR: 5, RECEIVED: 7, READ: 8, UNKNOWN: 6 } as const
export type MessageState = keyof typeof messageStateCodes
const messageStateOf = byCode(messageStateCodes)
/** 3 and 4 were written by earlier versions for received and read. */
export const messageStateFromCode = (code: number): MessageState =>
  code === 3 || code === 4 ? 'SENT' : (messageStateOf(code) ?? 'UNKNOWN')

/** As the service numbers them; OTHER is what this version doesn't know. */
export const groupTypeCodes = { OTHER: 0, ...WireGroupType.numbers }
export type GroupType = keyof typeof groupTypeCodes
const groupTypeOf = byCode(groupTypeCodes)
export const groupTypeFromCode = (code: number): GroupType => groupTypeOf(code) ?? 'OTHER'

export type Sex = 'UNKNOWN' | 'MALE' | 'FEMALE'

const taskStatuses = ['NOT_STARTED', 'DONE', 'DOING', 'CANCELED', 'STOPPED', 'REJECTED'] as const
export type TaskStatus = (typeof taskStatuses)[number]
export const taskStatusFromName = (name: string): TaskStatus => taskStatuses.find((status) => status === name) ?? 'NOT_STARTED'

export type TransactionType = 'IN' | 'OUT'
export const transactionTypeFromName = (name: string): TransactionType => (name === 'OUT' ? 'OUT' : 'IN')
