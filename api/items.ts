// What the service and the screens both know of items.

/** Kinds of items by which people say something to each other. All others are work, also where they stand in a conversation. */
export const SAID: ReadonlySet<string | undefined> = new Set([
  'longpost',
  'user',
  'contact',
  'location',
  'album',
  'voucher',
  'present',
  'forwarded_form',
])

/**
 * Stands in an item of which somebody gets only its place among others, since it is hidden from him. The service writes it for such
 * readers and never stores it. Whatever is written back with it was made without the rest, so the service keeps that.
 */
export const WITHHELD = 'is_withheld'

/** The field in which a version of an item names itself. Other programs don't know it, or carry it along. */
export const EDIT = '_edit'
