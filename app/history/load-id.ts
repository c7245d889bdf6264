import type { LoadFilterModel } from '../../api'
import type { UiPeer } from '../peers/peer'

/** The same text for equal values, whatever the order of their members. */
function canonical(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonical).join()}]`
  if (typeof value !== 'object' || value === null) return JSON.stringify(value) ?? 'null'
  const members = Object.entries(value).filter(([, item]) => item !== undefined)
  return `{${members
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, item]) => `${JSON.stringify(name)}:${canonical(item)}`)
    .join()}}`
}

/**
 * Names a history load by what it asks for: equal filters have one name in every run and release, because stored records are
 * kept under it. FNV-1a of 64 bits, its highest bit dropped so that the engine reads a positive number.
 */
export function loadIdOf(peer: UiPeer, filters?: LoadFilterModel): { id: string; hash: string } {
  let hash = 0xcbf29ce484222325n
  for (const byte of new TextEncoder().encode(canonical(filters ?? peer))) hash = BigInt.asUintN(64, (hash ^ BigInt(byte)) * 0x100000001b3n)
  return { id: BigInt.asUintN(63, hash).toString(), hash: hash.toString(16).padStart(16, '0') }
}
