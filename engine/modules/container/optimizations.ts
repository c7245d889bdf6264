import type { UpdateOptimization } from '../../schema'

/** What this client can do without or read in a shorter form; goes with every request that asks for it. */
export const DEFAULT_OPTIMIZATIONS: readonly UpdateOptimization[] = Object.freeze([
  'STRIP_ENTITIES',
  'STRIP_COUNTERS',
  'COMPACT_USERS',
  'GROUPS_V2',
  'LOAD_HISTORY2',
] as const)
