import { base64Encode } from '../../schema/binary'
import { base64Decode } from './base64'
import type { Store } from './store'

/** Single values by name, as plain text: the interface reads some of them itself. */
export class JsPreferencesStorage {
  constructor(private readonly store: Store) {}

  /** While values are in memory only, the update position must not be stored: the next start asks for what it lacks. */
  get isBehind(): boolean {
    return this.store.isBehind
  }

  getBool(key: string, missing: boolean): boolean {
    const text = this.getString(key)
    return text === null ? missing : text.toLowerCase() === 'true'
  }
  putBool(key: string, value: boolean): void {
    this.putString(key, String(value))
  }

  /** Throws when something else than a number is stored there. */
  getInt(key: string, missing: number): number {
    return Number(this.getLong(key, BigInt(missing)))
  }
  putInt(key: string, value: number): void {
    this.putString(key, String(value))
  }

  getLong(key: string, missing: bigint): bigint {
    const text = this.getString(key)
    if (text === null) return missing
    if (!/^[+-]?\d+$/.test(text)) throw new Error(`Preference ${key} holds no number`)
    return BigInt(text.replace('+', ''))
  }
  putLong(key: string, value: bigint): void {
    this.putString(key, String(value))
  }

  getString(key: string): string | null {
    return this.store.get(`prefs_${key}`)
  }
  putString(key: string, value: string | null): void {
    if (value === null) this.store.remove(`prefs_${key}`)
    else this.store.set(`prefs_${key}`, value)
  }

  names(): string[] {
    return this.store.keys('prefs_').map((key) => key.slice('prefs_'.length))
  }

  getBytes(key: string): Uint8Array | null {
    const text = this.getString(key)
    return text === null ? null : base64Decode(text)
  }
  putBytes(key: string, value: Uint8Array | null): void {
    this.putString(key, value && base64Encode(value))
  }
}
