import type { Surroundings } from './surroundings'

/** An id for a message, a session, a request: any 64-bit number but the first thousand, which mean something else. */
export function nextRandomId(random: Surroundings['random']): bigint {
  for (;;) {
    const bytes = random(8)
    const id = new DataView(bytes.buffer, bytes.byteOffset).getBigInt64(0)
    if (id < 0n || id > 999n) return id
  }
}
