// The numbers by which the interface knows the records that the engine hands on as they came. The records stand in engine/schema, whose test
// holds these against them.

/** Updates of the service, by the `headerKey` of their JSON. */
export const UpdateHeaderKey = {
  TYPING: 6,
  USER_ONLINE: 7,
  USER_OFFLINE: 8,
  USER_LAST_SEEN: 9,
  MESSAGE_SEEN_BY_ME: 18,
  MESSAGE_READ: 19,
  MESSAGE_SEEN: 20,
  GROUP_ONLINE: 33,
  MESSAGE_READ_BY_ME: 50,
  MESSAGE_RECEIVED: 54,
  MESSAGE_ARCHIVE: 60,
  TYPING_STOP: 81,
  PARAMETER_CHANGED: 131,
  WALLET_CHANGED: 159,
  MESSAGE_CONTENT_CHANGED: 162,
  MESSAGE_EXT_CHANGED: 168,
  REACTIONS_UPDATE: 222,
  MESSAGE_UNARCHIVE: 248,
  GROUP_EXT_CHANGED: 2613,
  GROUP_ACCESS_IN_PARENT_CHANGED: 2626,
  GROUP_PERMISSIONS_CHANGED: 2663,
  BRAND_CONFIG: 3473,
} as const

/** Finds these updates by their JSON, before the whole of it is read. */
export const withHeader = (headers: readonly number[]): RegExp => new RegExp(`"headerKey":(?:${headers.join('|')})\\D`)

/** What a message holds. */
export const ContentHeader = { TEXT: 1, SERVICE: 2, DOCUMENT: 3, JSON: 4, UNSUPPORTED: 5, STICKER: 6 } as const

/** What a message of the service tells. */
export const ServiceHeader = {
  USER_INVITED: 1,
  USER_KICKED: 2,
  USER_LEFT: 3,
  GROUP_CREATED: 4,
  CHANGED_TITLE: 5,
  CHANGED_AVATAR: 6,
  ACT: 7,
  CONTACT_REGISTERED: 8,
  PHONE_MISSED: 9,
  PHONE_CALL: 16,
  USER_JOINED: 17,
  CHANGED_TOPIC: 18,
  CHANGED_ABOUT: 19,
  CHAT_ARCHIVED: 20,
  CHAT_RESTORED: 21,
  CHANGED_EXT: 22,
  MEET_STARTED: 32,
  MEET_ENDED: 33,
  MEET_REJECTED: 34,
} as const

/** What else is known of a file. */
export const DocumentHeader = { PHOTO: 1, VIDEO: 2, VOICE: 3, ANIMATION: 6, ANIMATION_VID: 7 } as const

/** Values of settings. */
export const ValueHeader = { STRING: 1, BOOL: 2, LONG: 4, MAP: 7 } as const
