/** The JSON text of an item, unpacked. A few packed kilobytes can hold gigabytes; the service takes no larger items either. */
export const LARGEST_ITEM_BYTES = 1_048_576
