/**
 * Bytes of one item's text once it is unpacked. Packed, a thousand times as much would travel unseen: the service takes no more, and
 * a client doesn't read more.
 */
export const MAX_CONTENT_BYTES = 1_048_576
