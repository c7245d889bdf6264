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
