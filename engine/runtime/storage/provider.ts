import { isLasting, keysOf } from '../../../api/lasting'
import type { Surroundings, TextStorage } from '../surroundings'
import { base64Decode } from './base64'
import { CachedKeyValueStore, JsKeyValueStorage } from './key-value'
import { KeyValueEngine } from './key-value-engine'
import { JsListStorage } from './list'
import { type Entity, type Grouping, JsListEngine, type ListEntity } from './list-engine'
import { JsPreferencesStorage } from './preferences'
import { Store } from './store'

const PREFIXES = ['prefs_', 'kv_', 'list_']

/** Removes what the interface has stored beside the engine, but for what must stay. */
export function emptyInterface(storage: TextStorage, isSignedOut: boolean): void {
  for (const key of keysOf(storage))
    if (!PREFIXES.some((prefix) => key.startsWith(prefix)) && !isLasting(key, isSignedOut)) storage.removeItem(key)
}

/** The engine's storage: hands out collections by name. Ask once for each name and keep what you get. */
export class JsStorageProvider {
  readonly preferences: JsPreferencesStorage
  private readonly store: Store
  private readonly opened = new Set<{ clear(): void }>()

  constructor(
    private readonly surroundings: Surroundings,
    onFull?: () => void,
  ) {
    this.store = new Store(surroundings.storage, onFull)
    this.preferences = new JsPreferencesStorage(this.store)
  }

  keyValue(name: string): JsKeyValueStorage {
    return this.open(new JsKeyValueStorage(name, this.store))
  }

  cachedKeyValue(name: string): CachedKeyValueStore {
    return this.open(new CachedKeyValueStore(new JsKeyValueStorage(name, this.store)))
  }

  keyValueEngine<T>(name: string, entity: Entity<T>, missing?: (id: bigint) => T): KeyValueEngine<T> {
    const { timers } = this.surroundings
    return this.open(new KeyValueEngine(entity, new JsKeyValueStorage(name, this.store), (run) => timers.soon(run), missing))
  }

  /** The messages of conversations ("chat_…") stay in memory: the interface keeps them in a database of its own. */
  listEngine<T>(name: string, entity: ListEntity<T>, grouping?: Grouping<T>): JsListEngine<T> {
    const storage = name.startsWith('chat_') ? null : new JsListStorage(name, this.store)
    return this.open(new JsListEngine(entity, storage, grouping))
  }

  /** What is stored under the keys that are wanted; `putBack` takes it after a `clear`. */
  entries(isWanted: (key: string) => boolean): ReadonlyMap<string, string> {
    return new Map(PREFIXES.flatMap((prefix) => this.store.keys(prefix).filter(isWanted)).map((key) => [key, this.store.get(key) ?? '']))
  }

  putBack(entries: ReadonlyMap<string, string>): void {
    for (const [key, text] of entries) {
      const [, name, id] = /^kv_(.+)_(\d+)$/.exec(key) ?? []
      // A collection also notes which ids it has.
      if (name && id) this.keyValue(name).put(BigInt(id), base64Decode(text))
      else this.store.set(key, text)
    }
  }

  /** Removes all that the engine has stored, and lets everything handed out forget it. */
  clear(): void {
    for (const collection of this.opened) collection.clear()
    for (const prefix of PREFIXES) for (const key of this.store.keys(prefix)) this.store.remove(key)
  }

  private open<C extends { clear(): void }>(collection: C): C {
    this.opened.add(collection)
    return collection
  }
}
