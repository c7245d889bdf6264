import type { Of } from '../../schema/codec'
import type * as updates from '../../schema/updates'

/** Any change that the service tells, told apart by `$`. */
export type Update = { [N in keyof typeof updates]: Of<(typeof updates)[N]> }[keyof typeof updates]
